#pragma once

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"
#include "engine/filesystem/archive/Decompress.h"

#include <string_view>

// A kpk archive consists of a 24-byte header, the packed files, and an index. The index identifies files by the hash of
// their path, and is sorted by it. Numbers are little-endian.
namespace kivo::filesystem {

struct KpkHeader {
    static constexpr uint32_t kSize = 24; // bytes in the file
    static constexpr std::string_view kMagic = "KVPK";

    int32_t count;        // number of index entries
    uint32_t coded;       // 0: the compression is not stored, but derived from the sizes
    uint32_t indexOffset; // from the start of the file
};

struct KpkIndexEntry {
    static constexpr uint32_t kSize = 28; // bytes in the file

    uint32_t nameHash; // HashString of the path, with '\' and its original letter case
    uint32_t offset;   // from the start of the file
    uint32_t packedSize;
    uint32_t size;
    uint32_t checksum; // HashBytes of the packed bytes
    uint32_t extra;    // private data of the packer
    Compression compression;
};

// Returns false if this is not the header of a kpk archive.
inline bool Read(common::ByteReader &in, KpkHeader &header) {
    bool known = in.ReadText(KpkHeader::kMagic.size()) == KpkHeader::kMagic;
    in.Read(header.count);
    in.Skip(8); // unused
    in.Read(header.coded);
    return in.Read(header.indexOffset) && known;
}

inline void Write(common::ByteWriter &out, const KpkHeader &header) {
    out.WriteText(KpkHeader::kMagic);
    out.Write<int32_t>(header.count);
    out.WriteZeros(8);
    out.Write<uint32_t>(header.coded);
    out.Write<uint32_t>(header.indexOffset);
}

inline bool Read(common::ByteReader &in, KpkIndexEntry &entry) {
    for (uint32_t *field :
         {&entry.nameHash, &entry.offset, &entry.packedSize, &entry.size, &entry.checksum, &entry.extra})
        in.Read(*field);
    return in.Read(entry.compression);
}

inline void Write(common::ByteWriter &out, const KpkIndexEntry &entry) {
    for (uint32_t field : {entry.nameHash, entry.offset, entry.packedSize, entry.size, entry.checksum, entry.extra})
        out.Write<uint32_t>(field);
    out.Write<Compression>(entry.compression);
}

} // namespace kivo::filesystem
