#include "uikit/sprite/SpriteSheet.h"

#include <charconv>

namespace cocos2d {

namespace {

// The numbers of a text that has this shape, in which '#' stands for one. Blanks may stand anywhere between.
bool scan(const Value &value, std::string_view shape, std::initializer_list<float *> numbers) {
    const std::string text = value.asString();
    const char *next = text.c_str();
    auto number = numbers.begin();
    for (const char expected : shape) {
        next += std::strspn(next, " \t\r\n");
        if (expected != '#') {
            if (*next++ != expected) return false;
            continue;
        }
        const auto [rest, error] = std::from_chars(next, text.c_str() + text.size(), **number);
        if (error != std::errc() || !std::isfinite(**number++)) return false;
        next = rest;
    }
    return true;
}

// One that is left out keeps its values.
bool scanPair(const Value &value, float &first, float &second) {
    return value.isNull() || scan(value, "{#,#}", {&first, &second});
}

bool readFrame(const Value &entry, SpriteSheet::Frame &frame) {
    auto &[origin, size] = frame.rect;
    if (!scan(entry["frame"], "{{#,#},{#,#}}", {&origin.x, &origin.y, &size.width, &size.height})) return false;
    frame.rotated = entry["rotated"].asBool();
    frame.sourceSize = size;
    return size.width >= 0 && size.height >= 0 && scanPair(entry["offset"], frame.offset.x, frame.offset.y) &&
           scanPair(entry["sourceSize"], frame.sourceSize.width, frame.sourceSize.height);
}

} // namespace

std::optional<SpriteSheet> SpriteSheet::parse(const Value &list) {
    if (list["frames"].getType() != Value::Type::MAP) return std::nullopt;
    SpriteSheet sheet{list["metadata"]["textureFileName"].asString()};
    for (const auto &[name, entry] : list["frames"].asValueMap())
        if (!readFrame(entry, sheet.frames.emplace_back(Frame{name}))) return std::nullopt;
    return sheet;
}

} // namespace cocos2d
