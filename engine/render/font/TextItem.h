#pragma once

#include "engine/render/font/IFont.h"

namespace kivo::render {

// A text that stands on the screen in every frame, for as long as somebody holds it. Its holder changes it as he likes.
struct TextItem {
    static constexpr size_t kMaxLength = 2000; // bytes that are drawn
    static constexpr uint8_t kMainLayer = 240;
    static constexpr uint8_t kLabelLayer = 192; // over a scene's finished picture, and never scaled with it

    std::string text;
    uint32_t color = 0xffffffff;
    float x = 0, y = 0;
    bool visible = true;
    foundation::Encoding encoding = foundation::Encoding::Utf8;
    uint8_t layer = kMainLayer; // on another one it only shows where somebody calls DrawText
    FontPtr font;               // the default font stands in for none, and for one that was released
};

using TextPtr = std::shared_ptr<TextItem>;

// A corner of a glyph, as the device takes it.
struct TextVertex {
    float x, y, z, rhw;
    uint32_t color;
    float u, v;
};
// Two triangles: top left, bottom left, bottom right; top right, top left, bottom right.
struct TextQuad {
    TextVertex corners[6];
};

// Where quads are written.
struct TextBatch {
    TextQuad *quads = nullptr;
    int32_t capacity = 0;
    int32_t count = 0;
    ITexture *texture = nullptr; // of the last one; borrowed
};

} // namespace kivo::render
