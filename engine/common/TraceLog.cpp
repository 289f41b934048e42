/*
 * Queues formatted lines in memory and lets a worker thread append them to a file. TracePrintf
 * formats on the caller's stack, then passes the text under s_lock to the open TraceLog, whose
 * Write adds a time stamp and wakes the worker. s_lock guards which log is open and mutex_ guards
 * its pending text; the worker writes to the disk without holding either.
 */
#include "engine/common/TraceLog.h"

#include "engine/framework/Clock.h"
#include "engine/framework/Format.h"
#include "platform/Process.h"
#include "platform/Thread.h"
#include "platform/Worker.h"

#include <condition_variable>
#include <cstdarg>
#include <cstdio>
#include <memory>
#include <mutex>
#include <utility>

namespace kivo::common {

namespace {

class TraceLog {
public:
    TraceLog(int threshold, const std::string &path) : threshold_(threshold), file_(std::fopen(path.c_str(), "ae")) {
        // Without a file the worker never starts, and Write then drops its lines.
        if (file_) writer_.Start([this](std::stop_token stop) { WriteOut(stop); });
    }
    ~TraceLog() {
        // Comes before fclose, because WriteOut uses the file until it ends.
        writer_ = {};
        if (file_) std::fclose(file_);
    }

    void Write(int level, const char *text) {
        if (level < threshold_ || !writer_.IsStarted()) return;
        sys::LocalTime now;
        sys::GetLocalTime(now);
        char head[128];
        std::snprintf(head, sizeof head, "[%d/%02d/%02d %02d:%02d:%02d:%03d][%d][%04d] ", now.year, now.month, now.day,
                      now.hour, now.minute, now.second, now.millisecond, platform::CurrentProcessId(),
                      int(platform::CurrentThreadId()));
        std::lock_guard lock(mutex_);
        pending_.append(head).append(text).append("\r\n");
        changed_.notify_one();
    }

private:
    // Ends when a stop is requested and all lines are written.
    void WriteOut(std::stop_token stop) {
        // After a stop request the wait still returns true while text is pending, so the last
        // lines are written before the loop ends.
        for (std::unique_lock lock(mutex_); changed_.wait(lock, stop, [&] { return !pending_.empty(); }); lock.lock()) {
            const std::string lines = std::exchange(pending_, {});
            lock.unlock();
            std::fwrite(lines.data(), 1, lines.size(), file_);
            std::fflush(file_);
        }
    }

    const int threshold_;
    FILE *const file_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::string pending_;
    platform::Worker writer_;
};

constinit std::mutex s_lock;
constinit std::unique_ptr<TraceLog> s_log;

} // namespace

bool TraceLogOpen(int threshold, const std::string &path) {
    std::lock_guard lock(s_lock);
    if (!s_log) s_log = std::make_unique<TraceLog>(threshold, path);
    return true;
}

void TraceLogClose() {
    std::unique_ptr<TraceLog> closed; // destroyed after the lock is released
    std::lock_guard lock(s_lock);
    closed.swap(s_log);
}

bool TracePrintf(int level, bool, const char *format, ...) {
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    const int length = sys::FormatInto(text, sizeof text, format, arguments);
    va_end(arguments);
    // As a size_t, a negative length is huge, so this check covers it as well.
    if (size_t(length) >= sizeof text) return false;
    // Held during Write, so that TraceLogClose cannot destroy the log meanwhile.
    std::lock_guard lock(s_lock);
    if (s_log) s_log->Write(level, text);
    return true;
}

} // namespace kivo::common
