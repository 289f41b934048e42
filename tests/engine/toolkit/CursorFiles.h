#pragma once

#include "engine/common/ByteWriter.h"

#include <string>

namespace kivo::toolkit {

inline std::string CursorFileOf(int type, int bits, const std::string &palette, const std::string &rows) {
    common::ByteWriter file;
    file.Write<uint16_t>(0);
    file.Write<uint16_t>(type); // 1 icon, 2 cursor
    file.Write<uint16_t>(1);    // number of images
    file.Write<uint8_t>(2);     // width and height
    file.Write<uint8_t>(2);
    file.Write<uint16_t>(0);
    file.Write<uint16_t>(1); // hot spot
    file.Write<uint16_t>(0);
    file.Write<uint32_t>(40 + palette.size() + rows.size());
    file.Write<uint32_t>(22);
    file.Write<uint32_t>(40);
    file.Write<int32_t>(2);
    file.Write<int32_t>(4); // with the mask
    file.Write<uint16_t>(1);
    file.Write<uint16_t>(bits);
    file.WriteZeros(24);
    file.WriteText(palette);
    file.WriteText(rows);
    return file.Take();
}

// From the top left: red, transparent, inverting, white.
inline std::string TwoColorCursor() {
    using namespace std::string_literals;
    return CursorFileOf(2, 1, "\x00\x00\xFF\x00\xFF\xFF\xFF\x00"s,
                        "\xC0\x00\x00\x00" // lower row: white, white
                        "\x00\x00\x00\x00" // upper row: red, red
                        "\x80\x00\x00\x00" // mask of the pixels that show the screen
                        "\x40\x00\x00\x00"s);
}

// The bottom left pixel is half-transparent blue, the others are transparent.
inline std::string AlphaCursor() {
    return CursorFileOf(2, 32, "", "\xFF" + std::string(2, '\0') + "\x80" + std::string(12 + 8, '\0'));
}

inline std::string Chunk(const std::string &name, const std::string &content) {
    common::ByteWriter chunk;
    chunk.WriteText(name);
    chunk.Write<uint32_t>(content.size());
    chunk.WriteText(content);
    chunk.AlignTo(2);
    return chunk.Take();
}

// Alternates between the two cursors above. It begins and ends with the first one, which is shown for half a second
// each time.
inline std::string AnimatedCursor() {
    common::ByteWriter header, order, lengths;
    header.WriteZeros(28);
    header.Write<uint32_t>(6); // default duration: a tenth of a second
    header.Write<uint32_t>(1);
    for (uint32_t picture : {0, 1, 0}) order.Write<uint32_t>(picture);
    for (uint32_t sixtieths : {30, 6, 30}) lengths.Write<uint32_t>(sixtieths);
    std::string pictures = Chunk("icon", TwoColorCursor()) + Chunk("icon", AlphaCursor());
    return Chunk("RIFF", "ACON" + Chunk("LIST", "INFOxxx") + Chunk("anih", header.Take()) +
                             Chunk("rate", lengths.Take()) + Chunk("seq ", order.Take()) +
                             Chunk("LIST", "fram" + pictures));
}

} // namespace kivo::toolkit
