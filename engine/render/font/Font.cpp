#include "engine/render/font/Font.h"

#include "engine/common/log/LogOnce.h"
#include "engine/framework/Format.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/font/TextDecoder.h"
#include "engine/render/font/TextManager.h"

#include <cmath>

namespace kivo::render {

using foundation::Encoding;

namespace {

const FontImage &ToOwn(const IFontImage *image) { return *static_cast<const FontImage *>(image); }

[[gnu::always_inline]] inline void Add(TextQuads &quads, const IFontImage *glyph, Edges pen, Edges scale,
                                       uint32_t color, float depth) {
    const FontImage &image = ToOwn(glyph);
    quads.AddAligned(image.GetTexture(), image.GetUV(), image.GetArea(pen, scale), color, depth);
}

} // namespace

Font::Font(std::string name, const FontSource &source)
    : name_(std::move(name)), size_(source.size), isAntiAlias_(source.antiAlias),
      rasterizer_(source.face, source.file) {
    SetDesignResolution({640, 480});
    Rebuild();
}

Font::~Font() = default;

// --- Style

void Font::SetStroke(bool on) {
    if (on != IsStroke()) Change(effect_, on ? Effect::Stroke : Effect::Shadow);
}

void Font::SetShadow(bool on) {
    if (on != IsShadow()) Change(effect_, on ? Effect::Shadow : Effect::Stroke);
}

void Font::SetDesignResolution(TextPoint size) {
    design_ = size;
    screenScale_ = float(D3DDevice::Instance().GetMode().width) / size.x;
    if (scalesWithScreen_) Rebuild();
}

void Font::Rebuild() {
    constexpr int32_t lightestBold = 550;
    Clear();
    if (!isReleased_)
        rasterizer_.Open(scalesWithScreen_ ? size_ * screenScale_ : size_, weight_ >= lightestBold, isItalic_);
}

void Font::Release() {
    Clear();
    isReleased_ = true;
}

void Font::Clear() {
    UploadPages(); // this frame may already use them
    glyphs_ = {};
    line_ = nullptr;
    pages_.clear();
    rasterizer_.Close();
}

// --- Images

inline const Font::Glyph &Font::Find(char16_t code) {
    const GlyphRow *row = glyphs_[code >> 8].get();
    if (row && (*row)[code & 255].isKnown) [[likely]]
        return (*row)[code & 255];
    return Rasterise(code);
}

const Font::Glyph &Font::Rasterise(char16_t code) {
    constexpr char16_t endOfFile = 0x1a;
    std::unique_ptr<GlyphRow> &row = glyphs_[code >> 8];
    if (!row) row = std::make_unique<GlyphRow>();
    Glyph &glyph = (*row)[code & 255];
    glyph.isKnown = true;
    if (code == u'\n' || code == endOfFile || !GetLineImage()) return glyph;

    GlyphBitmap plain;
    const int32_t advance = rasterizer_.RenderGlyph(code, isAntiAlias_, plain);
    if (!GlyphPage::CanHold(plain.width, plain.height)) {
        common::LogErrorOnce(
            sys::Format("Letters of the font \"%s\" at a size of %g do not fit into its textures of %d x %d pixels",
                        name_.c_str(), size_, GlyphPage::kSize, GlyphPage::kSize));
        return glyph;
    }
    const GlyphBitmap background = IsStroke()   ? MakeStroke(plain, feather_)
                                   : IsShadow() ? MakeShadow(plain)
                                                : GlyphBitmap();
    FeatherPlain(plain, feather_);
    glyph.advance = float(advance);
    glyph.isVisible = code > u' ' && !plain.alpha.empty();
    glyph.image = Place(plain, glyph.isVisible);
    if (effect_ != Effect::None) glyph.background = Place(background, glyph.isVisible);
    return glyph;
}

const FontImage *Font::Place(const GlyphBitmap &picture, bool isVisible) {
    if (!GlyphPage::CanHold(picture.width, picture.height)) return nullptr;
    const auto allocate = [&](GlyphPage &page) {
        return page.Allocate(picture.width + GlyphPage::kGap, picture.height + GlyphPage::kGap,
                             {float(picture.left), float(picture.top)});
    };
    const FontImage *image = pages_.empty() ? nullptr : allocate(pages_.back());
    if (!image) image = allocate(pages_.emplace_back());
    if (isVisible) pages_.back().Blit(*image, picture);
    return image;
}

const GlyphRecord *Font::GetGlyph(char16_t code) {
    const Glyph &glyph = Find(code);
    return glyph.image ? &glyph : nullptr;
}

const IFontImage *Font::GetLineImage() {
    constexpr int32_t length = 8;
    if (!line_ && !isReleased_) line_ = Place({length, 1, -1, -1, std::vector<uint8_t>(length, 255)}, true);
    return line_;
}

std::unique_ptr<IFontImage> Font::CreateFontImage(ITexture &texture, const math3d::IntRect &rect,
                                                  TextPoint offset) const {
    return std::make_unique<FontImage>(&texture, rect, offset);
}

void Font::UploadPages() {
    for (GlyphPage &page : pages_) page.Upload();
}

void Font::OnDeviceLost() {
    for (GlyphPage &page : pages_) page.Invalidate();
}

// --- Strings

void Font::DrawText(std::string_view text, const TextDraw &how, const ImageDraw &background) {
    TextQuads &quads = TextManager::Instance().GetQuads();
    if (background.texture) TextManager::Instance().DrawImage(background);
    const uint32_t alpha = how.color >> 24;
    const uint32_t color = quads.ConvertColor(how.color);
    const uint32_t behind = quads.ConvertColor(
        IsStroke() ? alpha * (strokeColor_ >> 24) / 255 << 24 | (strokeColor_ & 0xffffff) : alpha << 24);
    const Edges scale{how.scaleX, how.scaleY, how.scaleX, how.scaleY};
    const float depth = how.depth;
    // Start at a whole pixel, or each texel would be blurred over two.
    const float left = std::floor(how.x);
    float x = left, baseline = std::floor(how.y) + GetAscent(how.scaleY);

    for (const char16_t code : DecodeText(text, how.encoding)) {
        const Glyph &glyph = Find(code);
        if (glyph.isVisible) [[likely]] {
            const Edges pen{x, baseline, x, baseline};
            if (glyph.background) Add(quads, glyph.background, pen, scale, behind, depth);
            Add(quads, glyph.image, pen, scale, color, depth);
        } else if (code == u' ') {
            x += how.spacing;
        } else if (code == u'\n') {
            x = left;
            baseline += GetLineSpacing(how.scaleY);
        }
        x += glyph.advance * scale[0];
    }
}

void Font::QueueText(std::string_view text, const TextDraw &how, const ImageDraw &background) {
    TextManager::Instance().QueueText(shared_from_this(), text, how);
    if (background.texture) TextManager::Instance().QueueImage(background);
}

float Font::GetTextWidth(std::string_view text, float scale, Encoding encoding) {
    return Measure(DecodeText(text, encoding), scale);
}

math3d::Vector2 Font::GetTextSize(std::string_view text, Encoding encoding) {
    const std::u16string_view all = DecodeText(text, encoding);
    float width = 0, height = GetHeight(1);
    for (size_t begin = 0, end;; begin = end + 1, height += GetLineSpacing(1)) {
        end = std::min(all.find(u'\n', begin), all.size());
        width = std::max(width, Measure(all.substr(begin, end - begin), 1));
        if (end + 1 >= all.size()) return {width, height}; // a line feed at the very end adds no line
    }
}

float Font::Measure(std::u16string_view line, float scale) {
    float pen = 0, right = 0;
    for (const char16_t code : line) {
        const Glyph &glyph = Find(code);
        if (!glyph.image) continue;
        right = std::max(right, pen + ToOwn(glyph.image).GetReach() * scale);
        pen += glyph.advance * scale;
    }
    return std::max(right, pen);
}

int32_t Font::FitChars(std::string_view text, int32_t start, float width, float scale, Encoding encoding) {
    const std::u16string_view characters = DecodeText(text, encoding);
    if (!(width > 0) || size_t(start) >= characters.size()) return start;
    float pen = 0;
    for (size_t i = size_t(start); i < characters.size(); ++i)
        if ((pen += Find(characters[i]).advance * scale) > width) return int32_t(i);
    return int32_t(characters.size());
}

} // namespace kivo::render
