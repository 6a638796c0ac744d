#include "vorl/attrlog/MemoryLink.h"

#include <algorithm>

namespace Vorl::NboAttrLog {

class MemoryLink::End : public Connection {
 public:
  End(std::shared_ptr<Ways> const& ways, int side) : ways_(ways), side_(side) {}
  ~End() override { ways_->isCut = true; }

  std::size_t send(std::string_view bytes) override {
    auto& way = ways_->from[side_];
    if (isLost() || way.bytes.size() >= way.capacity) return 0;
    auto const taken = bytes.substr(0, way.capacity - way.bytes.size());
    way.bytes.append(taken);
    return taken.size();
  }

  std::size_t receive(char* buffer, std::size_t size) override {
    auto& way = ways_->from[1 - side_];
    if (isLost()) return 0;
    auto const arrived = way.bytes.copy(buffer, std::min(size, way.arriving));
    way.bytes.erase(0, arrived);
    if (way.arriving != unlimited) way.arriving -= arrived;
    return arrived;
  }

  bool isLost() const override { return ways_->isCut; }
  Name name() const override { return "memory"; }
  S32 socketId() const override { return side_; }

 private:
  std::shared_ptr<Ways> const ways_;
  int const side_;
};

MemoryLink::MemoryLink() : ways_(std::make_shared<Ways>()) {}

std::unique_ptr<Connection> MemoryLink::end(int side) const { return std::make_unique<End>(ways_, side); }

void MemoryLink::capacityIs(int side, std::size_t capacity) { ways_->from[side].capacity = capacity; }

void MemoryLink::arrivingIs(int side, std::size_t arriving) { ways_->from[side].arriving = arriving; }

bool MemoryLink::isIdle() const {
  return std::ranges::all_of(ways_->from, [](Way const& way) { return way.bytes.empty() || !way.arriving; });
}

void MemoryLink::cut() { ways_->isCut = true; }

}  // namespace Vorl::NboAttrLog
