/*
 * Loads the index of a kpk archive into memory once and answers lookups from it by binary search
 * on the hash of the path. DoLoad has to succeed before Exists and Open can find a file, and
 * afterwards both only read the index. Open turns the entry it found into a Member and leaves
 * reading and unpacking to ArchiveFile.
 */
#include "engine/filesystem/archive/KVKpk.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/archive/FindByName.h"

namespace kivo::filesystem {

std::optional<std::vector<KpkIndexEntry>> ReadKpkIndex(std::span<const uint8_t> bytes) {
    // An empty span passes this check and gives an empty index, not a failure.
    if (bytes.size() % KpkIndexEntry::kSize != 0) return {};
    std::vector<KpkIndexEntry> index(bytes.size() / KpkIndexEntry::kSize);
    common::ByteReader in(bytes);
    for (KpkIndexEntry &entry : index) Read(in, entry);
    return index;
}

std::optional<std::vector<KpkIndexEntry>> ReadKpkIndex(const ArchiveFile &archive, KpkHeader &header) {
    const std::vector<uint8_t> head = archive.Read(0, KpkHeader::kSize);
    common::ByteReader in(head);
    if (!Read(in, header) || header.count <= 0) return {};
    // The count is widened to 64 bits first, so that the product cannot wrap around to a small
    // size.
    const std::vector<uint8_t> bytes = archive.Read(header.indexOffset, uint64_t(header.count) * KpkIndexEntry::kSize);
    return bytes.empty() ? std::nullopt : ReadKpkIndex(bytes);
}

bool KVKpk::DoLoad() {
    KpkHeader header;
    auto index = ReadKpkIndex(GetArchive(), header);
    if (!index) {
        FsLogError("Kpk file %s is damaged!", GetArchive().GetRealFile().GetPath().c_str());
        return false;
    }
    index_ = std::move(*index);
    // Overwrites the field once for all entries, so that Open can rely on it for old and new
    // archives alike. Sizes 100 and 250 give Zlib, 100 and 100 give Stored.
    if (header.coded == 0)
        for (KpkIndexEntry &entry : index_) entry.compression = GetUncodedCompression(entry);
    return true;
}

bool KVKpk::Exists(std::string_view path) const { return FindByName(index_, path) != nullptr; }

std::shared_ptr<KVFile> KVKpk::Open(std::string_view path, bool stream) const {
    const KpkIndexEntry *entry = FindByName(index_, path);
    if (!entry) return {};
    auto compression = int32_t(entry->compression);
    // The value comes from the archive, so it is checked before it is used as an index into
    // kNames.
    if (compression < 0 || entry->compression > Compression::Lzo2a) {
        FsLogError("Unsupported compress type %d", compression);
        return {};
    }
    Member member = {entry->offset, entry->packedSize, entry->size, entry->compression};
    OpenedMember opened = GetArchive().Open(member, stream);
    if (opened.file) return std::move(opened.file);

    static constexpr const char *kNames[] = {"STORED", "ZLIB", "LZ4"};
    std::string name =
        entry->compression < Compression::Lzo1 ? kNames[compression] : "LZO " + std::to_string(compression);
    const KVRealFile &file = GetArchive().GetRealFile();
    FsLogError("Failed to uncompress kpk file(%s) %d in real file %s opener tag %s, error code %d", name.c_str(),
               int32_t(entry->nameHash), file.GetPath().c_str(), file.GetOpenerTag().c_str(), opened.code);
    return {};
}

} // namespace kivo::filesystem
