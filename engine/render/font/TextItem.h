#pragma once

#include "engine/render/font/IFont.h"

namespace kivo::render {

// A text that is shown on the screen in every frame, as long as there is a reference to it. Its owner may change it at
// any time.
struct TextItem {
    static constexpr size_t kMaxLength = 2000; // bytes that are drawn
    static constexpr uint8_t kMainLayer = 240;
    static constexpr uint8_t kLabelLayer = 192; // over a scene's finished picture, and never scaled with it

    std::string text;
    uint32_t color = 0xffffffff;
    float x = 0, y = 0;
    bool visible = true;
    foundation::Encoding encoding = foundation::Encoding::Utf8;
    uint8_t layer = kMainLayer; // on other layers it is shown only by a call of DrawText
    FontPtr font;               // if null or released, the default font is used
};

using TextPtr = std::shared_ptr<TextItem>;

// A corner of a glyph, in the vertex format of the device.
struct TextVertex {
    float x, y, z, rhw;
    uint32_t color;
    float u, v;
};
// Two triangles: top left, bottom left, bottom right; top right, top left, bottom right.
struct TextQuad {
    TextVertex corners[6];
};

// A buffer that quads are written to.
struct TextBatch {
    TextQuad *quads = nullptr;
    int32_t capacity = 0;
    int32_t count = 0;
    ITexture *texture = nullptr; // of the last quad; not owned
};

} // namespace kivo::render
