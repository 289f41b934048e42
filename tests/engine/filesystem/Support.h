#pragma once

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFile.h"

#include <gmock/gmock.h>
#include <mutex>
#include <string>
#include <vector>

namespace kivo::filesystem {

// Collects the log of the file system as long as the object exists. Each line begins with "E", "W", or the level, for
// example "0 text".
class FsLines {
public:
    FsLines() { SetLogInterface(sink_); }
    ~FsLines() { SetLogInterface(nullptr); }

    // Returns the lines since the last call.
    std::vector<std::string> Take() {
        std::lock_guard lock(sink_->mutex);
        return std::exchange(sink_->lines, {});
    }

private:
    struct Sink final : KVFileSystemLogInterface {
        void Error(const char *text) override { Add("E", text); }
        void Warning(const char *text) override { Add("W", text); }
        void Log(int32_t level, const char *text) override { Add(std::to_string(level), text); }
        void Add(const std::string &kind, const char *text) {
            std::lock_guard lock(mutex);
            lines.push_back(kind + " " + text);
        }
        std::mutex mutex;
        std::vector<std::string> lines;
    };
    std::shared_ptr<Sink> sink_ = std::make_shared<Sink>();
};

// Returns the whole content of the file, or "<none>" if there is no file.
inline std::string Content(const std::shared_ptr<KVFile> &file) {
    if (!file) return "<none>";
    std::string content(file->GetSize(), '?');
    file->Seek(0, SeekOrigin::Start);
    content.resize(file->Read(content.data(), uint32_t(content.size())));
    return content;
}

} // namespace kivo::filesystem
