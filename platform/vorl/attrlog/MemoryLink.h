#pragma once

#include <limits>
#include <memory>

#include "vorl/attrlog/Connection.h"

namespace Vorl::NboAttrLog {

/// Joins two streams within a process, with a link as bad as a test wants it.
class MemoryLink {
 public:
  static constexpr std::size_t unlimited = std::numeric_limits<std::size_t>::max();

  MemoryLink();

  /// The connection of side 0 or 1.
  std::unique_ptr<Connection> end(int side) const;

  /// How many bytes of one side may be under way; more are not taken from it.
  void capacityIs(int side, std::size_t capacity);
  /// How many more bytes of one side arrive. What is held back arrives once this is raised.
  void arrivingIs(int side, std::size_t arriving);
  /// Whether nothing is under way that arrives by itself.
  bool isIdle() const;
  /// Both sides lose the connection, and what is under way is gone.
  void cut();

 private:
  class End;
  struct Way {
    std::string bytes;
    std::size_t capacity = unlimited;
    std::size_t arriving = unlimited;
  };
  struct Ways {
    Way from[2];
    bool isCut = false;
  };

  std::shared_ptr<Ways> ways_;
};

}  // namespace Vorl::NboAttrLog
