#pragma once

#include <memory>

namespace kivo::common {

// Receives the messages of a library that does not use the engine's log directly.
class LogInterface {
public:
    virtual ~LogInterface() = default;
    virtual void Error(const char *text) = 0;
    virtual void Warning(const char *text) = 0;
    virtual void Log(int level, const char *text) = 0;
};

// The log of such a library. Must be a global object. Does nothing, not even formatting, until an interface is
// installed. Texts are cut after 1023 characters. Thread-safe, and works until the very end of the process.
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

    union { // a union, so that it is never destroyed
        std::shared_ptr<LogInterface> sink_ = nullptr;
    };

public:
    constexpr LibraryLog() {}
    ~LibraryLog() {}
    LibraryLog(const LibraryLog &) = delete;
    LibraryLog &operator=(const LibraryLog &) = delete;

    // Call only while no other thread uses the library, because messages are written without a lock.
    void Install(std::shared_ptr<LogInterface> sink) { sink_ = std::move(sink); }
    const std::shared_ptr<LogInterface> &Get() const { return sink_; }

    // These objects are called like functions. A library can give them other names:
    //     inline constexpr auto &ImageLogError = g_log.Error;
    const ErrorFunction Error{sink_};
    const WarningFunction Warning{sink_};
    const MessageFunction Message{sink_};
};

} // namespace kivo::common
