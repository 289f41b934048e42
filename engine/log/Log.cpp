/*
 * Sends log lines to the registered outputs, and keeps the newest lines and a stack of trace texts
 * in memory. Write checks level and channel, adds a prefix, and calls Dispatch, which stores the
 * line and writes it to each output under dispatchLock_. The trace stack has its own traceLock_,
 * which DumpTrace and PopTrace give up before they call Dispatch.
 */
#include "engine/log/Log.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Thread.h"
#include "engine/log/LogDebugString.h"
#include "engine/log/LogFile.h"
#include "engine/log/LogSocket.h"
#include "engine/log/LogWindow.h"
#include "platform/Process.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace kivo::common {

namespace {

LogFile &FileOutput() {
    static LogFile &output = *new LogFile;
    [[maybe_unused]] static const int atEnd = std::atexit([] { output.ReleaseCounter(); });
    return output;
}

} // namespace

// Needs no lock: entries below count_ do not change again, and Add raises count_ only after it has
// filled the entry. A space stands for an unregistered thread.
char ThreadLetters::Find(uint32_t threadId) const {
    size_t count = count_.load(std::memory_order_acquire);
    for (size_t i = 0; i < count; ++i) {
        if (entries_[i].threadId == threadId) return entries_[i].letter;
    }
    return ' ';
}

void ThreadLetters::Add(uint32_t threadId, char letter) {
    sys::MutexLock lock(adding_);
    size_t count = count_.load(std::memory_order_relaxed);
    if (Find(threadId) != ' ' || count == kCapacity) return;
    entries_[count] = {threadId, letter};
    count_.store(count + 1, std::memory_order_release);
}

Log &Log::Instance() {
    static Log &log = *new Log;
    [[maybe_unused]] static const bool isShared = (InstallForkHandlers(log), true);
    return log;
}

// If a script forks the process, the new process writes to the log, too. Holds the locks during a fork, so that no
// other thread is in the middle of a line.
void Log::InstallForkHandlers(Log &instance) {
    static Log &log = instance;
    const platform::ForkHandlers handlers = {
        .before =
            [] {
                // Code that holds traceLock_ must not take dispatchLock_, or it could deadlock
                // with this order.
                log.dispatchLock_.Lock();
                log.traceLock_.Lock();
            },
        .after =
            [] {
                log.traceLock_.Unlock();
                log.dispatchLock_.Unlock();
            },
        .inChild =
            [] {
                // Both locks are still held here, and only the forking thread exists in the child.
                // Constructing them again makes them free.
                std::construct_at(&log.traceLock_);
                std::construct_at(&log.dispatchLock_);
            },
    };
    platform::InstallForkHandlers(handlers);
}

void Log::Dispatch(int channel, std::string_view prefix, std::string_view text) {
    // In a crash, a stopped thread may hold the lock forever, so this path takes none and leaves
    // outputs_ alone.
    if (IsInCrash()) {
        recentLines_.Add(prefix, text);
        FileOutput().Write(channel, prefix, text);
        return;
    }
    ScopedLock lock(dispatchLock_);
    recentLines_.Add(prefix, text);
    // Use an index, because an output may remove itself while it writes.
    for (size_t i = 0; i < outputs_.size(); ++i) outputs_[i]->Write(channel, prefix, text);
}

void Log::WriteRaw(int channel, int level, std::string_view text) {
    if (IsOn(level)) Dispatch(channel, {}, text);
}

void Log::Write(int channel, int level, std::string_view text) {
    if (!IsOn(channel, level)) return;
    PrefixBuffer buffer;
    Dispatch(channel, FormatPrefix(buffer, channel, threadLetters_.Find(sys::CurrentThreadId())), text);
}

// Returns the new depth, starting at 1, which the caller passes to PopTrace. After -1, nothing was
// pushed, and PopTrace ignores that value.
int Log::PushTrace(int channel, std::string_view text) {
    if (!IsChannelOn(channel)) return -1;
    uint32_t threadId = sys::CurrentThreadId();
    sys::MutexLock lock(traceLock_);
    // The stack serves one thread at a time. If thread A is at depth 3 and thread B pushes, A's
    // entries are dropped and B gets depth 1. A's PopTrace for depth 3 then does nothing.
    if (traceDepth_ > 0 && traces_[traceDepth_ - 1].threadId != threadId) traceDepth_ = 0;
    if (traceDepth_ == kMaxTraceDepth) return -1;

    TraceEntry &entry = traces_[traceDepth_];
    entry.channel = channel;
    entry.threadId = threadId;
    entry.dumped = false;
    entry.prefixLength = FormatPrefix(entry.prefix, channel, threadLetters_.Find(threadId)).size();
    entry.textLength = text.copy(entry.text, kMaxTraceText);
    return ++traceDepth_;
}

