/*
 * Builds kpk, wdf, zip and ppk archives in memory from a list of TestMember, so that a test can
 * write them to disk as they are or change single bytes first. The kpk, zip and ppk builders send
 * the data of a member through Pack, while wdf takes it unpacked. The place of a member is known
 * only when its data is written, so the builders either collect the index and append it after the
 * data, or reserve room and overwrite it. A ppk needs both of its builders: the head lists the ids
 * of the sub-files, and each sub-file holds members with their own records.
 */
#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/common/Hash.h"
#include "engine/filesystem/archive/Decompress.h"

#include <cstring>
#include <libdeflate.h>
#include <lz4.h>
#include <lzo/lzo1.h>
#include <lzo/lzo1a.h>
#include <lzo/lzo1b.h>
#include <lzo/lzo1c.h>
#include <lzo/lzo1f.h>
#include <lzo/lzo1x.h>
#include <lzo/lzo1y.h>
#include <lzo/lzo1z.h>
#include <lzo/lzo2a.h>
#include <map>
#include <string>
#include <vector>

// Creates small archives of every kind, like the packing tools.
namespace kivo::filesystem {

// Returns the data in the packed form that the compression code stands for. Codes other than
// Stored, Lz4, Zlib and Deflate are looked up in the LZO table, where at() throws for a code that
// is not listed.
inline std::string Pack(Compression compression, std::string_view data) {
    using Compressor = int (*)(const lzo_bytep, lzo_uint, lzo_bytep, lzo_uintp, lzo_voidp);
    static const std::map<Compression, Compressor> kLzo = {
        {Compression::Lzo1, lzo1_99_compress},    {Compression::Lzo1a, lzo1a_99_compress},
        {Compression::Lzo1b, lzo1b_999_compress}, {Compression::Lzo1c, lzo1c_999_compress},
        {Compression::Lzo1f, lzo1f_999_compress}, {Compression::Lzo1x, lzo1x_999_compress},
        {Compression::Lzo1y, lzo1y_999_compress}, {Compression::Lzo1z, lzo1z_999_compress},
        {Compression::Lzo2a, lzo2a_999_compress},
    };
    // Data that does not shrink still has to fit, so the buffer is larger than the input: 0 bytes
    // get 1024, and 100 bytes get 1224. It is cut to the real length at the end.
    std::string packed(data.size() * 2 + 1024, 0);
    size_t size = 0;
    if (compression == Compression::Stored) return std::string(data);
    if (compression == Compression::Lz4) {
        size = size_t(LZ4_compress_default(data.data(), packed.data(), int(data.size()), int(packed.size())));
    } else if (compression == Compression::Zlib || compression == Compression::Deflate) {
        libdeflate_compressor *compressor = libdeflate_alloc_compressor(6);
        // Both functions take the same arguments. Zlib wraps the deflate data in a header and a
        // checksum, while Deflate is the bare data, as a zip holds it.
        auto compress = compression == Compression::Zlib ? libdeflate_zlib_compress : libdeflate_deflate_compress;
        size = compress(compressor, data.data(), data.size(), packed.data(), packed.size());
        libdeflate_free_compressor(compressor);
    } else {
        // The LZO compressors get their working memory from the caller, and how much they need
        // depends on the variant. One block of 1 MiB serves the whole table.
        std::vector<char> memory(1 << 20);
        lzo_uint lzoSize = packed.size();
        kLzo.at(compression)(reinterpret_cast<const uint8_t *>(data.data()), data.size(),
                             reinterpret_cast<uint8_t *>(packed.data()), &lzoSize, memory.data());
        size = lzoSize;
    }
    packed.resize(size);
    return packed;
}

// One file to be put into an archive. Its path is hashed as it stands, or stored with '/' in a
// zip.
struct TestMember {
    std::string path; // with '\'
    std::string data;
    // BuildWdf ignores this, because its index has no room for a compression code.
    Compression compression = Compression::Stored;
};
using TestMembers = std::vector<TestMember>;

// The header has 24 bytes: the magic, the count, 8 zeros, the coded flag and the offset of the
// index. The packed data follows, then one entry of 28 bytes for each hash. With coded = 0 the
// entries still hold the code, but the header tells the reader not to rely on it.
inline std::string BuildKpk(const TestMembers &members, uint32_t coded = 1) {
    common::ByteWriter out;
    out.WriteText("KVPK");
    out.Write<uint32_t>(uint32_t(members.size()));
    out.WriteZeros(8);
    out.Write<uint32_t>(coded);
    out.Write<uint32_t>(0); // the index's offset
    // The map sorts the entries by their unsigned hash. If two members have the same path, the
    // later entry replaces the earlier one, while the count in the header still includes both.
    std::map<uint32_t, std::string> index;
    for (const TestMember &member : members) {
        std::string packed = Pack(member.compression, member.data);
        uint32_t hash = common::HashString(member.path.c_str());
        common::ByteWriter entry;
        entry.Write<uint32_t>(hash);
        entry.Write<uint32_t>(uint32_t(out.Size()));
        entry.Write<uint32_t>(uint32_t(packed.size()));
        entry.Write<uint32_t>(uint32_t(member.data.size()));
        // The checksum covers the packed bytes, so it can be checked before unpacking.
        entry.Write<uint32_t>(common::HashBytes(packed.data(), packed.size()));
        entry.Write<uint32_t>(0);
        entry.Write<Compression>(member.compression);
        index[hash] = entry.Take();
        out.WriteText(packed);
    }
    // The offset is the last field of the header: 4 + 4 + 8 + 4 = 20.
    out.Overwrite<uint32_t>(20, uint32_t(out.Size()));
    for (const auto &[hash, entry] : index) out.WriteText(entry);
    return out.Take();
}

// The header has 12 bytes: the magic, the count and the offset of the index at 8. The entries at
// the end have 16 bytes each and are sorted by hash.
inline std::string BuildWdf(const TestMembers &members) {
    common::ByteWriter out;
    out.WriteText("PFDW");
    out.Write<uint32_t>(uint32_t(members.size()));
    out.Write<uint32_t>(0); // the index's offset
    std::map<uint32_t, std::pair<uint32_t, uint32_t>> index;
    for (const TestMember &member : members) {
        index[common::HashString(member.path.c_str())] = {uint32_t(out.Size()), uint32_t(member.data.size())};
        out.WriteText(member.data);
    }
    out.Overwrite<uint32_t>(8, uint32_t(out.Size()));
    for (const auto &[hash, place] : index) {
        out.Write<uint32_t>(hash);
        out.Write<uint32_t>(place.first);
        out.Write<uint32_t>(place.second);
        out.Write<uint32_t>(0);
    }
    return out.Take();
}

// With flag 8, each file is followed by its checksum and sizes.
inline std::string BuildZip(const TestMembers &members, uint16_t flags = 0) {
    // The directory grows next to the archive and is appended after the last member, because it
    // refers back to the offset of each local header.
    common::ByteWriter out, directory;
    for (const TestMember &member : members) {
        bool stored = member.compression == Compression::Stored;
        std::string packed = Pack(member.compression, member.data);
        std::string name = member.path;
        for (char &c : name)
            if (c == '\\') c = '/';
        common::ByteWriter facts; // are stored before the member, and again in the directory
        // Only the flag is set for other bits too. With flag 1, for example, a member is marked as
        // encrypted but its data stays readable.
        const bool isStreamed = flags & 8;
        facts.Write<uint16_t>(20); // version
        facts.Write<uint16_t>(flags);
        // These are the zip method numbers 0 for stored and 8 for deflate. Any other compression
        // is marked as 12, whatever Pack made of it, which gives tests a method to be refused.
        facts.Write<uint16_t>(stored ? 0 : member.compression == Compression::Deflate ? 8 : 12);
        facts.WriteZeros(4); // time
        common::ByteWriter sizes;
        sizes.Write<uint32_t>(libdeflate_crc32(0, member.data.data(), member.data.size()));
        sizes.Write<uint32_t>(uint32_t(packed.size()));
        sizes.Write<uint32_t>(uint32_t(member.data.size()));
        // This is 10 within the facts, so after the 4 bytes of the signature the checksum is at 14
        // of the local header, the packed size at 18 and the size at 22.
        const size_t sizesStart = facts.Size();
        facts.WriteText(sizes.Bytes());
        facts.Write<uint16_t>(uint16_t(name.size()));
        // The length of the extra field, which is the text "ext" after each name. A reader that
        // forgets to skip it starts 3 bytes too early in the data.
        facts.Write<uint16_t>(3);

        directory.WriteText("PK\x01\x02");
        directory.Write<uint16_t>(20);
        directory.WriteText(facts.Bytes());
        directory.WriteZeros(10); // comment, disk and attributes
        directory.Write<uint32_t>(uint32_t(out.Size()));
        directory.WriteText(name + "ext");

        out.WriteText("PK\x03\x04");
        std::string header = facts.Take();
        // The directory already has its copy with the real values. Only the local header loses
        // them, so they must come from the directory or from the record behind the data.
        if (isStreamed) std::fill_n(&header[sizesStart], sizes.Size(), '\0');
        out.WriteText(header);
        out.WriteText(name + "ext");
        out.WriteText(packed);
        if (isStreamed) out.WriteText("PK\x07\x08" + sizes.Take());
    }
    auto start = uint32_t(out.Size());
    out.WriteText(directory.Bytes());
    // The length is given because the text has zero bytes in it, at which a plain literal would
    // end.
    out.WriteText(std::string("PK\x05\x06\0\0\0\0", 8));
    for (int copy = 0; copy < 2; ++copy) out.Write<uint16_t>(uint16_t(members.size()));
    out.Write<uint32_t>(uint32_t(directory.Size()));
    out.Write<uint32_t>(start);
    out.WriteZeros(2);
    return out.Take();
}

// The bytes of an id in memory order, as hexadecimal digits, are the name of the sub-file:
// 0x04030201 belongs to the file "01020304".
inline std::string BuildPpkHead(const std::vector<uint32_t> &subFiles) {
    common::ByteWriter out;
    out.WriteText("KVPP");
    out.WriteZeros(20);
    out.Write<uint32_t>(uint32_t(subFiles.size()));
    for (uint32_t id : subFiles) {
        out.Write<uint32_t>(id);
        out.WriteZeros(4);
    }
    // The checksum covers all that was written before it, so it has to come last.
    out.Write<uint32_t>(common::HashBytes(out.Bytes().data(), out.Size()));
    return out.Take();
}

// The records come first here, 20 bytes each, and are reserved as zeros until the data is placed.
// They keep the order of the members and hold no compression code; their last 4 bytes stay zero.
inline std::string BuildPpkSubFile(const TestMembers &members) {
    common::ByteWriter out;
    out.Write<uint32_t>(uint32_t(members.size()));
    out.WriteZeros(members.size() * 20);
    for (size_t i = 0; i < members.size(); ++i) {
        std::string packed = Pack(members[i].compression, members[i].data);
        // The count takes the first 4 bytes, so the record of member 2 starts at 4 + 2 * 20 = 44.
        size_t record = 4 + i * 20;
        out.Overwrite<uint32_t>(record, common::HashString(members[i].path.c_str()));
        out.Overwrite<uint32_t>(record + 4, uint32_t(out.Size()));
        out.Overwrite<uint32_t>(record + 8, uint32_t(packed.size()));
        out.Overwrite<uint32_t>(record + 12, uint32_t(members[i].data.size()));
        out.WriteText(packed);
    }
    return out.Take();
}

} // namespace kivo::filesystem
