#include "Mlag/Agent/AttrLogSocketReactor.h"

#include "Mlag/Agent/AttrLogConnection.h"
#include "Vorl/NboAttrLog/OutManagerSm.h"
#include "Vorl/NboAttrLog/SocketOutSm.h"

namespace Mlag::Agent {

void AttrLogSocketReactor::handleSocketOutSm(Vorl::Name const& name) {
  Trace::MlagAgent(8, "AttrLogSocketReactor::handleSocketOutSm ", name);
  auto const manager = outManagerSm();
  if (!manager) return;
  auto const socket = manager->socketOutSm(name);
  socket ? socketOutSmIs(socket) : void(socketOutSmDel(name));
}

void AttrLogSocketReactor::handleSocketId(Vorl::Name const& name) {
  auto const socket = socketOutSm(name);
  if (!socket) return;
  Trace::MlagAgent(8, "void Mlag::Agent::AttrLogSocketReactor::VorlSocketOutSm::handleSocketId() ", name, " ",
                   socket->socketId());
  auto const connection = newConnection();
  if (socket->socketId() < 0 || !connection) return;
  connection->uriIs(name);
  connection->connIdInc(1);
}

}  // namespace Mlag::Agent
