/*
 * Opens files on disk for three openers and reads them either through an open descriptor or from a
 * shared memory mapping. Each Open lets OpenOnDisk find the file and then wraps the result in the
 * class that belongs to the opener. The "sys" and "cfile" files read from the descriptor at
 * explicit offsets, while "mmap" copies out of a view that is looked up in one process-wide table.
 * Clones receive the descriptor or view of their source, but not its position.
 */
#include "engine/filesystem/disk/DiskOpeners.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVRealFile.h"
#include "platform/InputFile.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

namespace kivo::filesystem {
namespace {

class KVRealFileSys : public KVRealFile {
public:
    // The size comes from opened_, because the parameter has already been moved from. This relies
    // on opened_ being initialized before size_. The cast loses nothing for files from OpenOnDisk,
    // which drops those above 32 bits. The file must not be null here.
    explicit KVRealFileSys(OpenedFile opened) : opened_(std::move(opened)), size_(uint32_t(opened_.file->GetSize())) {}

    uint32_t ReadAt(uint64_t offset, void *buffer, uint32_t size) const override {
        return opened_.file ? uint32_t(opened_.file->ReadAt(offset, buffer, size)) : 0;
    }
    // Fixed when the object is created, so it stays available after Close and does not follow
    // later changes on disk.
    uint32_t GetSize() const override { return size_; }
    // Gives up only this object's share. Clones keep the descriptor open.
    void Close() override { opened_.file.reset(); }
    bool IsClosed() const override { return !opened_.file; }
    std::string GetPath() const override { return KVRealFileOpenerOS::ResolveLinks(opened_.machinePath); }
    std::string GetOpenerTag() const override { return "sys"; }
    // Shares the descriptor, so the clone still reads the same file if the path has been replaced on disk.
    std::shared_ptr<KVRealFile> Clone() const override {
        return IsClosed() ? nullptr : std::make_shared<KVRealFileSys>(opened_);
    }

protected:
    OpenedFile opened_;

private:
    uint32_t size_;
};

// Derives the end flag from short reads instead of from the position. In a file of 10 bytes,
// reading 10 leaves the flag unset, and only the next read, which gets 0 bytes, sets it.
class KVRealFileCFile final : public KVRealFileSys {
public:
    using KVRealFileSys::KVRealFileSys;

    uint32_t Read(void *buffer, uint32_t size) override {
        uint32_t count = KVRealFile::Read(buffer, size);
        // A read of 0 bytes clears the flag, since 0 < 0 is false.
        reachedEnd_ = count < size;
        return count;
    }
    bool Seek(int32_t offset, SeekOrigin origin) override {
        bool moved = KVRealFile::Seek(offset, origin);
        // A refused seek keeps the flag, as the position has not changed.
        if (moved) reachedEnd_ = false;
        return moved;
    }
    bool IsEOF() const override { return reachedEnd_ && !IsClosed(); }
    std::string GetOpenerTag() const override { return "cfile"; }
    std::shared_ptr<KVRealFile> Clone() const override {
        return IsClosed() ? nullptr : std::make_shared<KVRealFileCFile>(opened_);
    }

private:
    bool reachedEnd_ = false;
};

class KVRealFileMMap final : public KVRealFile {
public:
    KVRealFileMMap(std::string machinePath, std::shared_ptr<const char> view, uint32_t size)
        : machinePath_(std::move(machinePath)), view_(std::move(view)), size_(size) {}

    uint32_t ReadAt(uint64_t offset, void *buffer, uint32_t size) const override {
        // The 64-bit offset has to be checked before it is narrowed, or the subtraction below
        // could wrap around. With 100 bytes, a read of 20 at offset 90 copies min(20, 10) = 10.
        if (!view_ || offset >= size_) return 0;
        uint32_t count = std::min(size, size_ - uint32_t(offset));
        std::memcpy(buffer, view_.get() + offset, count);
        return count;
    }
    // The caller becomes a co-owner, so the memory stays mapped even if this file is closed first.
    std::shared_ptr<const char> GetView() const override { return view_; }
    uint32_t GetSize() const override { return size_; }
    void Close() override { view_.reset(); }
    bool IsClosed() const override { return !view_; }
    bool Seek(int32_t offset, SeekOrigin origin) override {
        // The target is tested before the base class moves the position. In a file of 100 bytes,
        // 100 is accepted and 101 is refused.
        return SeekTarget(offset, origin, position_, size_) <= size_ && KVRealFile::Seek(offset, origin);
    }
    std::string GetPath() const override { return KVRealFileOpenerOS::ResolveLinks(machinePath_); }
    std::string GetOpenerTag() const override { return "mmap"; }
    std::shared_ptr<KVRealFile> Clone() const override {
        return IsClosed() ? nullptr : std::make_shared<KVRealFileMMap>(machinePath_, view_, size_);
    }

private:
    std::string machinePath_;
    std::shared_ptr<const char> view_;
    uint32_t size_;
};

// All mapped files that are in use. If a file has been replaced or written to, it gets a new entry, so that nobody gets
// the old content.
class MappedFiles {
public:
    // The lock is held while mapping, so two threads that open the same file at once get one view
    // instead of two.
    std::shared_ptr<const char> Map(const platform::InputFile &file) {
        std::lock_guard lock(mutex_);
        // Expired entries are only swept once the table has grown, to keep the usual call cheap.
        // The sweep must come before the lookup, because it could erase the entry that `known`
        // refers to. Live entries stay, however many there are.
        if (views_.size() > kSweepAbove)
            std::erase_if(views_, [](const auto &entry) { return entry.second.expired(); });
        std::weak_ptr<const char> &known = views_[file.GetIdentity()];
        std::shared_ptr<const char> view = known.lock();
        // If mapping fails, the entry stays expired, and the next call tries again.
        if (!view) known = view = file.Map();
        return view;
    }

private:
    static constexpr size_t kSweepAbove = 1000;

    std::mutex mutex_;
    // Weak pointers, so that the table itself keeps no file mapped. A view ends with its last
    // user.
    std::map<platform::FileIdentity, std::weak_ptr<const char>> views_;
};

} // namespace

std::shared_ptr<KVRealFile> KVRealFileOpenerCFile::Open(const std::string &path) const {
    OpenedFile opened = OpenOnDisk(path);
    return opened.file ? std::make_shared<KVRealFileCFile>(std::move(opened)) : nullptr;
}

std::shared_ptr<KVRealFile> KVRealFileOpenerSys::Open(const std::string &path) const {
    OpenedFile opened = OpenOnDisk(path);
    return opened.file ? std::make_shared<KVRealFileSys>(std::move(opened)) : nullptr;
}

std::shared_ptr<KVRealFile> KVRealFileOpenerMMap::Open(const std::string &path) const {
    static MappedFiles mappedFiles;
    OpenedFile opened = OpenOnDisk(path);
    // A path that does not exist fails silently. Only a file that was found but cannot be opened
    // or mapped is logged below.
    if (opened.machinePath.empty()) return {};
    std::shared_ptr<const char> view = opened.file ? mappedFiles.Map(*opened.file) : nullptr;
    if (!view) {
        FsLogError("Failed to open mmap file %s", ResolveLinks(opened.machinePath).c_str());
        return {};
    }
    uint32_t size = uint32_t(opened.file->GetSize());
    return std::make_shared<KVRealFileMMap>(std::move(opened.machinePath), std::move(view), size);
}

} // namespace kivo::filesystem
