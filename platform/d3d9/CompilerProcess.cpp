#include "platform/d3d9/CompilerProcess.h"

#include "platform/Files.h"
#include "platform/Library.h"
#include "platform/Spawn.h"
#include "platform/d3d9/TextSocket.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace platform::d3d9 {
namespace {

// The compiler is next to the running program, or next to the library that contains this code.
std::string FindProgram() {
    std::string path;
    for (const std::string &neighbour :
         {ProgramPath(), LibraryPathOf(reinterpret_cast<const void *>(&LibraryPathOf))}) {
        path = neighbour.substr(0, neighbour.rfind('/') + 1) + "D3DCompiler";
        if (access(path.c_str(), X_OK) == 0) break;
    }
    return path;
}

} // namespace

std::string CompilerProcess::Translate(const std::string &request, size_t textBegin) {
    std::lock_guard lock(mutex_);
    const std::string response = Ask(request);
    return response.empty() ? FindFault(request, textBegin) : response;
}

std::string CompilerProcess::Ask(std::string_view request) {
    std::string response;
    for (int attempt = 0; attempt < 2; ++attempt) { // the compiler may have been ended since the last shader
        if (!id_ && !(response = Start()).empty()) return response;
        if (SendText(socket_, request) && ReceiveText(socket_, response)) return response;
        End();
    }
    return "the shader compiler does not answer";
}

// The compiler crashes on this shader without a message. Finds the line, with a binary search for the shortest
// beginning of the source that crashes it.
std::string CompilerProcess::FindFault(std::string_view request, size_t textBegin) {
    std::vector<size_t> ends; // of the lines
    for (size_t end = textBegin; end < request.size(); ends.push_back(end))
        end = std::min(request.find('\n', end), request.size() - 1) + 1;
    const auto line =
        std::ranges::partition_point(ends, [&](size_t end) { return !Ask(request.substr(0, end)).empty(); });
    return "ERROR: 0:" + std::to_string(line - ends.begin() + 1) + ": the compiler crashes on the code that ends here";
}

std::string CompilerProcess::Start() {
    const std::string path = FindProgram();
    int ends[2];
    int error = socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) ? errno : 0;
    if (!error) {
        error = detail::Spawn({path}, {.input = ends[1]}, id_);
        close(ends[1]);
        socket_ = ends[0];
    }
    if (!error) return "";
    if (socket_ >= 0) close(std::exchange(socket_, -1));
    id_ = 0;
    return "the shader compiler " + path + " cannot be started: " + std::strerror(error);
}

void CompilerProcess::End() {
    close(std::exchange(socket_, -1));
    kill(id_, SIGKILL);
    TEMP_FAILURE_RETRY(waitpid(std::exchange(id_, 0), nullptr, 0));
}

} // namespace platform::d3d9
