#include "engine/filesystem/archive/KVZip.h"

#include "engine/common/ByteReader.h"
#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFile.h"

#include <algorithm>

namespace kivo::filesystem {
namespace {

constexpr uint32_t kHeaderSize = 30;
constexpr std::string_view kHeaderMagic = "PK\x03\x04";
constexpr uint16_t kEncrypted = 1;             // flag
constexpr uint16_t kStored = 0, kDeflated = 8; // methods

// For messages: as the archive has it.
std::string GetMemberName(std::string_view path) {
    std::string name(path);
    std::ranges::replace(name, '\\', '/');
    return name;
}

} // namespace

bool KVZip::DoLoad() {
    for (uint64_t position = 0; (position = ReadMember(position)) != 0;) {
    }
    if (!index_.empty()) return true;
    FsLogError("Zip file %s holds no files!", GetArchive().GetRealFile().GetPath().c_str());
    return false;
}

uint64_t KVZip::ReadMember(uint64_t position) {
    std::vector<uint8_t> head = GetArchive().Read(position, kHeaderSize);
    common::ByteReader in(head);
    if (in.ReadText(4) != kHeaderMagic) return 0; // also the end of a sound archive: its directory
    Entry entry;
    in.Skip(2); // version
    in.Read(entry.flags);
    in.Read(entry.method);
    in.Skip(8); // time and checksum
    in.Read(entry.packedSize);
    in.Read(entry.size);
    auto nameLength = in.Read<uint16_t>();
    auto extraLength = in.Read<uint16_t>();

    std::vector<uint8_t> nameBytes = GetArchive().Read(position + kHeaderSize, nameLength);
    if (nameBytes.size() != nameLength) return 0;
    std::string name(nameBytes.begin(), std::ranges::find(nameBytes, 0));
    uint64_t data = position + kHeaderSize + nameLength + extraLength;
    if (entry.packedSize == 0) return data;
    if (!GetArchive().Contains(data, entry.packedSize)) return 0;

    entry.offset = uint32_t(data);
    FsLog(-1, "Find zipped file %s, compress_method %d, compress_size %d, uncompress_size %d, flags %d, offset %d",
          name.c_str(), entry.method, int(entry.packedSize), int(entry.size), entry.flags, int(entry.offset));
    // Members are named with '/'; nobody can ask for one whose name holds a '\'.
    if (name.find('\\') == std::string::npos) {
        std::ranges::replace(name, '/', '\\');
        index_.try_emplace(std::move(name), entry);
    }
    return data + entry.packedSize;
}

bool KVZip::Exists(std::string_view path) const { return index_.contains(path); }

std::shared_ptr<KVFile> KVZip::Open(std::string_view path, bool stream) const {
    auto found = index_.find(path);
    if (found == index_.end()) return {};
    const Entry &entry = found->second;
    const KVRealFile &file = GetArchive().GetRealFile();
    if (entry.flags & kEncrypted) {
        FsLogError("File %s in package %s opener %s is encrypted!", GetMemberName(path).c_str(), file.GetPath().c_str(),
                   file.GetOpenerTag().c_str());
        return {};
    }
    if (entry.method != kStored && entry.method != kDeflated) {
        FsLogError("Compress method %d is not available for file %s", entry.method, GetMemberName(path).c_str());
        return {};
    }
    Compression compression = entry.method == kStored ? Compression::Stored : Compression::Deflate;
    OpenedMember opened = GetArchive().Open({entry.offset, entry.packedSize, entry.size, compression}, stream);
    if (!opened.file) FsLogError("Failed to inflate file %s", GetMemberName(path).c_str());
    return std::move(opened.file);
}

} // namespace kivo::filesystem
