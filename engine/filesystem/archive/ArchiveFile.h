#pragma once

#include "engine/common/module/Published.h"
#include "engine/filesystem/KVRealFile.h"
#include "engine/filesystem/archive/Decompress.h"

#include <span>
#include <vector>

namespace kivo::filesystem {

class KVFile;

// Where a member lies in its archive file, and how.
struct Member {
    uint32_t offset;
    uint32_t packedSize;
    uint32_t size;
    Compression compression;
};

// What came of opening a member: a file, or why there is none.
struct OpenedMember {
    std::shared_ptr<KVFile> file;
    int32_t code = 0; // of the algorithm's library
};

// A file that members are read from. It lies on the disk, or in memory: mapped, or held there on request. Any number of
// threads may read at once, none waits for another.
class ArchiveFile {
public:
    explicit ArchiveFile(std::shared_ptr<KVRealFile> file) : file_(std::move(file)), view_(file_->GetView()) {}

    const KVRealFile &GetRealFile() const { return *file_; }
    uint32_t GetSize() const { return file_->GetSize(); }
    bool Contains(uint64_t offset, uint64_t size) const { return offset + size <= GetSize(); }

    // All of the bytes or none; asks for no memory that the file could not fill.
    std::vector<uint8_t> Read(uint64_t offset, uint64_t size) const;
    // A stream reads a stored member where it lies; every other member comes into memory whole.
    OpenedMember Open(const Member &member, bool stream) const;

    // Stays as it is when the file can't be read or is too large for the memory.
    void HoldInMemory(bool hold);
    bool IsHeldInMemory() const { return bool(image_.Get()); }

private:
    struct InPlace;
    InPlace FindInMemory(uint64_t offset, uint64_t size) const;
    bool ReadExactly(uint64_t offset, std::span<uint8_t> out) const;

    std::shared_ptr<KVRealFile> file_;
    std::shared_ptr<const char> view_;    // the whole file where it is mapped
    common::Published<const char> image_; // the whole file while it is held on request
};

} // namespace kivo::filesystem
