/*
 * Counts the sockets obtained: handleSocketOutSm keeps the tracked set in step with the manager,
 * and handleSocketId writes the reporting name and adds one to the connection.
 */
#include "agent/Agent.model.h"

namespace Mlag::Agent {

void AttrLogSocketReactor::handleSocketOutSm(Vorl::Name const& name) {
  Trace::MlagAgent(8, "AttrLogSocketReactor::handleSocketOutSm ", name);
  auto const socket = outManagerSm()->socketOutSm(name);
  socket ? socketOutSmIs(socket) : void(socketOutSmDel(name));
}

void AttrLogSocketReactor::handleSocketId(Vorl::Name const& name) {
  auto const socket = socketOutSm(name);
  if (!socket) return;
  Trace::MlagAgent(8, "void Mlag::Agent::AttrLogSocketReactor::VorlSocketOutSm::handleSocketId() ", name, " ",
                   socket->socketId());
  // Zero is a usable id; only negative ones mean that there is no socket.
  if (socket->socketId() < 0 || !newConnection()) return;
  newConnection()->uriIs(name);
  newConnection()->connIdInc(1);
}

}  // namespace Mlag::Agent
