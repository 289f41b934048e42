#pragma once

#include <memory>

namespace kivo::gl {

// Takes what this library has to say; nobody hears it before there is one. Any thread.
class GLogInterface {
public:
    virtual ~GLogInterface() = default;
    virtual void Error(const char *text) = 0;
    virtual void Warning(const char *text) = 0;
    virtual void Info(int level, const char *text) = 0;
};

// Set once, before other threads draw.
void SetGLLog(std::shared_ptr<GLogInterface> log);
std::shared_ptr<GLogInterface> GetGLLog();

// Cut at 1023 characters.
[[gnu::format(printf, 1, 2)]] void GLLogError(const char *format, ...);
[[gnu::format(printf, 1, 2)]] void GLLogWarning(const char *format, ...);
[[gnu::format(printf, 2, 3)]] void GLLogInfo(int level, const char *format, ...);

} // namespace kivo::gl
