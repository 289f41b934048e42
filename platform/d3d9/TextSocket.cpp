/*
 * Sends and receives length-prefixed strings over a socket, blocking until each is through or the
 * connection fails.
 */
#include "platform/d3d9/TextSocket.h"

#include <cerrno>
#include <cstdint>
#include <sys/socket.h>
#include <unistd.h>

namespace platform::d3d9 {
namespace {

bool Receive(int socket, void *bytes, size_t size) {
    // MSG_WAITALL waits for the full size; a shorter count is a failure.
    return size == 0 || TEMP_FAILURE_RETRY(recv(socket, bytes, size, MSG_WAITALL)) == ssize_t(size);
}

bool Send(int socket, const void *bytes, size_t size) {
    while (size) {
        // MSG_NOSIGNAL turns a closed connection into an error instead of a fatal SIGPIPE. If 4 of
        // 10 bytes go out, the loop sends the other 6.
        const ssize_t sent = TEMP_FAILURE_RETRY(send(socket, bytes, size, MSG_NOSIGNAL));
        if (sent <= 0) return false;
        bytes = static_cast<const char *>(bytes) + sent;
        size -= size_t(sent);
    }
    return true;
}

} // namespace

bool SendText(int socket, std::string_view text) {
    const auto size = uint32_t(text.size());
    return Send(socket, &size, sizeof size) && Send(socket, text.data(), size);
}

bool ReceiveText(int socket, std::string &text) {
    uint32_t size = 0;
    if (!Receive(socket, &size, sizeof size)) return false;
    text.resize(size);
    return Receive(socket, text.data(), size);
}

} // namespace platform::d3d9
