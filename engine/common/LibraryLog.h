#pragma once

#include <cstdarg>
#include <memory>

namespace kivo::common {

// Where the messages of a library go that does not know the log itself.
class LogInterface {
public:
    virtual ~LogInterface() = default;
    virtual void Error(const char *text) = 0;
    virtual void Warning(const char *text) = 0;
    virtual void Log(int level, const char *text) = 0;
};

// The one way out of such a library, a global object of it. Silent, and nothing is formatted, until the host installs
// an interface. A text is cut after 1023 characters.
class LibraryLog {
public:
    // Only while nothing else runs in the library: the messages read it without a lock.
    void Install(std::shared_ptr<LogInterface> sink) { sink_ = std::move(sink); }
    const std::shared_ptr<LogInterface> &Get() const { return sink_; }

    [[gnu::format(printf, 2, 3)]] void Error(const char *format, ...) const;
    [[gnu::format(printf, 2, 3)]] void Warning(const char *format, ...) const;
    [[gnu::format(printf, 3, 4)]] void Message(int level, const char *format, ...) const;

private:
    std::shared_ptr<LogInterface> sink_;
};

} // namespace kivo::common
