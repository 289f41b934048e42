#pragma once

#include <cstdint>
#include <memory>

namespace kivo::filesystem {

// Where the file system's messages go; it does not know the engine's log. Called from any thread with finished
// text, never with a format.
class KVFileSystemLogInterface {
public:
    virtual ~KVFileSystemLogInterface() = default;
    virtual void Error(const char *text) = 0;
    virtual void Warning(const char *text) = 0;
    virtual void Log(int32_t level, const char *text) = 0;
};

// Once, before any file system is initialised. Without a sink nothing is formatted or written.
void SetLogInterface(std::shared_ptr<KVFileSystemLogInterface> sink);
std::shared_ptr<KVFileSystemLogInterface> GetLogInterface();

// The text is cut at 1023 characters.
[[gnu::format(printf, 1, 2)]] void FsLogError(const char *format, ...);
[[gnu::format(printf, 1, 2)]] void FsLogWarning(const char *format, ...);
[[gnu::format(printf, 2, 3)]] void FsLog(int32_t level, const char *format, ...);

} // namespace kivo::filesystem
