#pragma once

#include "platform/Socket.h"

// What the engine's remote tools (log socket, script debugger, performance viewer) talk through.
namespace kivo::sys {

using platform::kAnyHost;
using platform::kNoSocket;
using platform::kThisHost;
using platform::Socket;
using platform::SocketAddress;
using platform::SocketDirection;
using platform::SocketOption;
using platform::SocketType;

using platform::Accept;
using platform::Bind;
using platform::CloseSocket;
using platform::Connect;
using platform::CreateSocket;
using platform::GetPeerName;
using platform::GetSockName;
using platform::GetSockOpt;
using platform::Listen;
using platform::Recv;
using platform::RecvFrom;
using platform::Select;
using platform::Send;
using platform::SendTo;
using platform::SetNonBlocking;
using platform::SetSockOpt;
using platform::Shutdown;

} // namespace kivo::sys
