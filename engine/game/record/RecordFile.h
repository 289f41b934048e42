#pragma once

#include "engine/common/ByteReader.h"
#include "engine/common/ByteWriter.h"

#include <cstdint>

// How a recording looks on disk. All numbers have 32 bits and are little-endian.
//
//   0     file header, 128 bytes
//   128   configuration records, then one record after the other, each with a header of 32 bytes
//   ...   the table of the files that were read: a count, then pairs of two hashes, of the path and of the content
namespace kivo::game {

struct RecordFileHeader {
    static constexpr size_t kSize = 128;
    static constexpr uint32_t kSignature = 0x5245564B; // "KVER"
    static constexpr uint32_t kVersion = 0x00010010;

    uint32_t signature = kSignature;
    uint32_t version = kVersion;
    uint32_t clientWidth = 0;
    uint32_t clientHeight = 0;
    uint32_t tableOffset = 0; // 0 while the recording is open, and if it was never closed
    uint32_t gameVersion = 0;

    void Write(common::ByteWriter &out) const {
        for (uint32_t field : {signature, version, clientWidth, clientHeight, tableOffset, gameVersion})
            out.Write<uint32_t>(field);
        out.WriteZeros(kSize - 6 * sizeof(uint32_t));
    }
    bool Read(common::ByteReader &in) {
        for (uint32_t *field : {&signature, &version, &clientWidth, &clientHeight, &tableOffset, &gameVersion})
            in.Read<uint32_t>(*field);
        return in.Skip(kSize - 6 * sizeof(uint32_t)) && signature == kSignature;
    }
};

struct RecordHeader {
    static constexpr size_t kSize = 32;
    static constexpr uint32_t kConfigFrame = ~0u;
    static constexpr uint32_t kConfigKind = 0x400; // two lengths, the name of the file and its text

    uint32_t frame = 0; // in which the record was made
    uint32_t kind = 0;
    uint32_t length = 0; // bytes that follow this header

    void Write(common::ByteWriter &out) const {
        for (uint32_t field : {frame, kind, length}) out.Write<uint32_t>(field);
        out.WriteZeros(kSize - 3 * sizeof(uint32_t));
    }
    bool Read(common::ByteReader &in) {
        for (uint32_t *field : {&frame, &kind, &length}) in.Read<uint32_t>(*field);
        return in.Skip(kSize - 3 * sizeof(uint32_t));
    }
};

} // namespace kivo::game
