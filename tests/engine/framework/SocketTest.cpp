/*
 * Runs the socket functions on real sockets of the local machine and checks return values, errno
 * and the addresses they fill in. Connection builds a listener, a client and the accepted server
 * socket, checks each step on the way, and closes all three at the end. The stream tests start
 * from such a connection, while the datagram and option tests create their own sockets.
 */
#include "engine/framework/Socket.h"

#include <gmock/gmock.h>

#include <cerrno>
#include <string>

namespace kivo::sys {
namespace {

using std::chrono::seconds;
using testing::ElementsAre;
using testing::IsEmpty;

struct Connection {
    Socket listener = CreateSocket(SocketType::Stream);
    Socket client = CreateSocket(SocketType::Stream);
    Socket server = kNoSocket;
    // Port 0 lets the system pick a free port. GetSockName must then write the real one back
    // before Connect can use this address.
    SocketAddress address{kThisHost, 0};

    explicit Connection(bool nonBlocking) {
        EXPECT_EQ(SetSockOpt(listener, SocketOption::ReuseAddress, 1), 0);
        EXPECT_EQ(Bind(listener, address), 0);
        EXPECT_EQ(Listen(listener, 1), 0);
        EXPECT_EQ(GetSockName(listener, address), 0);
        EXPECT_EQ(SetNonBlocking(listener, nonBlocking), 0);
        if (nonBlocking) {
            // Nobody has connected yet, so a blocking listener would wait here forever; hence the
            // check for one mode only.
            EXPECT_EQ(Accept(listener), kNoSocket);
            EXPECT_EQ(errno, EWOULDBLOCK);
        }
        EXPECT_EQ(Connect(client, address), 0);
        std::vector<Socket> read{listener};
        // Waits until the connection has arrived, since Accept on a non-blocking listener would
        // otherwise fail if it came too early.
        EXPECT_EQ(Select(&read, nullptr, nullptr, seconds(10)), 1);
        SocketAddress peer, own;
        server = Accept(listener, &peer);
        EXPECT_EQ(GetSockName(client, own), 0);
        EXPECT_EQ(peer.host, kThisHost);
        EXPECT_EQ(peer.port, own.port);
    }
    ~Connection() {
        for (Socket socket : {listener, client, server}) CloseSocket(socket);
    }
};

TEST(Socket, AcceptedSocketsInheritTheBlockingMode) {
    char buffer[16];
    Connection connection(true);
    // Only the listener was made non-blocking. Linux does not pass that mode on through a plain
    // accept, so Accept has to take care of it.
    EXPECT_EQ(Recv(connection.server, buffer, sizeof buffer), -1);
    EXPECT_EQ(errno, EWOULDBLOCK);

    Connection waiting(false);
    EXPECT_EQ(Send(waiting.client, "kivo", 4), 4);
    EXPECT_EQ(Recv(waiting.server, buffer, sizeof buffer), 4);
    EXPECT_EQ(std::string(buffer, 4), "kivo");
    EXPECT_EQ(Shutdown(waiting.client, SocketDirection::Send), 0);
    // After the peer's Shutdown, 0 means the end of the stream, not an error.
    EXPECT_EQ(Recv(waiting.server, buffer, sizeof buffer), 0);
}

TEST(Socket, SendingToAClosedPeerIsAnError) {
    Connection connection(false);
    EXPECT_EQ(SetSockOpt(connection.client, SocketOption::Linger, 0), 0); // closes with a reset
    // Leaves kNoSocket behind, so the destructor does not close the same descriptor number a
    // second time.
    CloseSocket(std::exchange(connection.client, kNoSocket));
    std::vector<Socket> read{connection.server};
    // The reset makes the socket readable, so this waits for it to arrive before sending.
    EXPECT_EQ(Select(&read, nullptr, nullptr, seconds(10)), 1);
    // The first Send reports the reset and thereby clears it; the next one finds a broken
    // connection. EPIPE must come back as a result, because an unhandled SIGPIPE would end the
    // test program.
    EXPECT_EQ(Send(connection.server, "x", 1), -1);
    EXPECT_EQ(errno, ECONNRESET);
    EXPECT_EQ(Send(connection.server, "x", 1), -1);
    EXPECT_EQ(errno, EPIPE);
}

TEST(Socket, SelectKeepsReadySockets) {
    Connection connection(false);
    std::vector<Socket> read{connection.listener, connection.server}, write{connection.client};
    // Nothing was sent and nobody is connecting, so only the client is ready, for writing. Select
    // removes the others from the lists, which is why read is filled again before each later call.
    EXPECT_EQ(Select(&read, &write, nullptr, seconds(10)), 1);
    EXPECT_THAT(read, IsEmpty());
    EXPECT_THAT(write, ElementsAre(connection.client));

    Send(connection.client, "x", 1);
    read = {connection.listener, connection.server};
    EXPECT_EQ(Select(&read, nullptr, nullptr, seconds(10)), 1);
    EXPECT_THAT(read, ElementsAre(connection.server));

    read = {connection.listener};
    EXPECT_EQ(Select(&read, nullptr, nullptr, std::chrono::microseconds(1)), 0);
}

TEST(Socket, DatagramsContainTheirSender) {
    Socket receiver = CreateSocket(SocketType::Datagram), sender = CreateSocket(SocketType::Datagram);
    SocketAddress to{kThisHost, 0}, from{kThisHost, 0}, source;
    ASSERT_EQ(Bind(receiver, to), 0);
    // The sender is bound too, so its port is known before it sends and can be compared with
    // source.
    ASSERT_EQ(Bind(sender, from), 0);
    GetSockName(receiver, to);
    GetSockName(sender, from);
    EXPECT_EQ(SendTo(sender, "hi", 2, to), 2);
    char buffer[4];
    EXPECT_EQ(RecvFrom(receiver, buffer, sizeof buffer, &source), 2);
    EXPECT_EQ(source.port, from.port);
    CloseSocket(receiver);
    CloseSocket(sender);
}

TEST(Socket, GetsAndSetsOptions) {
    Socket socket = CreateSocket(SocketType::Stream);
    int value = -5;
    for (SocketOption option : {SocketOption::ReuseAddress, SocketOption::NoDelay, SocketOption::Linger}) {
        EXPECT_EQ(SetSockOpt(socket, option, 1), 0);
        EXPECT_EQ(GetSockOpt(socket, option, value), 0);
        EXPECT_EQ(value, 1);
    }
    // Linger must keep -1 apart from 0, which the reset test uses.
    EXPECT_EQ(SetSockOpt(socket, SocketOption::Linger, -1), 0);
    EXPECT_EQ(GetSockOpt(socket, SocketOption::Linger, value), 0);
    EXPECT_EQ(value, -1);
    CloseSocket(socket);
}

} // namespace
} // namespace kivo::sys
