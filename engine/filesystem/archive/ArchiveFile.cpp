#include "engine/filesystem/archive/ArchiveFile.h"

#include "engine/filesystem/KVMemoryFile.h"
#include "engine/filesystem/KVStreamFile.h"

namespace kivo::filesystem {
namespace {

// Returns a buffer for packed data. Each thread has one, and uses it again for the next call.
std::span<uint8_t> GetScratch(size_t size) {
    constexpr size_t kKept = 1 << 20; // larger buffers are released at the next smaller request
    thread_local std::vector<uint8_t> scratch;
    if (scratch.size() < size || scratch.size() > std::max(size, kKept)) scratch = std::vector<uint8_t>(size);
    return {scratch.data(), size};
}

} // namespace

// A part of the file that is already in memory, and the owner of that memory. Empty if the file is only on disk.
struct ArchiveFile::InPlace {
    std::shared_ptr<const char> image;
    std::span<const uint8_t> bytes;
};

ArchiveFile::InPlace ArchiveFile::FindInMemory(uint64_t offset, uint64_t size) const {
    InPlace found;
    const char *whole = view_ ? view_.get() : (found.image = image_.Get()).get();
    if (whole) found.bytes = {reinterpret_cast<const uint8_t *>(whole) + offset, size_t(size)};
    return found;
}

bool ArchiveFile::ReadExactly(uint64_t offset, std::span<uint8_t> out) const {
    return file_->ReadAt(offset, out.data(), uint32_t(out.size())) == out.size();
}

std::vector<uint8_t> ArchiveFile::Read(uint64_t offset, uint64_t size) const {
    if (!Contains(offset, size)) return {};
    std::vector<uint8_t> bytes(size);
    if (!ReadExactly(offset, bytes)) bytes.clear();
    return bytes;
}

OpenedMember ArchiveFile::Open(const Member &member, bool stream) const {
    bool stored = member.compression == Compression::Stored;
    if (!Contains(member.offset, member.packedSize) || !IsPlausibleSize(member.packedSize, member.size)) return {};
    if (stored && member.packedSize != member.size) return {};
    if (stored && stream) return {std::make_shared<KVStreamFile>(file_, member.offset, member.size)};

    auto file = KVMemoryFile::Create(member.size);
    if (!file) return {};
    std::span<uint8_t> out(reinterpret_cast<uint8_t *>(file->GetWritableBuffer()), member.size);
    InPlace packed = FindInMemory(member.offset, member.packedSize);
    if (!packed.bytes.data()) {
        std::span<uint8_t> target = stored ? out : GetScratch(member.packedSize);
        if (!ReadExactly(member.offset, target)) return {};
        if (stored) return {std::move(file)};
        packed.bytes = target;
    }
    Unpacked result = Decompress(member.compression, packed.bytes, out);
    if (!result.complete) file.reset();
    return {std::move(file), result.code};
}

void ArchiveFile::KeepInMemory(bool keep) {
    if (keep == IsKeptInMemory()) return;
    std::shared_ptr<const char> image = keep ? view_ : nullptr;
    if (keep && !image) {
        auto copy = KVMemoryFile::Create(GetSize());
        if (!copy || file_->ReadAt(0, copy->GetWritableBuffer(), GetSize()) != GetSize()) return;
        image = copy->GetData();
    }
    image_.Set(std::move(image));
}

} // namespace kivo::filesystem
