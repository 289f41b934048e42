#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/common/log/LogBase.h"
#include "engine/common/log/RecentLines.h"
#include "engine/framework/Mutex.h"

#include <vector>

namespace kivo::common {

// The letter that a line shows for its thread. Looked up for every line, so it takes no lock; there is room for the
// few threads that the client names.
class ThreadLetters {
public:
    // A blank for a thread that nobody registered.
    char Find(uint32_t threadId) const;
    // The first letter of a thread stays.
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

// The real log: stamps each line and hands it to all outputs, in one order for all threads. Writing a line allocates
// nothing.
class Log final : public LogBase {
public:
    // The one that the log module publishes. Never destroyed: lines come until the very end of the process.
    static Log &Instance();

    void WriteRaw(int channel, int level, std::string_view text) override; // whatever the channel mask says
    void Write(int channel, int level, std::string_view text) override;

    // The contexts follow one thread at a time: a push from another one discards what is there. At most 20 are kept.
    int PushTrace(int channel, std::string_view text) override;
    void PopTrace(int depth, uint32_t threadId) override;
    // Writes every context once, until another one is pushed.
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
    static void FollowForks(Log &instance);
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
    // Answers whether a dump or a look at the top entry finds one: at its full depth the stack keeps silent.
    bool HasVisibleTrace() const { return traceDepth_ > 0 && traceDepth_ < kMaxTraceDepth; }

    TraceEntry traces_[kMaxTraceDepth];
    int traceDepth_ = 0;
    mutable sys::Mutex traceLock_; // nothing is written while it is held

    ThreadLetters threadLetters_;

    // Held for every hand-over to the outputs and whenever their list or the kept lines are in use. Its holder may
    // enter again: an output may itself log.
    mutable CriticalSection dispatchLock_;
    std::vector<ILogOutput *> outputs_;
    RecentLines recentLines_;
};

} // namespace kivo::common
