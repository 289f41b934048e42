/*
 * Compresses a text with zlib and puts a header before it, whose sizes a test can replace to get a
 * file that contradicts itself.
 */
#pragma once

#include "engine/common/ByteWriter.h"

#include <optional>
#include <vector>
#include <zlib.h>

namespace kivo::tests {

// A "ZXML" file. The header contains the true sizes, unless others are given.
struct PackedXmlFile {
    std::string text;
    std::optional<uint32_t> textSize, packedSize;
    int level = Z_DEFAULT_COMPRESSION;

    std::string Bytes() const {
        uLongf size = compressBound(text.size());
        std::vector<Bytef> packed(size);
        // `size` goes in as the buffer's capacity and comes out as the packed length, so it must
        // be read after this call.
        compress2(packed.data(), &size, reinterpret_cast<const Bytef *>(text.data()), text.size(), level);
        common::ByteWriter file;
        file.WriteText("ZXML");
        file.Write<uint32_t>(textSize.value_or(text.size()));
        file.Write<uint32_t>(packedSize.value_or(size));
        file.WriteBytes(packed.data(), size);
        return file.Take();
    }
};

} // namespace kivo::tests
