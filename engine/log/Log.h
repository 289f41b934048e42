#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/common/log/LogBase.h"
#include "engine/common/log/RecentLines.h"
#include "engine/framework/Mutex.h"

#include <vector>

namespace kivo::common {

// The letters for threads in log lines. Each line needs one, so finding it does not take a lock. The size is sufficient
// for the few threads that the client registers.
class ThreadLetters {
public:
    // Returns a space for threads that are not registered.
    char Find(uint32_t threadId) const;
    // Keeps the existing letter if the thread is already registered.
    void Add(uint32_t threadId, char letter);

private:
    struct Entry {
        uint32_t threadId;
        char letter;
    };
    static constexpr size_t kCapacity = 64;
    Entry entries_[kCapacity];
    std::atomic<size_t> count_ = 0; // entries below it never change
    sys::Mutex adding_;
};

// The real log. Adds a prefix to each line and passes it to all outputs, in the same order for all threads. Does not
// allocate memory for a line.
class Log final : public LogBase {
public:
    // The log that the log module publishes. Never destroyed, because lines are written until the very end of the
    // process.
    static Log &Instance();

    void WriteRaw(int channel, int level, std::string_view text) override; // ignores the channel mask
    void Write(int channel, int level, std::string_view text) override;

    // All contexts belong to one thread: if another thread pushes one, the existing ones are removed. At most 20 are
    // stored.
    int PushTrace(int channel, std::string_view text) override;
    void PopTrace(int depth, uint32_t threadId) override;
    // Writes all contexts, unless the innermost one has already been written.
    void DumpTrace() override;
    std::string GetTraceText() const override;

    LogKind GetKind() const override { return LogKind::Log; }
    void GetRecentLines(int count, LineCallback callback, void *context) const override;
    void RegisterThread(LogThread thread, uint32_t threadId) override;

    void AddOutput(ILogOutput *output) override;
    void RemoveOutput(ILogOutput *output) override;
    ILogOutput *GetOutput(LogOutputIndex index) override;
    std::string GetLogFilePath() const override;
    void FlushOutputs() override;

private:
    static void InstallForkHandlers(Log &instance);
    void Dispatch(int channel, std::string_view prefix, std::string_view text);

    static constexpr int kMaxTraceDepth = 20;
    static constexpr size_t kMaxTraceText = 4096;
    struct TraceEntry {
        int channel;
        uint32_t threadId;
        bool dumped;
        size_t prefixLength;
        size_t textLength;
        PrefixBuffer prefix;
        char text[kMaxTraceText];
    };
    // Whether DumpTrace and GetTraceText find contexts. If the maximum depth is reached, they find none.
    bool HasVisibleTrace() const { return traceDepth_ > 0 && traceDepth_ < kMaxTraceDepth; }

    TraceEntry traces_[kMaxTraceDepth];
    int traceDepth_ = 0;
    mutable sys::Mutex traceLock_; // do not write to the log while holding it

    ThreadLetters threadLetters_;

    // Held while a line is passed to the outputs, and for access to the list of outputs and the recent lines.
    // Recursive, because an output may write to the log.
    mutable CriticalSection dispatchLock_;
    std::vector<ILogOutput *> outputs_;
    RecentLines recentLines_;
};

} // namespace kivo::common
