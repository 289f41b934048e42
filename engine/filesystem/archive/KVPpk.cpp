#include "engine/filesystem/archive/KVPpk.h"

#include "engine/common/ByteReader.h"
#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/KVRealFileOpenerRegistry.h"
#include "engine/filesystem/PathRules.h"
#include "engine/filesystem/archive/FindByName.h"

#include <algorithm>

namespace kivo::filesystem {
namespace {

// The header, with little-endian numbers: "KVPP", 20 unused bytes, the number of sub files, and for each of them its id
// and 4 unused bytes. The last 4 bytes of the first 2048 are a hash of the bytes before them.
constexpr uint32_t kCheckedSize = 2048;
constexpr uint32_t kListOffset = 24;
constexpr uint32_t kListLimit = 2048; // bytes
constexpr uint32_t kSubFileSize = 8;

// A sub file begins with the number of files in it. For each file it has: name hash, offset, packed size, size, unused.
constexpr uint32_t kMemberSize = 20;

bool VerifyHead(const ArchiveFile &archive) {
    std::vector<uint8_t> head = archive.Read(0, std::min(archive.GetSize(), kCheckedSize));
    if (head.size() < 4) return false;
    size_t checked = head.size() - 4;
    return common::LoadNumber<uint32_t>(&head[checked]) == common::HashBytes(head.data(), checked);
}

// Returns the bytes of the id as hexadecimal digits, in their order in the header.
std::string FormatSubFileName(std::span<const uint8_t> id) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string name;
    for (uint8_t byte : id) (name += kDigits[byte >> 4]) += kDigits[byte & 15];
    return name;
}

} // namespace

bool KVPpk::DoLoad() { return OpenSubFiles() && ReadIndex(); }

bool KVPpk::OpenSubFiles() {
    const ArchiveFile &head = GetArchive();
    std::string path = head.GetRealFile().GetPath();
    if (!VerifyHead(head)) {
        FsLogError("PPK file %s verify failed!", path.c_str());
        return false;
    }
    std::vector<uint8_t> magic = head.Read(0, kListOffset);
    std::vector<uint8_t> list;
    if (head.GetSize() > kListOffset) list = head.Read(kListOffset, std::min(head.GetSize() - kListOffset, kListLimit));
    common::ByteReader in(list);
    auto count = in.Read<int32_t>();
    bool known = common::ByteReader(magic).ReadText(4) == "KVPP";
    if (!known || !in.Ok() || count < 0 || uint64_t(count) * kSubFileSize > in.Remaining()) {
        FsLogError("PPK file %s is damaged!", path.c_str());
        return false;
    }

    auto opener = KVRealFileOpenerRegistry::Instance().Find(head.GetRealFile().GetOpenerTag());
    for (; count > 0; --count) {
        std::string subPath = std::string(ParentPath(path)) + '\\' + FormatSubFileName(in.ReadBytes(4));
        in.Skip(4);
        std::shared_ptr<KVRealFile> file = opener ? opener->Open(subPath) : nullptr;
        if (!file) {
            FsLogError("PPK Sub real file %s open failed", subPath.c_str());
            return false;
        }
        subFiles_.push_back(std::make_unique<ArchiveFile>(std::move(file)));
    }
    return true;
}

bool KVPpk::ReadIndex() {
    for (const auto &file : subFiles_) {
        std::vector<uint8_t> countBytes = file->Read(0, 4);
        auto count = common::ByteReader(countBytes).Read<int32_t>();
        std::vector<uint8_t> members;
        if (count > 0) members = file->Read(4, uint64_t(count) * kMemberSize);
        if (countBytes.empty() || count < 0 || (count > 0 && members.empty())) {
            FsLogError("Read ppk subfile %s error", file->GetRealFile().GetPath().c_str());
            return false;
        }
        for (common::ByteReader in(members); in.Remaining();) {
            Entry &entry = index_.emplace_back();
            in.Read(entry.nameHash);
            in.Read(entry.offset);
            in.Read(entry.packedSize);
            in.Read(entry.size);
            in.Skip(4); // unused
            entry.file = file.get();
        }
    }
    size_t total = index_.size();
    // The entry that was read last comes first, because only the first one of each hash is kept.
    std::ranges::reverse(index_);
    std::ranges::stable_sort(index_, {}, &Entry::nameHash);
    auto replaced = std::ranges::unique(index_, {}, &Entry::nameHash);
    index_.erase(replaced.begin(), replaced.end());
    FsLog(0, "GetPPK indice: %d:%d", int(total), int(index_.size()));
    return true;
}

bool KVPpk::Exists(std::string_view path) const { return FindByName(index_, path) != nullptr; }

std::shared_ptr<KVFile> KVPpk::Open(std::string_view path, bool stream) const {
    const Entry *entry = FindByName(index_, path);
    if (!entry) return {};
    bool mayBeStored = entry->packedSize == entry->size;
    Member packed = {entry->offset, entry->packedSize, entry->size, Compression::Zlib};
    Member stored = {entry->offset, entry->packedSize, entry->size, Compression::Stored};

    OpenedMember opened;
    if (!(stream && mayBeStored)) opened = entry->file->Open(packed, stream);
    // If both sizes are equal, the file may be packed or not. If unpacking fails, it is not packed.
    if (!opened.file && mayBeStored) opened = entry->file->Open(stored, stream);
    if (opened.file) return std::move(opened.file);

    const KVRealFile &subFile = entry->file->GetRealFile();
    FsLogError("Failed to uncompress ppk file(ZLIB) %d in real file %s subfile %s. Opener tag %s, error code %d",
               entry->nameHash, GetArchive().GetRealFile().GetPath().c_str(), subFile.GetPath().c_str(),
               subFile.GetOpenerTag().c_str(), opened.code);
    return {};
}

void KVPpk::EnableCache(bool enable) {
    if (enable) FsLogWarning("PPK package do not support cache");
}

} // namespace kivo::filesystem
