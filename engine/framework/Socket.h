#pragma once

#include "platform/Socket.h"

// Sockets for the engine's remote tools: the log socket, the script debugger, and the profiling viewer.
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
