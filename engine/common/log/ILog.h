#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::common {

// Levels are plain numbers, a larger one is more important. Ordinary lines use -100 to 50; what lies above
// 65536 passes every level that a configuration can set.
struct LogLevel {
    enum : int {
        Statistics = -100,
        FrameTrace = -20,
        Trace = -10, // the steps of a frame, of a load, of a wait
        Info = 0,
        Deprecated = 0x10001,
        Warning = 0x10011,
        Error = 0x10021,
        CacheReplay = 0x20000, // lines of the start-up cache on their way into the real log
    };
};

// One place where lines go to: the log file, a window, the console, a socket, the debugger. The log calls it from one
// thread at a time, but for Flush.
class ILogOutput {
public:
    // The prefix may be empty. How prefix, text and line end are joined is up to the output.
    virtual void Write(int channel, std::string_view prefix, std::string_view text) = 0;
    // Unknown keys are ignored.
    virtual void SetOption(std::string_view key, std::string_view value) = 0;
    virtual void Open() = 0;
    virtual void Close() = 0;
    // Periodic work, once a frame on the main thread, while other threads may write.
    virtual void Flush() = 0;

protected:
    ~ILogOutput() = default;
};

enum class LogKind { StartUpCache = 1, Log = 2 };
enum class LogOutputIndex { File = 0, Window = 1, Console = 2, Socket = 3, Debugger = 4 };
enum class LogThread { Main = 0, Game = 1, Loader = 2, Video = 3 };

// The log of the whole program, published as "ILog_1.6". Code writes its lines through the entry points of
// engine/common/log/LogPrint.h. Any thread may write; set-up belongs to the main thread.
class ILog {
public:
    static constexpr unsigned kChannelCount = 32;

    // The filter stands here, so that a line nobody wants costs no call.
    bool IsOn(int level) const { return level >= minimumLevel_.load(std::memory_order_relaxed); }
    bool IsChannelOn(int channel) const {
        return channelMask_.load(std::memory_order_relaxed) >> (unsigned(channel) % kChannelCount) & 1;
    }
    bool IsOn(int channel, int level) const { return IsOn(level) && IsChannelOn(channel); }

    // Formats at most 4095 characters; a longer text is cut. Raw lines carry no time, thread or tag.
    [[gnu::format(printf, 4, 5)]] void PrintRaw(int channel, int level, const char *format, ...);
    [[gnu::format(printf, 4, 5)]] void Printf(int channel, int level, const char *format, ...);
    virtual void WriteRaw(int channel, int level, std::string_view text) = 0;
    virtual void Write(int channel, int level, std::string_view text) = 0;

    // Contexts that a failing load writes after the fact. A push answers the new depth, or -1 when it was not kept.
    virtual int PushTrace(int channel, std::string_view text) = 0;
    virtual void PopTrace(int depth, uint32_t threadId) = 0;
    virtual void DumpTrace() = 0;
    virtual std::string GetTraceText() const = 0;

    // At most 31 characters are kept.
    virtual void SetChannelTag(int channel, std::string_view tag) = 0;
    // A negative channel means all of them.
    virtual void EnableChannel(int channel, bool enable) = 0;
    virtual LogKind GetKind() const = 0;

    using LineCallback = void (*)(std::string_view line, void *context);
    // The newest lines, at most 40, oldest first. The callback may itself log.
    virtual void GetRecentLines(int count, LineCallback callback, void *context) const = 0;

    // Lines of a registered thread carry its letter.
    virtual void RegisterThread(LogThread thread, uint32_t threadId) = 0;

    // Outputs are borrowed. Adding one opens it, removing closes it.
    virtual void AddOutput(ILogOutput *output) = 0;
    virtual void RemoveOutput(ILogOutput *output) = 0;
    // Made on first request, and not added by asking. Null in the start-up cache.
    virtual ILogOutput *GetOutput(LogOutputIndex index) = 0;
    virtual std::string GetLogFilePath() const = 0;
    virtual void SetLevel(int level) = 0;
    virtual void FlushOutputs() = 0;

    // For the crash service: from now on the calling thread reads and writes without locks and without the heap, for it
    // may have failed with both in its hands. Its lines go into the log file and among the newest lines, nowhere else.
    void EnterCrash();
    bool IsInCrash() const; // whether the caller is that thread

protected:
    constexpr ILog() = default;
    ~ILog() = default;

    std::atomic<int> minimumLevel_{0};
    std::atomic<uint32_t> channelMask_{~0u};

private:
    std::atomic<uint32_t> crashedThread_{0};
};

} // namespace kivo::common
