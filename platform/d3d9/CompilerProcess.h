#pragma once

#include <mutex>
#include <string>

namespace platform::d3d9 {

// Runs the program D3DCompiler, which starts with the first shader and ends with this process. Any thread.
class CompilerProcess {
public:
    // Returns the shader's byte code, or the compiler's messages. The request ends with the source of the shader, which
    // starts at `textBegin`.
    std::string Translate(const std::string &request, size_t textBegin);

private:
    std::string Ask(std::string_view request);
    std::string FindFault(std::string_view request, size_t textBegin);
    // Returns an empty string, or the reason why the program cannot be started.
    std::string Start();
    void End();

    std::mutex mutex_;
    int id_ = 0, socket_ = -1; // id_ is 0 if the program is not running
};

} // namespace platform::d3d9
