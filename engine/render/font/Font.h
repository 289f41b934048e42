#pragma once

#include "engine/render/font/GlyphPage.h"
#include "engine/render/font/KtkRasterizer.h"

#include <array>
#include <utility>

namespace kivo::render {

class Font final : public IFont, public std::enable_shared_from_this<Font> {
public:
    Font(std::string name, const FontSource &source);
    ~Font() override;

    // Cannot be undone. Existing references then have a font without glyphs.
    void Release();
    // Call once per frame, before the frame is drawn.
    void UploadPages();
    void OnDeviceLost();
    size_t GetPageCount() const { return pages_.size(); }

    const char *GetName() const override { return name_.c_str(); }
    bool IsReleased() const override { return isReleased_; }

    void DrawText(std::string_view text, const TextDraw &how, const ImageDraw &background) override;
    void QueueText(std::string_view text, const TextDraw &how, const ImageDraw &background) override;
    float GetTextWidth(std::string_view text, float scale, foundation::Encoding encoding) override;
    math3d::Vector2 GetTextSize(std::string_view text, foundation::Encoding encoding) override;
    int32_t FitChars(std::string_view text, int32_t start, float width, float scale,
                     foundation::Encoding encoding) override;
    float GetHeight(float scale) const override { return float(GetMetrics().ascent - GetMetrics().descent) * scale; }
    float GetLineSpacing(float scale) const override { return float(GetMetrics().lineHeight) * scale; }
    float GetAscent(float scale) const override { return float(GetMetrics().ascent) * scale; }

    float GetSize() const override { return size_; }
    void SetSize(float size) override { Change(size_, size); }
    bool IsAntiAlias() const override { return isAntiAlias_; }
    void SetAntiAlias(bool on) override { isAntiAlias_ = on; }
    int32_t GetWeight() const override { return weight_; }
    void SetWeight(int32_t weight) override { Change(weight_, weight); }
    bool IsItalic() const override { return isItalic_; }
    void SetItalic(bool on) override { Change(isItalic_, on); }
    int32_t GetFeather() const override { return feather_.radius; }
    void SetFeather(int32_t radius) override { Change(feather_.radius, radius); }
    void SetFeatherMode(FeatherMode mode) override { Change(feather_.mode, mode); }
    bool IsStroke() const override { return effect_ == Effect::Stroke; }
    void SetStroke(bool on) override;
    bool IsShadow() const override { return effect_ == Effect::Shadow; }
    void SetShadow(bool on) override;
    uint32_t GetStrokeColor() const override { return strokeColor_; }
    void SetStrokeColor(uint32_t color) override { strokeColor_ = color; }
    bool IsScaleWithScreen() const override { return scalesWithScreen_; }
    void SetScaleWithScreen(bool on) override { Change(scalesWithScreen_, on); }
    TextPoint GetDesignResolution() const override { return design_; }
    void SetDesignResolution(TextPoint size) override;
    void Rebuild() override;

    const GlyphRecord *GetGlyph(char16_t code) override;
    const IFontImage *GetLineImage() override;
    std::unique_ptr<IFontImage> CreateFontImage(ITexture &texture, const math3d::IntRect &rect,
                                                TextPoint offset) const override;

private:
    enum class Effect { None, Stroke, Shadow };

    struct Glyph : GlyphRecord {
        bool isKnown = false; // also when it has no image
        bool isVisible = false;
    };
    // Glyphs are indexed by the high byte of their character code, then by the low byte.
    using GlyphRow = std::array<Glyph, 256>;

    template <class T>
    void Change(T &property, T value) {
        if (std::exchange(property, value) != value) Rebuild();
    }
    const KtkRasterizer::Metrics &GetMetrics() const { return rasterizer_.GetMetrics(); }
    const Glyph &Find(char16_t code);
    float Measure(std::u16string_view line, float scale);
    const Glyph &Rasterise(char16_t code);
    const FontImage *Place(const GlyphBitmap &picture, bool isVisible);
    void Clear();

    const std::string name_;
    float size_;
    bool isAntiAlias_;
    bool isItalic_ = false;
    int32_t weight_ = 400;
    Feather feather_;
    Effect effect_ = Effect::None;
    uint32_t strokeColor_ = 0xffffffff;
    bool scalesWithScreen_ = false;
    TextPoint design_;
    float screenScale_ = 1;
    bool isReleased_ = false;

    KtkRasterizer rasterizer_;
    std::array<std::unique_ptr<GlyphRow>, 256> glyphs_;
    std::deque<GlyphPage> pages_; // created when needed; new glyphs go to the last one
    const FontImage *line_ = nullptr;
};

} // namespace kivo::render
