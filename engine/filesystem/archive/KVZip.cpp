/*
 * Builds a table of files by walking through a zip archive from one local header to the next, then
 * serves lookups from that table. ReadMember handles one header and returns the position of the
 * next, and DoLoad repeats this until it gets 0. The directory at the end is read only once a
 * header leaves out its sizes, and DoLoad passes it along so that later members can use it too.
 * Open and Exists only look up the finished table.
 */
#include "engine/filesystem/archive/KVZip.h"

#include "engine/common/ByteReader.h"
#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFile.h"
#include "engine/framework/Path.h"

#include <algorithm>

namespace kivo::filesystem {
namespace {

constexpr uint32_t kHeaderSize = 30;
constexpr std::string_view kHeaderMagic = "PK\x03\x04";
constexpr uint16_t kEncrypted = 1, kSizesAfterData = 8; // flags
constexpr uint16_t kStored = 0, kDeflated = 8;          // methods

} // namespace

bool KVZip::DoLoad() {
    Directory directory;
    // 0 can mark the end, because the first header is at 0 and each position returned after it is
    // larger. That also guarantees that the loop ends.
    for (uint64_t position = 0; (position = ReadMember(position, directory)) != 0;) {
    }
    // If the walk stops early at a damaged member, the files found before it stay usable.
    if (!index_.empty()) return true;
    FsLogError("Zip file %s holds no files!", GetArchive().GetRealFile().GetPath().c_str());
    return false;
}

// A zip file ends with a record of 22 bytes, which can be followed by a comment. The record contains the magic number,
// 6 bytes, the number of files, the size and offset of the directory, and the length of the comment.
KVZip::Directory KVZip::ReadDirectory() const {
    constexpr uint32_t kEndSize = 22, kMaxCommentLength = 65535;
    // With the longest comment, the record starts 65557 bytes before the end. A smaller archive is
    // read completely.
    const uint32_t tailSize = std::min(GetArchive().GetSize(), kEndSize + kMaxCommentLength);
    const std::vector<uint8_t> tail = GetArchive().Read(GetArchive().GetSize() - tailSize, tailSize);
    const size_t end = std::string_view(reinterpret_cast<const char *>(tail.data()), tail.size()).rfind("PK\x05\x06");
    if (end == std::string_view::npos) return {};
    common::ByteReader record(tail);
    record.Seek(end);
    record.Skip(10);
    auto count = record.Read<uint16_t>();
    auto size = record.Read<uint32_t>();
    // The size is stored before the offset, so it needs its own statement above: C++ does not fix
    // the order in which arguments are evaluated.
    const std::vector<uint8_t> bytes = GetArchive().Read(record.Read<uint32_t>(), size);

    Directory directory;
    // Stops at the first record without the magic number, even if the count promises more. The
    // records read until then are kept.
    for (common::ByteReader in(bytes); count > 0 && in.ReadText(4) == "PK\x01\x02"; --count) {
        in.Skip(16); // versions, flags, method, time and checksum
        Sizes sizes;
        in.Read(sizes.packed);
        in.Read(sizes.unpacked);
        uint32_t texts = in.Read<uint16_t>(); // name, extra field, and comment
        texts += in.Read<uint16_t>();
        texts += in.Read<uint16_t>();
        in.Skip(8); // disk and attributes
        auto position = in.Read<uint32_t>();
        // A record whose texts reach past the end of the directory is not added.
        if (in.Skip(texts)) directory[position] = sizes;
    }
    return directory;
}

uint64_t KVZip::ReadMember(uint64_t position, Directory &directory) {
    std::vector<uint8_t> head = GetArchive().Read(position, kHeaderSize);
    common::ByteReader in(head);
    if (in.ReadText(4) != kHeaderMagic) return 0; // also at the end of a valid archive, where the directory starts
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
    // A header at 0 with a name of 8 bytes and no extra field has its data at 38. With 100 packed
    // bytes, the next header is expected at 138.
    uint64_t data = position + kHeaderSize + nameLength + extraLength;
    uint64_t next = 0;
    // If the header has a packed size in spite of the flag, that size is used and the directory is
    // not needed.
    if (entry.packedSize == 0 && (entry.flags & kSizesAfterData)) {
        if (directory.empty()) directory = ReadDirectory();
        auto member = directory.find(position);
        if (member == directory.end()) {
            FsLogError("Zip file %s does not tell the size of %s: what follows is missing",
                       GetArchive().GetRealFile().GetPath().c_str(), name.c_str());
            return 0;
        }
        entry.packedSize = member->second.packed;
        entry.size = member->second.unpacked;
        // The map is sorted by position, so the following element is the next header. Going there
        // skips the sizes stored after the data. For the last member `next` stays 0.
        if (++member != directory.end()) next = member->first;
        if (entry.packedSize == 0) return next;
    }
    // An empty file gets no entry, and the next header follows directly where its data would be.
    if (entry.packedSize == 0) return data;
    // Also makes the cast below lossless, because data inside the archive starts at an offset that
    // fits in 32 bits.
    if (!GetArchive().Contains(data, entry.packedSize)) return 0;

    entry.offset = uint32_t(data);
    FsLog(-1, "Find zipped file %s, compress_method %d, compress_size %d, uncompress_size %d, flags %d, offset %d",
          name.c_str(), entry.method, int(entry.packedSize), int(entry.size), entry.flags, int(entry.offset));
    // Names in the archive use '/'. A name that contains '\' could never be requested.
    if (name.find('\\') == std::string::npos) {
        // The key gets the form in which Open and Exists receive paths. If a name occurs twice,
        // the first file is kept.
        index_.try_emplace(framework::ToEnginePath(std::move(name)), entry);
    }
    return next ? next : data + entry.packedSize;
}

bool KVZip::Exists(std::string_view path) const { return index_.contains(path); }

std::shared_ptr<KVFile> KVZip::Open(std::string_view path, bool stream) const {
    auto found = index_.find(path);
    if (found == index_.end()) return {};
    const Entry &entry = found->second;
    const KVRealFile &file = GetArchive().GetRealFile();
    const std::string name = framework::ToMachinePath(std::string(path)); // the name in the archive
    // Encrypted files and those with other methods are in the table too, so Exists returns true
    // for them. They are refused only here, where the reason can be logged.
    if (entry.flags & kEncrypted) {
        FsLogError("File %s in package %s opener %s is encrypted!", name.c_str(), file.GetPath().c_str(),
                   file.GetOpenerTag().c_str());
        return {};
    }
    if (entry.method != kStored && entry.method != kDeflated) {
        FsLogError("Compress method %d is not available for file %s", entry.method, name.c_str());
        return {};
    }
    Compression compression = entry.method == kStored ? Compression::Stored : Compression::Deflate;
    OpenedMember opened = GetArchive().Open({entry.offset, entry.packedSize, entry.size, compression}, stream);
    if (!opened.file) FsLogError("Failed to inflate file %s", name.c_str());
    return std::move(opened.file);
}

} // namespace kivo::filesystem
