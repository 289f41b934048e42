/*
 * Reads the whole index of an archive of uncompressed files when it is loaded, then finds files by
 * binary search on the hash of the path. ReadIndex returns false for any defect, and DoLoad turns
 * that into a single log message. Exists and Open need a successful load and do not change the
 * index.
 */
#include "engine/filesystem/archive/KVWdf.h"

#include "engine/common/ByteReader.h"
#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/archive/FindByName.h"

namespace kivo::filesystem {
namespace {

constexpr uint32_t kHeaderSize = 12;
constexpr uint32_t kEntrySize = 16;

} // namespace

bool KVWdf::DoLoad() {
    if (ReadIndex()) return true;
    FsLogError("Wdf file %s is damaged!", GetArchive().GetRealFile().GetPath().c_str());
    return false;
}

bool KVWdf::ReadIndex() {
    std::vector<uint8_t> head = GetArchive().Read(0, kHeaderSize);
    common::ByteReader headReader(head);
    if (headReader.ReadText(4) != "PFDW") return false;
    auto count = headReader.Read<int32_t>();
    auto indexOffset = headReader.Read<uint32_t>();
    if (count <= 0) return false;

    // Multiplied in 64 bits: 300 million entries would need 4.8 billion bytes, which does not fit
    // in 32.
    std::vector<uint8_t> bytes = GetArchive().Read(indexOffset, uint64_t(count) * kEntrySize);
    if (bytes.empty()) return false;
    common::ByteReader in(bytes);
    // Resized only after the read succeeded, so the count is backed by bytes from the archive.
    index_.resize(size_t(count));
    for (Entry &entry : index_) {
        in.Read(entry.nameHash);
        in.Read(entry.offset);
        in.Read(entry.size);
        in.Skip(4); // unused
    }
    return true;
}

bool KVWdf::Exists(std::string_view path) const { return FindByName(index_, path) != nullptr; }

std::shared_ptr<KVFile> KVWdf::Open(std::string_view path, bool stream) const {
    const Entry *entry = FindByName(index_, path);
    if (!entry) return {};
    // The index has one size for each file, which serves as both the packed and the unpacked size.
    OpenedMember opened = GetArchive().Open({entry->offset, entry->size, entry->size, Compression::Stored}, stream);
    if (!opened.file) {
        FsLogError("Failed to read wdf file %d in real file %s", int32_t(entry->nameHash),
                   GetArchive().GetRealFile().GetPath().c_str());
    }
    return std::move(opened.file);
}

} // namespace kivo::filesystem
