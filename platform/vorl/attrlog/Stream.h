#pragma once

#include <memory>
#include <vector>

#include "Vorl/Dir.h"
#include "Vorl/NboAttrLog/OutManagerSm.h"
#include "vorl/attrlog/Connection.h"
#include "vorl/attrlog/Message.h"
#include "vorl/attrlog/Trees.h"

namespace Vorl::NboAttrLog {

/// The stream between two peers. Each publishes trees of streamed entities; the other has copies of them,
/// which follow every change, below a directory of its own.
///
///   Stream stream({"MlagP2p::StpTxRx::Config"});          // what the peer may announce
///   stream.publish(config, "stp");                        // stands with the peer as stp/<name of config>
///   stream.connectionIs(std::move(connection), peerRoot);
///   for (;;) {
///     …                                  // waits for the connection and for clocks, and does what is due
///     stream.run();
///   }
///
/// A reference in a tree arrives when what it names has been sent before; what stands in the collections of
/// its own entity always has.
class Stream {
 public:
  /// Full names of the types that trees of the peer may have.
  explicit Stream(std::vector<String8> const& accepted, Limits const& limits = {});
  ~Stream();

  /// Has the peer keep a copy of a tree, in a directory of that name or, without one, in its peer root. The
  /// tree takes the place of another one of its name. It can stand in one place only.
  void publish(Ptr<Entity> const& tree, Name const& directory = {});
  /// The peer lets go of its copy.
  void withdraw(Name const& tree, Name const& directory = {});

  /// Begins anew: all that is published is sent over the connection, and the root gets the trees of the peer.
  /// Trees that it holds already are brought up to date; what the peer no longer has is removed.
  void connectionIs(std::unique_ptr<Connection> connection, Ptr<Dir> const& peerRoot);
  /// Ends the connection. The copies stay as they are.
  void connectionDel();
  /// False without a connection, and once it is lost.
  bool isConnected() const { return bool(session_); }
  /// For the host's loop to wait on; -1 without a connection.
  S32 socketId() const;
  /// Whether the peer's trees have arrived whole since the connection began.
  bool isMounted() const;
  /// How many enumerators the peer has sent since then that only it knows.
  U32 unknownEnums() const;

  /// Takes in what has arrived and writes what waits. To be called whenever the connection can be read, or
  /// written while the stream wants that, and after other work. Changes cross from turn to turn.
  void run();
  bool wantsToWrite() const;

  /// Shows the connection to the agent.
  Ptr<OutManagerSm> const& outManagerSm() const { return outManagerSm_; }

 private:
  struct Session;

  std::vector<String8> const accepted_;
  Limits const limits_;
  Trees trees_;
  std::shared_ptr<Session> session_;
  Ptr<OutManagerSm> const outManagerSm_;
};

}  // namespace Vorl::NboAttrLog
