/*
 * Ties a sender and a receiver to one connection and drives both from the host's loop. The map of
 * published trees outlasts the connections: the sender refers to it and is told of changes while a
 * session stands. A turn reads first, then writes, and then decides whether the connection is
 * over.
 */
#include "vorl/attrlog/Stream.h"

#include "Vorl/NboAttrLog/SocketOutSm.h"
#include "vorl/Trace.h"
#include "vorl/Type.h"
#include "vorl/attrlog/Receiver.h"
#include "vorl/attrlog/Sender.h"

namespace Vorl::NboAttrLog {

static TraceHandle trace("NboAttrLog");

/// All that lasts no longer than its connection.
struct Stream::Session {
  Session(std::unique_ptr<Connection> made, Trees const& trees, Ptr<Dir> const& peerRoot,
          std::vector<String8> const& accepted, Limits const& limits)
      : connection(std::move(made)),
        sender(*connection, trees, limits.announced),
        receiver(peerRoot, accepted, limits.held) {}

  // Stands before the sender, which refers to it: made earlier, destroyed later.
  std::unique_ptr<Connection> const connection;
  Sender sender;
  Receiver receiver;
  bool isRunning = false;
};

Stream::Stream(std::vector<String8> const& accepted, Limits const& limits)
    : accepted_(accepted), limits_(limits), outManagerSm_(outManagerSmFactory()) {}

Stream::~Stream() { connectionDel(); }

void Stream::publish(Ptr<Entity> const& tree, Name const& directory) {
  auto const& type = valid(tree)->fwkType();
  if (!type.maker || tree->name().empty())
    throw TypeException(String8(type.qualifiedName) + " can't be published");
  TreePlace const place = {directory, tree->name()};
  // The map changes before the sender is told. A place that was empty yields null, and the same
  // tree published again is no change.
  auto const former = std::exchange(trees_[place], tree);
  if (session_ && former != tree) session_->sender.treeChanged(place, former.get());
}

void Stream::withdraw(Name const& tree, Name const& directory) {
  TreePlace const place = {directory, tree};
  auto const removed = trees_.extract(place);
  if (session_ && removed) session_->sender.treeChanged(place, removed.mapped().get());
}

void Stream::connectionIs(std::unique_ptr<Connection> connection, Ptr<Dir> const& peerRoot) {
  connectionDel();
  session_ = std::make_shared<Session>(std::move(connection), trees_, valid(peerRoot), accepted_, limits_);
  auto const& made = *session_->connection;
  outManagerSm_->socketOutSmIs(made.name())->socketIdIs(made.socketId());
}

void Stream::connectionDel() {
  if (!session_) return;
  // Emptied first, so that the stream counts as unconnected while the rest is taken down and a
  // nested call returns at once. During a turn the copy in run keeps the session alive until that
  // turn is through.
  auto const ended = std::exchange(session_, {});
  ended->receiver.stop();
  auto const name = ended->connection->name();
  outManagerSm_->socketOutSmIs(name)->socketIdIs(-1);
  outManagerSm_->socketOutSmDel(name);
}

S32 Stream::socketId() const { return session_ ? session_->connection->socketId() : -1; }

bool Stream::isMounted() const { return session_ && session_->receiver.isComplete(); }

U32 Stream::unknownEnums() const { return session_ ? session_->receiver.unknownEnums() : 0; }

bool Stream::wantsToWrite() const { return session_ && !session_->sender.isDone(); }

void Stream::run() {
  auto const session = session_;  // what arrives may end it
  // A call from within a turn finds the flag set and leaves the work to the outer one.
  if (!session || std::exchange(session->isRunning, true)) return;
  auto& connection = *session->connection;
  // No more than this in a turn, or a busy peer would keep the host from its other work.
  char buffer[16 * 1024];
  bool isReadable = true;
  try {
    // 64 reads of 16 KiB make 1 MiB at most.
    for (int reads = 0; reads < 64; ++reads) {
      auto const size = connection.receive(buffer, sizeof buffer);
      if (!size) break;
      session->receiver.take({buffer, size});
    }
  } catch (RangeException const& exception) {
    trace(0, "the connection to ", connection.name(), " ends: the peer sent ", exception.what());
    isReadable = false;
  }
  session->sender.run();
  session->isRunning = false;
  bool const isOver = !isReadable || connection.isLost() || !session->sender.keepsUp();
  // What was read may have led to a new session; that one must stay when the old one is over.
  if (isOver && session == session_) connectionDel();
}

}  // namespace Vorl::NboAttrLog
