#pragma once

#include "engine/render/font/GlyphBitmap.h"
#include "engine/toolkit/font/FreeTypeFaces.h"

#include <optional>

namespace kivo::toolkit {
class Win32SystemFont;
}

namespace kivo::render {

// Returns `face` if that family is installed or was added by the game. Otherwise returns the default font's name.
std::string ResolveFontFamily(const std::string &face);

// Draws the characters of one face through the toolkit's font context. Main thread only.
class KtkRasterizer {
public:
    // In pixels. All 0 while closed.
    struct Metrics {
        int32_t ascent = 0;
        int32_t descent = 0; // negative
        int32_t lineHeight = 0;
    };

    // If `file` is not a font, logs a warning and looks for the face among the installed fonts.
    KtkRasterizer(const std::string &face, const std::string &file);

    // If the size is not supported or the system has no fonts, logs an error and stays closed.
    void Open(float points, bool bold, bool italic);
    void Close();
    const Metrics &GetMetrics() const { return metrics_; }

    // Returns the advance in pixels. While closed, returns 0 and an empty picture.
    int32_t RenderGlyph(char16_t code, bool antiAlias, GlyphBitmap &out) const;

private:
    std::optional<toolkit::FreeTypeStub> file_;
    std::string family_;
    std::shared_ptr<toolkit::Win32SystemFont> font_;
    Metrics metrics_;
};

} // namespace kivo::render
