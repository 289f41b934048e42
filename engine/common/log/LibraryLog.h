#pragma once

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
// an interface. A text is cut after 1023 characters. Any thread may write, until the very end of the process.
class LibraryLog {
    struct ErrorFunction {
        const std::shared_ptr<LogInterface> &sink;
        [[gnu::format(printf, 2, 3)]] void operator()(const char *format, ...) const;
    };
    struct WarningFunction {
        const std::shared_ptr<LogInterface> &sink;
        [[gnu::format(printf, 2, 3)]] void operator()(const char *format, ...) const;
    };
    struct MessageFunction {
        const std::shared_ptr<LogInterface> &sink;
        [[gnu::format(printf, 3, 4)]] void operator()(int level, const char *format, ...) const;
    };

    union { // so that it is never destroyed
        std::shared_ptr<LogInterface> sink_ = nullptr;
    };

public:
    constexpr LibraryLog() {}
    ~LibraryLog() {}
    LibraryLog(const LibraryLog &) = delete;
    LibraryLog &operator=(const LibraryLog &) = delete;

    // Only while nothing else runs in the library: the messages read it without a lock.
    void Install(std::shared_ptr<LogInterface> sink) { sink_ = std::move(sink); }
    const std::shared_ptr<LogInterface> &Get() const { return sink_; }

    // Called like methods. Being objects, they can have a name of the library's own, too:
    //     inline constexpr auto &ImageLogError = g_log.Error;
    const ErrorFunction Error{sink_};
    const WarningFunction Warning{sink_};
    const MessageFunction Message{sink_};
};

} // namespace kivo::common
