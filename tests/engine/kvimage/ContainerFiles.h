#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/kvimage/ImageCompBlks.h"

#include <string>
#include <vector>

// Writes container files field by field, so that tests can set each field to a wrong value.

namespace kivo::image {

struct DDSFile {
    uint32_t width = 4, height = 4, depth = 0, levels = 1, caps2 = 0;
    uint32_t pixelFlags = 4, fourCC = 0x31545844; // "DXT1"
    uint32_t bits = 0, red = 0, green = 0, blue = 0, alpha = 0;
    uint32_t dxgiFormat = 0, elements = 0; // with the code "DX10"
    std::string data;

    std::string Bytes() const {
        common::ByteWriter file;
        file.WriteText("DDS ");
        for (uint32_t value : {124u, 0x21007u, height, width, 0u, depth, levels}) file.Write<uint32_t>(value);
        file.WriteZeros(44);
        for (uint32_t value : {32u, pixelFlags, fourCC, bits, red, green, blue, alpha, 0x1000u, caps2, 0u, 0u, 0u})
            file.Write<uint32_t>(value);
        if (elements)
            for (uint32_t value : {dxgiFormat, 3u, 0u, elements, 0u}) file.Write<uint32_t>(value);
        file.WriteText(data);
        return file.Take();
    }
};

struct KTXFile {
    uint32_t byteOrderMark = 0x04030201;
    uint32_t glType = 0, glFormat = 0, internalFormat = 0;
    uint32_t width = 4, height = 4, depth = 0, elements = 0, faces = 1;
    uint32_t levelCount = 0; // 0: the size of `levels`
    uint32_t sizeFactor = 1; // faces that a level's size counts
    std::string extras;      // results of Entry(), one after the other
    std::vector<std::string> levels;

    static std::string Entry(const std::string &key, const std::string &value) {
        common::ByteWriter entry;
        entry.Write<uint32_t>(uint32_t(key.size() + 1 + value.size()));
        entry.WriteText(key);
        entry.WriteZeros(1);
        entry.WriteText(value);
        entry.AlignTo(4);
        return entry.Take();
    }

    std::string Bytes() const {
        common::ByteWriter file;
        file.WriteText("\xABKTX 11\xBB\r\n\x1A\n");
        for (uint32_t value : {byteOrderMark, glType, 1u, glFormat, internalFormat, 0u, width, height, depth, elements,
                               faces, levelCount ? levelCount : uint32_t(levels.size()), uint32_t(extras.size())})
            file.Write<uint32_t>(value);
        file.WriteText(extras);
        for (const std::string &level : levels) {
            file.Write<uint32_t>(uint32_t(level.size()) / (faces == 6 ? 6 : 1) * sizeFactor);
            file.WriteText(level);
        }
        return file.Take();
    }
};

struct PVRFile {
    uint64_t code = 0;
    uint32_t colorSpace = 0, width = 4, height = 4, depth = 1, surfaces = 1, faces = 1, levels = 1;
    std::string metadata, data;

    static std::string Orientation(const std::string &value) {
        common::ByteWriter block;
        for (uint32_t number : {0x03525650u, 3u, uint32_t(value.size())}) block.Write<uint32_t>(number);
        block.WriteText(value);
        return block.Take();
    }

    std::string Bytes() const {
        common::ByteWriter file;
        file.WriteText("PVR\3");
        file.Write<uint32_t>(0);
        file.Write<uint64_t>(code);
        for (uint32_t value :
             {colorSpace, 0u, height, width, depth, surfaces, faces, levels, uint32_t(metadata.size())})
            file.Write<uint32_t>(value);
        file.WriteText(metadata);
        file.WriteText(data);
        return file.Take();
    }
};

struct CompBlksFile {
    uint32_t colorCode = 0, alphaCode = 0;
    CompBlksRegion region;
    uint32_t oldHeight = 0; // older files have it in place of the region
    std::string data;

    std::string Bytes() const {
        common::ByteWriter file;
        file.WriteText("CompBlks");
        file.Write<uint32_t>(colorCode);
        file.Write<uint32_t>(alphaCode);
        if (oldHeight) {
            file.Write<uint32_t>(oldHeight);
        } else {
            for (uint16_t value : {region.width, region.height, region.contentWidth, region.contentHeight,
                                   region.borderX, region.borderY})
                file.Write<uint16_t>(value);
        }
        file.WriteText(data);
        return file.Take();
    }
};

} // namespace kivo::image