void Log::PopTrace(int depth, uint32_t threadId) {
    int current;
    {
        sys::MutexLock lock(traceLock_);
        current = traceDepth_;
        if (depth <= 0 || current < depth || traces_[current - 1].threadId != threadId) return;
        if (depth == current) {
            --traceDepth_;
            return;
        }
    }
    // Reached if newer entries are still there, for example depth 2 while the stack is at 3.
    // Nothing is removed. The message has at most 51 characters: 29 of text and 11 for each
    // number.
    char text[64];
    int length = std::snprintf(text, sizeof text, "Current depth %d, poping depth %d", current, depth);
    Dispatch(0, "[Pop trace stack log failed]", {text, size_t(length)});
}

void Log::DumpTrace() {
    struct Line {
        int channel;
        std::string prefix;
        std::string text;
    };
    std::vector<Line> lines;
    {
        sys::MutexLock lock(traceLock_);
        // The mark is on the top entry. Dumping twice at depth 2 writes once, but after another
        // push all three entries are written.
        if (!HasVisibleTrace() || traces_[traceDepth_ - 1].dumped) return;
        traces_[traceDepth_ - 1].dumped = true;
        lines.push_back({traces_[0].channel, "\n", "\n"});
        for (const TraceEntry &entry : std::span(traces_, size_t(traceDepth_))) {
            lines.push_back({entry.channel, {entry.prefix, entry.prefixLength}, {entry.text, entry.textLength}});
        }
    }
    for (const Line &line : lines) Dispatch(line.channel, line.prefix, line.text);
}

std::string Log::GetTraceText() const {
    sys::MutexLock lock(traceLock_);
    if (!HasVisibleTrace()) return {};
    const TraceEntry &top = traces_[traceDepth_ - 1];
    return {top.text, top.textLength};
}

void Log::GetRecentLines(int count, LineCallback callback, void *context) const {
    // The maximum turns a negative count into 0 instead of a huge size_t.
    if (IsInCrash()) return recentLines_.ForEachNewest(size_t(std::max(count, 0)), callback, context);
    std::vector<std::string> lines;
    {
        ScopedLock lock(dispatchLock_);
        lines = recentLines_.GetNewest(size_t(std::max(count, 0)));
    }
    // Runs on copies and without the lock, so a slow callback does not hold up other threads that
    // log.
    for (const std::string &line : lines) callback(line, context);
}

void Log::RegisterThread(LogThread thread, uint32_t threadId) {
    constexpr std::string_view letters = "MGLV";
    auto index = size_t(thread);
    // A negative value becomes a huge index and gets '?', too. The value 2 gives 'L'.
    if (index >= letters.size()) LogError("Unknown thread id: %d", int(thread));
    threadLetters_.Add(threadId, index < letters.size() ? letters[index] : '?');
}

void Log::AddOutput(ILogOutput *output) {
    ScopedLock lock(dispatchLock_);
    if (!output || std::ranges::count(outputs_, output)) return;
    output->Open();
    outputs_.push_back(output);
}

void Log::RemoveOutput(ILogOutput *output) {
    // Dispatch already holds this lock when an output removes itself while writing, so the same
    // thread must be able to take it twice.
    ScopedLock lock(dispatchLock_);
    if (!std::ranges::count(outputs_, output)) return;
    output->Close();
    std::erase(outputs_, output);
}

// Creates each output at its first request. Only the window is destroyed at exit, the others exist
// until the process ends.
ILogOutput *Log::GetOutput(LogOutputIndex index) {
    switch (index) {
    case LogOutputIndex::File:
        return &FileOutput();
    case LogOutputIndex::Window: {
        static LogWindow window(Instance()); // removes itself from the log when it is destroyed
        return &window;
    }
    case LogOutputIndex::Console: {
        static LogDebugString &console = *new LogDebugString;
        return &console;
    }
    case LogOutputIndex::Socket: {
        static LogSocket &socket = *new LogSocket;
        return &socket;
    }
    default: {
        static LogDebugString &debugger = *new LogDebugString;
        return &debugger;
    }
    }
}

std::string Log::GetLogFilePath() const {
    ScopedLock lock(dispatchLock_);
    return FileOutput().GetPath();
}

void Log::FlushOutputs() {
    // Do not hold the lock during a flush, because it may call the game, where another thread may hold a lock and write
    // to the log.
    for (size_t i = 0;; ++i) {
        ILogOutput *output;
        {
            ScopedLock lock(dispatchLock_);
            // The size is read again in each round, because outputs may come or go during a flush.
            if (i >= outputs_.size()) return;
            output = outputs_[i];
        }
        output->Flush();
    }
}

} // namespace kivo::common
