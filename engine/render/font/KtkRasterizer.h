#pragma once

#include "engine/render/font/GlyphBitmap.h"
#include "engine/toolkit/font/FreeTypeFaces.h"

#include <optional>

namespace kivo::toolkit {
class Win32SystemFont;
}

namespace kivo::render {

// The name itself when such a family is installed or the game has added it; else that of the default font.
std::string ResolveFontFamily(const std::string &face);

// Draws the characters of one face through the toolkit's font context. Main thread.
class KtkRasterizer {
public:
    // Pixels; all 0 while it is closed.
    struct Metrics {
        int32_t ascent = 0;
        int32_t descent = 0; // negative
        int32_t lineHeight = 0;
    };

    // A file that is no font costs a warning, and the face is looked for among the installed ones.
    KtkRasterizer(const std::string &face, const std::string &file);

    // Stays closed, with a line in the log, for a size that there is not and on a system without fonts.
    void Open(float points, bool bold, bool italic);
    void Close();
    const Metrics &GetMetrics() const { return metrics_; }

    // Answers the advance; an empty picture and 0 while it is closed.
    int32_t RenderGlyph(char16_t code, bool antiAlias, GlyphBitmap &out) const;

private:
    std::optional<toolkit::FreeTypeStub> file_;
    std::string family_;
    std::shared_ptr<toolkit::Win32SystemFont> font_;
    Metrics metrics_;
};

} // namespace kivo::render
