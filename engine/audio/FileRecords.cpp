#include "engine/audio/FileRecords.h"

#include "engine/game/IResFileSystem.h"
#include "platform/sound/Project.h"

#include <map>
#include <mutex>

namespace kivo::audio {

using platform::sound::Result;

namespace {

// An open file and its current read position. Closed when its last FileRecord is deleted.
class SharedStreamFile {
public:
    explicit SharedStreamFile(game::FilePtr file) : file_(std::move(file)), size_(file_->GetSize()) {}

    uint32_t GetSize() const { return size_; }
    // Only seeks if another record has read from the file in between.
    uint32_t ReadAt(uint32_t position, void *buffer, uint32_t count) {
        std::lock_guard lock(mutex_);
        if (position != position_ && (position > INT32_MAX || !file_->Seek(int32_t(position)))) return 0;
        const uint32_t read = file_->Read(buffer, count);
        position_ = position + read;
        return read;
    }

private:
    std::mutex mutex_;
    const game::FilePtr file_;
    const uint32_t size_;
    uint32_t position_ = 0;
};

// The object that a file handle points to.
struct FileRecord {
    std::shared_ptr<SharedStreamFile> file;
    uint32_t position = 0;
};

std::shared_ptr<SharedStreamFile> OpenFile(const char *name, bool isStreamed) {
    game::IResFileSystem *resources = common::g_interfaces.resFileSystem;
    game::FilePtr file = resources ? resources->Open(name, isStreamed) : nullptr;
    return file ? std::make_shared<SharedStreamFile>(std::move(file)) : nullptr;
}

std::shared_ptr<SharedStreamFile> OpenBank(const char *name) {
    static std::mutex mutex;
    static std::map<std::string, std::weak_ptr<SharedStreamFile>> banks;
    std::lock_guard lock(mutex);
    std::weak_ptr<SharedStreamFile> &known = banks[name];
    std::shared_ptr<SharedStreamFile> bank = known.lock();
    if (!bank) known = bank = OpenFile(name, true);
    return bank;
}

} // namespace

Result FModOpen(const char *name, bool isStreamed, uint32_t *size, void **handle) {
    auto file = platform::sound::IsBank(name) ? OpenBank(name) : OpenFile(name, isStreamed);
    if (!file) return Result::FileNotFound;
    if (size) *size = file->GetSize();
    *handle = new FileRecord{std::move(file)};
    return Result::Ok;
}

Result FModClose(void *handle) {
    if (!handle) return Result::FileBad;
    delete static_cast<FileRecord *>(handle);
    return Result::Ok;
}

Result FModRead(void *handle, void *buffer, uint32_t count, uint32_t *read) {
    if (!handle) return Result::FileBad;
    FileRecord &record = *static_cast<FileRecord *>(handle);
    *read = record.file->ReadAt(record.position, buffer, count);
    record.position += *read;
    return *read > 0 ? Result::Ok : Result::FileEof;
}

Result FModSeek(void *handle, uint32_t position) {
    if (!handle) return Result::FileBad;
    static_cast<FileRecord *>(handle)->position = position;
    return Result::Ok;
}

} // namespace kivo::audio
