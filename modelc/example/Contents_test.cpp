/*
 * Builds a bed with a plant, a leaf, a favourite and a guest and compares the flat pairs of path
 * and text that contentsOf makes of it, a child's path continuing that of its parent.
 */
#include "vorl/Contents.h"

#include <gtest/gtest.h>

#include "Garden/Bed.h"
#include "Garden/Leaf.h"
#include "Garden/Plant.h"
#include "Garden/Tree.h"

namespace Garden {

TEST(Contents, tellWhatDiffersFromTheDefaults) {
  auto const bed = bedFactory("bed");
  auto const rose = bed->plantIs("rose");
  rose->soilIs({true, 7});
  rose->wantsIs("water", true);
  rose->wantsIs("shade", false);
  rose->leafIs(3, 20)->colorIs("green");
  bed->favouriteIs(rose);
  bed->guestIs(treeFactory("oak", 80));

  // The wish for shade, set to false, is left out. The guest shows only its name, not the 80 it
  // was made with.
  Vorl::Contents const expected = {{"weather", "unknown"},
                                   {"plant[rose]", ""},
                                   {"plant[rose].soil", "{wet: True, depth: 7}"},
                                   {"plant[rose].wants[water]", "True"},
                                   {"plant[rose].leaf[3]", ""},
                                   {"plant[rose].leaf[3].size", "20"},
                                   {"plant[rose].leaf[3].color", "green"},
                                   {"favourite", "rose"},
                                   {"guest[oak]", "oak"}};
  EXPECT_EQ(Vorl::contentsOf(bed), expected);
  // An empty pointer gives an empty list, not an error.
  EXPECT_EQ(Vorl::contentsOf(Vorl::Ptr<Bed>()), Vorl::Contents());
}

}  // namespace Garden
