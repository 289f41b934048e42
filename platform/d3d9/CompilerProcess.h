#pragma once

#include <mutex>
#include <string>

namespace platform::d3d9 {

// The program D3DCompiler, which starts with the first shader and ends with this process. Any thread.
class CompilerProcess {
public:
    // The shader's byte code, or the compiler's messages. The request ends with the shader's text, which begins there.
    std::string Translate(const std::string &request, size_t textBegin);

private:
    std::string Ask(std::string_view request);
    std::string FindFault(std::string_view request, size_t textBegin);
    // Nothing, or why it cannot be started.
    std::string Start();
    void End();

    std::mutex mutex_;
    int id_ = 0, socket_ = -1; // 0: there is none
};

} // namespace platform::d3d9
