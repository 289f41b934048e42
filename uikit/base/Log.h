#pragma once

namespace cocos2d {

// The levels in use.
enum : int { kLogDetail = 0, kLogTrace = 10, kLogNotice = 20, kLogWarning = 30, kLogError = 40 };

// Receives one line and its level, on the thread that logged it.
using LogHook = void (*)(int level, const char *text);

// Without a hook, nothing is logged.
void setLogHook(LogHook hook);
// Lines below this level are dropped before they are formatted. The default is 0.
void setLogLevel(int level);

// Thread-safe. Lines are cut after 16381 characters.
[[gnu::format(printf, 2, 3)]] void logWithLevel(int level, const char *format, ...);
// For errors in files that are read repeatedly: logs each line only once.
[[gnu::format(printf, 2, 3)]] void logOnce(int level, const char *format, ...);

} // namespace cocos2d
