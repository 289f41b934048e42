/*
 * Builds small images, compressed files, sprite sheets and bitmap fonts in memory from short
 * descriptions. The structs hold the fields to be written, and their Bytes() serializes them
 * without checking that they fit together, so a test can also describe inconsistent files.
 * Deflated does the compression for both the gzip and the CCZ form.
 */
#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"

#include <zlib.h>

#include <map>
#include <vector>

// Generates files that the UI kit reads. All functions return the file's bytes.

namespace kivo::tests {

// An image from letters, for example "rg bw" for two rows. r, g, b, y, and w are opaque colors, 'h' is half-transparent
// white, '-' is transparent.
inline std::string PictureFile(std::string_view rows, image::ImageFileType type = image::ImageFileType::PNG) {
    static const std::map<char, uint32_t> colors = {{'r', 0xffff0000}, {'g', 0xff00ff00}, {'b', 0xff0000ff},
                                                    {'y', 0xffffff00}, {'w', 0xffffffff}, {'h', 0x80ffffff},
                                                    {'-', 0}};
    // The first space ends the first row: "rg bw" gives width 2 and height (5 + 1) / (2 + 1) = 2.
    // Without a space, min replaces npos by the full length, which makes a single row. All rows
    // must be equally long.
    const auto width = uint32_t(std::min(rows.find(' '), rows.size())),
               height = uint32_t((rows.size() + 1) / (width + 1));
    const auto pixels = image::SurfaceDataBitmap::Create(width, height, image::PF_A8R8G8B8, 2);
    // A row takes width + 1 characters of the text because of the space after it. A letter that is
    // not in the table throws from at().
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
            std::memcpy(pixels->GetData() + y * pixels->GetPitch() + 4 * x, &colors.at(rows[y * (width + 1) + x]), 4);
    uint32_t size = 0;
    const image::SharedBytes file = pixels->Save(type, size);
    return {reinterpret_cast<const char *>(file.get()), size};
}

// `window` also selects the wrapper: MAX_WBITS gives a zlib header, and 16 more gives a gzip
// header.
inline std::string Deflated(std::string bytes, int window) {
    z_stream stream{};
    deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, window, 8, Z_DEFAULT_STRATEGY);
    // deflateBound needs the initialized stream. Its upper bound leaves enough room for a single
    // deflate with Z_FINISH, and the string is cut to the bytes written afterwards.
    std::string packed(deflateBound(&stream, bytes.size()), '\0');
    stream.next_in = reinterpret_cast<Bytef *>(bytes.data());
    stream.avail_in = uInt(bytes.size());
    stream.next_out = reinterpret_cast<Bytef *>(packed.data());
    stream.avail_out = uInt(packed.size());
    deflate(&stream, Z_FINISH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

inline std::string GzipFile(const std::string &content) { return Deflated(content, MAX_WBITS + 16); }

struct CczFile {
    std::string content;
    // The unpacked size. It is initialized from content, which must therefore be declared first;
    // setting it explicitly can make the header contradict the data.
    uint32_t length = uint32_t(content.size());
    std::string magic = "CCZ!";
    uint16_t compression = 0;

    std::string Bytes() const {
        common::ByteWriter file(common::ByteOrder::Big);
        file.WriteText(magic);
        file.Write<uint16_t>(compression);
        file.Write<uint16_t>(2);
        file.Write<uint32_t>(0);
        file.Write<uint32_t>(length);
        // The data is packed with zlib whatever `compression` says.
        file.WriteText(Deflated(content, MAX_WBITS));
        return file.Take();
    }
};

// A sprite sheet. Empty members are not written.
struct SheetFile {
    struct Frame {
        std::string name, frame;
        bool rotated = false;
        std::string offset, sourceSize;
    };
    std::string textureFileName;
    std::vector<Frame> frames;

    std::string Bytes() const {
        // Values are inserted without escaping, so a raw ampersand in them would break the XML.
        auto text = [](const std::string &key, const std::string &value) {
            return value.empty() ? "" : "<key>" + key + "</key><string>" + value + "</string>";
        };
        std::string list = "<plist><dict><key>frames</key><dict>";
        for (const Frame &each : frames)
            list += "<key>" + each.name + "</key><dict>" + text("frame", each.frame) + text("offset", each.offset) +
                    text("sourceSize", each.sourceSize) + (each.rotated ? "<key>rotated</key><true/>" : "") + "</dict>";
        return list + "</dict><key>metadata</key><dict>" + text("textureFileName", textureFileName) +
               "</dict></dict></plist>";
    }
};

// A bitmap font in text format. The numbers of a character are: id, x, y, width, height, xoffset, yoffset, xadvance,
// page.
struct BitmapFontFile {
    int lineHeight = 0;
    std::vector<std::string> pages;
    std::vector<std::array<int, 9>> characters;
    std::vector<std::array<int, 3>> kernings;

    std::string Bytes() const {
        std::string text = "info face=\"A font\" padding=0,0,0,0\r\ncommon lineHeight=" + std::to_string(lineHeight);
        // Puts the line break before the tag, so that more can be appended to the line, as the
        // pages do with their file name. Keys and numbers are paired by position: "id" with 0
        // becomes "  id=0".
        auto line = [&text](const char *tag, std::vector<std::string> keys, std::span<const int> numbers) {
            (text += "\r\n") += tag;
            for (size_t i = 0; i < keys.size(); ++i) text += "  " + keys[i] + "=" + std::to_string(numbers[i]);
        };
        for (int id = 0; id < int(pages.size()); ++id) {
            line("page", {"id"}, {&id, 1});
            text += " file=\"" + pages[size_t(id)] + "\"";
        }
        for (const auto &numbers : characters)
            line("char", {"id", "x", "y", "width", "height", "xoffset", "yoffset", "xadvance", "page"}, numbers);
        for (const auto &numbers : kernings) line("kerning", {"first", "second", "amount"}, numbers);
        return text;
    }
};

// The span does not own the bytes, so the string behind `file` must outlive it.
inline std::span<const uint8_t> AsBytes(std::string_view file) {
    return {reinterpret_cast<const uint8_t *>(file.data()), file.size()};
}

} // namespace kivo::tests
