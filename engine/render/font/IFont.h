#pragma once

#include "engine/framework/EncodingConverter.h"
#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"

#include <memory>
#include <string>
#include <string_view>

namespace kivo::render {

class ITexture;

// Which edges of a glyph are softened. Scripts use these values. Any other value softens none.
enum class FeatherMode : int32_t { All, Inner /* not the stroke */, Outer /* only the stroke */ };

// Pixels, x to the right and y down.
struct TextPoint {
    float x = 0, y = 0;
    bool operator==(const TextPoint &) const = default;
};

// Where and how a string is drawn.
struct TextDraw {
    float x = 0, y = 0; // the top left of its first line
    uint32_t color = 0xffffffff;
    float depth = 0;
    float spacing = 0; // extra pixels after each space
    float scaleX = 1, scaleY = 1;
    foundation::Encoding encoding = foundation::Encoding::Utf8;
};

// A whole texture on the screen.
struct ImageDraw {
    ITexture *texture = nullptr;
    float x = 0, y = 0;
    float scaleX = 1, scaleY = 1;
    uint32_t color = 0xffffffff;
    float depth = 0;
};

// A rectangle of a texture that is drawn like a glyph.
class IFontImage {
public:
    virtual ~IFontImage() = default;
    // Draws at `position` plus the image's offset, into the current render step.
    virtual void Draw(TextPoint position, TextPoint size, uint32_t color, float depth) const = 0;
    virtual const math3d::IntRect &GetRect() const = 0; // texels
    virtual TextPoint GetOffset() const = 0;            // from the pen on the baseline to its top left
};

// One character of a font. Its images last until the font's style changes.
struct GlyphRecord {
    const IFontImage *image = nullptr;
    const IFontImage *background = nullptr; // the stroke or the shadow; null without either
    float advance = 0;
};

// A face in one size and style, with a stroke or a shadow. Draws each character once into a texture, and strings from
// that texture. A string that is not valid in its encoding counts as empty. Characters beyond 16 bits appear as U+FFFD.
// Main thread only.
class IFont {
public:
    virtual ~IFont() = default;

    virtual const char *GetName() const = 0;
    // True after the renderer has released the font. It then has no glyphs.
    virtual bool IsReleased() const = 0;

    // --- Strings. Sizes are in pixels

    // Draws into the current render step. A line feed starts a new line. If `background` has a texture, it is drawn
    // first. Hot path.
    virtual void DrawText(std::string_view text, const TextDraw &how, const ImageDraw &background = {}) = 0;
    // Draws the text and its background later, together with this frame's screen texts.
    virtual void QueueText(std::string_view text, const TextDraw &how, const ImageDraw &background = {}) = 0;
    // Width of all characters in one line.
    virtual float GetTextWidth(std::string_view text, float scale, foundation::Encoding encoding) = 0;
    virtual math3d::Vector2 GetTextSize(std::string_view text, foundation::Encoding encoding) = 0; // of all its lines
    // For line breaks. Measures the characters from index `start` on, and returns the index in `text` of the first one
    // that does not fit into `width`. If all fit, returns the number of characters in `text`.
    virtual int32_t FitChars(std::string_view text, int32_t start, float width, float scale,
                             foundation::Encoding encoding) = 0;
    virtual float GetHeight(float scale) const = 0;
    virtual float GetLineSpacing(float scale) const = 0;
    virtual float GetAscent(float scale) const = 0;

    // --- Style. A change discards all glyphs, unless noted otherwise

    virtual float GetSize() const = 0; // points
    virtual void SetSize(float size) = 0;
    virtual bool IsAntiAlias() const = 0;
    virtual void SetAntiAlias(bool on) = 0; // affects only glyphs that are drawn later
    virtual int32_t GetWeight() const = 0;
    virtual void SetWeight(int32_t weight) = 0; // 400 is regular; from 550 on it is bold
    virtual bool IsItalic() const = 0;
    virtual void SetItalic(bool on) = 0;
    virtual int32_t GetFeather() const = 0; // radius
    virtual void SetFeather(int32_t radius) = 0;
    virtual void SetFeatherMode(FeatherMode mode) = 0;
    // Changing one of the two sets the other to the opposite: switching the stroke off switches the shadow on.
    virtual bool IsStroke() const = 0;
    virtual void SetStroke(bool on) = 0;
    virtual bool IsShadow() const = 0;
    virtual void SetShadow(bool on) = 0;
    virtual uint32_t GetStrokeColor() const = 0;
    virtual void SetStrokeColor(uint32_t color) = 0; // keeps the glyphs
    // If on, the font size is meant for a window of the design resolution's width. It is scaled to the width that the
    // window had when SetDesignResolution was called.
    virtual bool IsScaleWithScreen() const = 0;
    virtual void SetScaleWithScreen(bool on) = 0;
    virtual TextPoint GetDesignResolution() const = 0;
    virtual void SetDesignResolution(TextPoint size) = 0;
    virtual void Rebuild() = 0;

    // --- Images

    // Null for a line feed, for 0x1A, and for characters that are too large to be drawn.
    virtual const GlyphRecord *GetGlyph(char16_t code) = 0;
    // A white strip of 8 x 1 pixels, for underlines. Null in a released font.
    virtual const IFontImage *GetLineImage() = 0;
    // The texture must outlive the image.
    virtual std::unique_ptr<IFontImage> CreateFontImage(ITexture &texture, const math3d::IntRect &rect,
                                                        TextPoint offset) const = 0;
};

using FontPtr = std::shared_ptr<IFont>;

// What a font is made from.
struct FontSource {
    std::string face; // an installed family, or one that the game has added; with `file`, a face in it
    std::string file; // a resource of the game or a file of the machine; may be empty
    float size = 9;   // points
    bool antiAlias = false;
};

} // namespace kivo::render
