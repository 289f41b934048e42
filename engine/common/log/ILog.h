#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::common {

// Levels are numbers, and higher ones are more important. Normal lines use -100 to 50. Levels above 65536 are always
// logged, because no configuration can set a higher minimum.
struct LogLevel {
    enum : int {
        Statistics = -100,
        FrameTrace = -20,
        Trace = -10, // steps of a frame, a load, or a wait
        Info = 0,
        Deprecated = 0x10001,
        Warning = 0x10011,
        Error = 0x10021,
        CacheReplay = 0x20000, // lines from the startup cache that are copied to the real log
    };
};

// A destination for log lines: the log file, a window, the console, a socket, or the debugger. The log never calls it
// on two threads at once, except for Flush.
class ILogOutput {
public:
    // The prefix may be empty. The output decides how to join the prefix, the text, and the line break.
    virtual void Write(int channel, std::string_view prefix, std::string_view text) = 0;
    // Unknown keys are ignored.
    virtual void SetOption(std::string_view key, std::string_view value) = 0;
    virtual void Open() = 0;
    virtual void Close() = 0;
    // Called once per frame on the main thread, for periodic work. Other threads may call Write at the same time.
    virtual void Flush() = 0;

protected:
    ~ILogOutput() = default;
};

enum class LogKind { StartUpCache = 1, Log = 2 };
enum class LogOutputIndex { File = 0, Window = 1, Console = 2, Socket = 3, Debugger = 4 };
enum class LogThread { Main = 0, Game = 1, Loader = 2, Video = 3 };

// The log of the whole process, published as "ILog_1.6". To write lines, use the functions in
// engine/common/log/LogPrint.h. Writing is thread-safe, but settings may only be changed on the main thread.
class ILog {
public:
    static constexpr unsigned kChannelCount = 32;

    // Inline, so that ignored lines do not cost a function call.
    bool IsOn(int level) const { return level >= minimumLevel_.load(std::memory_order_relaxed); }
    bool IsChannelOn(int channel) const {
        return channelMask_.load(std::memory_order_relaxed) >> (unsigned(channel) % kChannelCount) & 1;
    }
    bool IsOn(int channel, int level) const { return IsOn(level) && IsChannelOn(channel); }

    // Texts are cut after 4095 characters. Raw lines have no time, thread, or tag.
    [[gnu::format(printf, 4, 5)]] void PrintRaw(int channel, int level, const char *format, ...);
    [[gnu::format(printf, 4, 5)]] void Printf(int channel, int level, const char *format, ...);
    virtual void WriteRaw(int channel, int level, std::string_view text) = 0;
    virtual void Write(int channel, int level, std::string_view text) = 0;

    // Contexts that are only written if a load fails. PushTrace returns the new depth, or -1 if the context was not
    // stored.
    virtual int PushTrace(int channel, std::string_view text) = 0;
    virtual void PopTrace(int depth, uint32_t threadId) = 0;
    virtual void DumpTrace() = 0;
    virtual std::string GetTraceText() const = 0;

    // Tags are cut after 31 characters.
    virtual void SetChannelTag(int channel, std::string_view tag) = 0;
    // A negative channel selects all channels.
    virtual void EnableChannel(int channel, bool enable) = 0;
    virtual LogKind GetKind() const = 0;

    using LineCallback = void (*)(std::string_view line, void *context);
    // Passes the newest lines to the callback: at most 40, the oldest first. The callback may write to the log.
    virtual void GetRecentLines(int count, LineCallback callback, void *context) const = 0;

    // Lines of a registered thread contain its letter.
    virtual void RegisterThread(LogThread thread, uint32_t threadId) = 0;

    // AddOutput opens the output, RemoveOutput closes it. The log does not own outputs.
    virtual void AddOutput(ILogOutput *output) = 0;
    virtual void RemoveOutput(ILogOutput *output) = 0;
    // Creates the output at the first call, but does not add it. Null in the startup cache.
    virtual ILogOutput *GetOutput(LogOutputIndex index) = 0;
    virtual std::string GetLogFilePath() const = 0;
    virtual void SetLevel(int level) = 0;
    virtual void FlushOutputs() = 0;

    // For the crash service. After this call, the current thread reads and writes the log without locks and without
    // allocating memory, because it may have crashed while holding a lock or inside the allocator. Its lines are only
    // added to the log file and to the newest lines.
    void EnterCrash();
    bool IsInCrash() const; // whether the current thread has called EnterCrash

protected:
    constexpr ILog() = default;
    ~ILog() = default;

    std::atomic<int> minimumLevel_{0};
    std::atomic<uint32_t> channelMask_{~0u};

private:
    std::atomic<uint32_t> crashedThread_{0};
};

} // namespace kivo::common
