// The program D3DCompiler. Its standard input is a socket, on which it receives shaders. It answers each with its byte
// code or the compiler's messages, until the other side is gone. An empty answer means that the compiler crashed
// without a message.
//
// glslang crashes on many typing errors. So a copy of this process does the work, and if it dies, the next one takes
// its place.

#include "platform/d3d9/TextSocket.h"
#include "platform/d3d9/hlsl/Compiler.h"
#include "platform/d3d9/hlsl/SpirV.h"

#include <csignal>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform::d3d9 {
namespace {

constexpr int kSocket = STDIN_FILENO;
constexpr itimerval kTimeLimit = {.it_interval = {}, .it_value = {.tv_sec = 20, .tv_usec = 0}}; // CPU time

// Each part of a request ends with a zero, except the source, which is the last part.
HlslShader ParseRequest(std::string_view request) {
    auto take = [&] {
        const std::string_view part = request.substr(0, request.find('\0'));
        request.remove_prefix(std::min(part.size() + 1, request.size()));
        return std::string(part);
    };
    HlslShader shader;
    shader.stage = take().starts_with("vs") ? Stage::Vertex : Stage::Pixel;
    shader.rowMajor = take() == "row_major";
    shader.entryPoint = take();
    shader.macros = take();
    shader.text = request;
    return shader;
}

std::string Translate(const HlslShader &shader) {
    ShaderCode code;
    std::string errors;
    return TranslateHlsl(shader, code, errors) ? WriteByteCode(code) : errors;
}

// glslang's messages before the crash usually name the error that caused it.
void OnCrashSignal(int) {
    SendText(kSocket, GetMessagesSoFar());
    _exit(1);
}

void InstallCrashHandlers() {
    static char stack[1 << 16]; // the normal stack may be full
    const stack_t other{.ss_sp = stack, .ss_flags = 0, .ss_size = sizeof stack};
    sigaltstack(&other, nullptr);
    struct sigaction action {};
    action.sa_handler = OnCrashSignal;
    action.sa_flags = int(SA_ONSTACK | SA_RESETHAND | SA_NODEFER);
    for (const int fault : {SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL, SIGPROF}) sigaction(fault, &action, nullptr);
}

void ServeRequests() {
    std::string request;
    while (ReceiveText(kSocket, request)) {
        setitimer(ITIMER_PROF, &kTimeLimit, nullptr);
        SendText(kSocket, Translate(ParseRequest(request)));
    }
}

// glslang prepares its built-in functions with the first shader, which takes ten times as long as any other.
void WarmUp() {
    Translate({.stage = Stage::Pixel, .entryPoint = "main", .text = "float4 main() : COLOR { return 0; }"});
}

int Serve() {
    WarmUp();
    for (;;) {
        const pid_t copy = fork();
        if (copy == 0) {
            InstallCrashHandlers();
            ServeRequests();
            _exit(0);
        }
        int status = 0;
        if (copy < 0 || TEMP_FAILURE_RETRY(waitpid(copy, &status, 0)) != copy || status == 0) return 0;
        if (WIFSIGNALED(status)) SendText(kSocket, ""); // it crashed without reaching OnCrashSignal
    }
}

} // namespace
} // namespace platform::d3d9

int main() { return platform::d3d9::Serve(); }
