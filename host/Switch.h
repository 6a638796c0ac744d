#pragma once

#include <map>
#include <memory>

#include "Mlag/MlagState.h"
#include "host/Interfaces.h"
#include "obrit/EthAddr.h"
#include "vorl/Entity.h"
#include "vorl/Generic.h"
#include "vorl/attrlog/Stream.h"

namespace Host {

struct Call;
enum class When;

/// A switch: its state database, its agent, and the stream to its peer. It knows the agent by the names of
/// types and members only; the policy of each subsystem tells what it does with it.
class Switch {
 public:
  using Object = Vorl::Ptr<Vorl::PtrInterface>;

  /// Loads the agent's library, which stands beside the program, for all switches of the process.
  static void loadAgent();

  /// The version of the MLAG protocol that a switch speaks unless it is older.
  static constexpr U32 newestVersion = 7;

  using Objects = std::map<Vorl::String8, Object>;

  /// Of two switches the one with the lower address becomes the primary, and the lower version holds. It may
  /// be given trees to publish, by place, besides its own or for these.
  explicit Switch(Obrit::EthAddr const& address, U32 mlagVersion = newestVersion,
                  Objects const& published = {});
  ~Switch();

  /// An entity of the state database, made when it is first asked for. The name tells those of one type
  /// apart.
  Object local(Vorl::String8 const& type, Vorl::String8 const& name = {});
  template <class T>
  Vorl::Ptr<T> local(Vorl::String8 const& name = {}) {
    return static_cast<T*>(local(T::_fwkType().qualifiedName, name).get());
  }
  /// A tree that the peer gets to see, at a place that has the name of the type unless another one is given,
  /// as "stp/txRxConfig". All are made while the agent starts.
  Object published(Vorl::String8 const& type, Vorl::String8 const& place = {});
  template <class T>
  Vorl::Ptr<T> published() {
    return static_cast<T*>(published(T::_fwkType().qualifiedName).get());
  }
  /// By place.
  Objects const& published() const { return published_; }
  /// The peer's tree there; null while there is no peer.
  Object mounted(Vorl::String8 const& type, Vorl::String8 const& place = {}) const;
  Vorl::Ptr<Vorl::Dir> const& peerRoot() const { return peerRoot_; }
  /// The agent; null while it doesn't run.
  Object const& root() const { return root_; }
  /// What stands in a slot of the agent's root or, behind a dot, in a member of that.
  Vorl::Generic slot(Vorl::String8 const& path) const;

  Interfaces& interfaces() { return interfaces_; }
  Vorl::NboAttrLog::Stream& stream() { return *stream_; }

  /// Whether the agent runs, as it does from the start. The state database outlasts it, but keeps nothing of
  /// the peer.
  void enabledIs(bool isEnabled);
  /// The agent's process dies. Enabled again, the agent finds the state database as it stands.
  void crash();
  void connectionIs(std::unique_ptr<Vorl::NboAttrLog::Connection> connection);
  /// Moves what waits for the connection or on it. To be called after other work and when the connection is
  /// ready.
  void run();

 private:
  enum class Peer { away, arriving, mounted };

  void startStream();
  void follow(When when);
  void follow(Call const& call);
  void roleIs(Mlag::MlagState role, When between);
  void meetPeer();
  void losePeer();
  void forgetPeer();

  Obrit::EthAddr const address_;
  U32 const mlagVersion_;
  std::map<std::pair<Vorl::String8, Vorl::String8>, Object> local_;
  Objects published_;
  Interfaces interfaces_;
  Object root_;
  Mlag::MlagState role_ = {};  ///< that the agent has taken
  std::unique_ptr<Vorl::NboAttrLog::Stream> stream_;
  Peer peer_ = Peer::away;
  Vorl::Ptr<Vorl::Dir> arriving_;
  Vorl::Ptr<Vorl::Dir> peerRoot_;
};

}  // namespace Host
