#pragma once

#include "engine/common/module/Published.h"
#include "engine/filesystem/KVRealFile.h"
#include "engine/filesystem/archive/Decompress.h"

#include <span>
#include <vector>

namespace kivo::filesystem {

class KVFile;

// The position and compression of a file inside an archive.
struct Member {
    uint32_t offset;
    uint32_t packedSize;
    uint32_t size;
    Compression compression;
};

// The result of opening a file in an archive. `code` explains a failure.
struct OpenedMember {
    std::shared_ptr<KVFile> file;
    int32_t code = 0; // error code of the compression library
};

// The file of an archive. It is on disk, mapped into memory, or loaded into memory on request. Thread-safe, and readers
// do not block each other.
class ArchiveFile {
public:
    explicit ArchiveFile(std::shared_ptr<KVRealFile> file) : file_(std::move(file)), view_(file_->GetView()) {}

    const KVRealFile &GetRealFile() const { return *file_; }
    uint32_t GetSize() const { return file_->GetSize(); }
    bool Contains(uint64_t offset, uint64_t size) const { return offset + size <= GetSize(); }

    // Returns either all bytes or none. Never allocates more memory than the size of the file.
    std::vector<uint8_t> Read(uint64_t offset, uint64_t size) const;
    // With `stream`, uncompressed files are read from disk when needed. All others are loaded into memory.
    OpenedMember Open(const Member &member, bool stream) const;

    // Loads the whole file into memory, or releases that memory. Does nothing if the file cannot be read or is too
    // large.
    void KeepInMemory(bool keep);
    bool IsKeptInMemory() const { return bool(image_.Get()); }

private:
    struct InPlace;
    InPlace FindInMemory(uint64_t offset, uint64_t size) const;
    bool ReadExactly(uint64_t offset, std::span<uint8_t> out) const;

    std::shared_ptr<KVRealFile> file_;
    std::shared_ptr<const char> view_;    // the whole file, if it is mapped
    common::Published<const char> image_; // the whole file, while it is loaded on request
};

} // namespace kivo::filesystem
