#pragma once

namespace cocos2d {

// The levels in use.
enum : int { kLogDetail = 0, kLogTrace = 10, kLogNotice = 20, kLogWarning = 30, kLogError = 40 };

// Takes the text of one line and its level, on the thread that wrote it.
using LogHook = void (*)(int level, const char *text);

// Without a hook the kit is silent.
void setLogHook(LogHook hook);
// Lines below this level are dropped before they are formatted; 0 at first.
void setLogLevel(int level);

// Any thread may call. A line is cut after 16381 characters.
[[gnu::format(printf, 2, 3)]] void logWithLevel(int level, const char *format, ...);
// For what is wrong in a file that is read again and again: each line comes once.
[[gnu::format(printf, 2, 3)]] void logOnce(int level, const char *format, ...);

} // namespace cocos2d
