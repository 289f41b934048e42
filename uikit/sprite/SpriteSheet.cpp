/*
 * Converts a property list into a SpriteSheet, all or nothing. parse() walks the entries,
 * readFrame() fills one frame, and scan() matches its texts against a shape such as "{#,#}".
 */
#include "uikit/sprite/SpriteSheet.h"

#include "uikit/base/Log.h"
#include "uikit/file/KeyReader.h"

#include <charconv>
#include <cstring>

namespace cocos2d {

namespace {

// Reads the numbers of a text with this shape, in which '#' stands for a number. There may be blanks between all parts.
bool scan(const Value &value, std::string_view shape, std::initializer_list<float *> numbers) {
    const std::string text = value.asString();
    const char *next = text.c_str();
    auto number = numbers.begin();
    for (const char expected : shape) {
        // from_chars() does not skip blanks itself.
        next += std::strspn(next, " \t\r\n");
        if (expected != '#') {
            // At the end of the text this compares the terminating zero, which matches no shape
            // character, so the loop stops there.
            if (*next++ != expected) return false;
            continue;
        }
        const auto [rest, error] = std::from_chars(next, text.c_str() + text.size(), **number);
        // from_chars() also accepts "inf" and "nan", which are refused here. Numbers read before a
        // failure stay written, so callers must discard them.
        if (error != std::errc() || !std::isfinite(**number++)) return false;
        next = rest;
    }
    return true;
}

// If the pair is missing, the two numbers keep their values.
bool scanPair(const Value &value, float &first, float &second) {
    return value.isNull() || scan(value, "{#,#}", {&first, &second});
}

bool readFrame(KeyReader<ValueMap> entry, SpriteSheet::Frame &frame) {
    const Value rect = entry["frame"], offset = entry["offset"], sourceSize = entry["sourceSize"];
    auto &[origin, size] = frame.rect;
    frame.rotated = entry["rotated"].asBool();
    if (!scan(rect, "{{#,#},{#,#}}", {&origin.x, &origin.y, &size.width, &size.height})) return false;
    // The default for a picture that was not trimmed; scanPair() overwrites it only if the entry
    // has a sourceSize.
    frame.sourceSize = size;
    // An empty frame is allowed, a negative size is not. An offset or sourceSize that is present
    // but malformed also breaks the frame.
    return size.width >= 0 && size.height >= 0 && scanPair(offset, frame.offset.x, frame.offset.y) &&
           scanPair(sourceSize, frame.sourceSize.width, frame.sourceSize.height);
}

} // namespace

std::optional<SpriteSheet> SpriteSheet::parse(const ValueMap &list, const std::string &file) {
    KeyReader keys(list, file);
    const Value frames = keys["frames"], metadata = keys["metadata"];
    if (frames.getType() != Value::Type::MAP) return std::nullopt;
    SpriteSheet sheet{KeyReader(metadata.asValueMap(), file)["textureFileName"].asString()};
    for (const auto &[name, entry] : frames.asValueMap()) {
        // The frame is filled in place in the vector. If it is broken, the whole sheet is given
        // up, so no caller sees a partial one.
        if (readFrame({entry.asValueMap(), file}, sheet.frames.emplace_back(Frame{name}))) continue;
        logWithLevel(kLogError, "cocos2d: %s: the frame \"%s\" is broken", file.c_str(), name.c_str());
        return std::nullopt;
    }
    return sheet;
}

} // namespace cocos2d
