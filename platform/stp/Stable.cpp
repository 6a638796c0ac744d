/*
 * Creates and removes the file that marks spanning tree as stable, and checks and builds the
 * packets about it. Requests and replies differ only in the last byte of their tag, so a reply
 * never passes as a request.
 */
#include "stp/Stable.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "vorl/Exception.h"

namespace Stp {

using Vorl::String8;

namespace {

constexpr std::string_view requestTag = "udpStpStable\x80\xC0\x80";
constexpr std::string_view replyTag = "udpStpStable\x80\xC0\x81";

[[noreturn]] void refuse(String8 const& fileName) { throw Vorl::ErrnoException(errno, fileName); }

}  // namespace

void createStableFile(String8 const& fileName) {
  int const file = open(fileName.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0644);
  if (file < 0) refuse(fileName);
  close(file);
}

void removeStableFile(String8 const& fileName) {
  // A file that is already gone counts as removed.
  if (unlink(fileName.c_str()) != 0 && errno != ENOENT) refuse(fileName);
}

bool validStpStablePkt(String8 const& packet) {
  // Needs 15 + 2 = 17 bytes; longer packets pass too.
  return packet.starts_with(requestTag) && packet.size() >= requestTag.size() + 2;
}

String8 newStpStablePkt(U8 requestId, bool created) {
  String8 packet = replyTag;
  packet += static_cast<char>(requestId);
  packet += static_cast<char>(created);
  return packet;
}

}  // namespace Stp
