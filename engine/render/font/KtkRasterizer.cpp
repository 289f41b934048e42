#include "engine/render/font/KtkRasterizer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/toolkit/font/FontManager.h"
#include "engine/toolkit/font/Win32FontContext.h"

#include <algorithm>

namespace kivo::render {

using toolkit::Win32FontContext;

std::string ResolveFontFamily(const std::string &face) {
    static auto &families = *new std::vector<std::string>;
    const auto isKnown = [&] { return std::ranges::count(families, face) > 0; };
    if (face == toolkit::GetDefaultFontName() || isKnown()) return face;
    families = toolkit::FontManager::Instance().GetFontNames(); // it may have been added since the last call
    return isKnown() ? face : toolkit::GetDefaultFontName();
}

KtkRasterizer::KtkRasterizer(const std::string &face, const std::string &file) {
    if (!file.empty()) file_ = Win32FontContext::Instance().FindInFile(file, face);
    if (!file.empty() && !file_) common::LogWarning("Failed to open font file %s", file.c_str());
    family_ = file_ ? face : ResolveFontFamily(face);
}

void KtkRasterizer::Open(float points, bool bold, bool italic) {
    constexpr float largest = 1536; // largest size that the toolkit draws
    constexpr int kind = 5;
    Close();
    const toolkit::FontParam param{.family = family_, .size = points, .kind = kind, .italic = italic, .bold = bold};
    if (points >= 1 && points <= largest)
        font_ = Win32FontContext::Instance().CreateFont(
            param, file_ ? file_ : toolkit::FontManager::Instance().FindFile(param));
    if (!font_)
        return common::LogError("font param not support: family:%s, isbold: %d, isitalic:%d, size:%f", family_.c_str(),
                                bold, italic, points);
    metrics_ = {int32_t(font_->GetAscent()), int32_t(font_->GetDescent()), int32_t(font_->GetLineSpacing())};
}

void KtkRasterizer::Close() {
    font_.reset();
    metrics_ = {};
}

int32_t KtkRasterizer::RenderGlyph(char16_t code, bool antiAlias, GlyphBitmap &out) const {
    // Restore the selected font afterwards, because other code relies on it.
    Win32FontContext &context = Win32FontContext::Instance();
    auto others = context.GetSelectedFont();
    context.SelectFont(font_);
    const auto glyph = context.GetGlyph(code, antiAlias ? 65 : 2);
    context.SelectFont(std::move(others));

    out = {};
    if (!glyph) return 0;
    out = {glyph->width, glyph->rows, glyph->left, -glyph->top};
    out.alpha.resize(size_t(out.width * out.height));
    const int shift = std::countr_zero(uint32_t(glyph->levels - 1)); // 4, 16 or 64 is full coverage
    for (int32_t y = 0; y < out.height; ++y) {
        const uint8_t *row = glyph->pixels.data() + y * glyph->pitch;
        std::transform(row, row + out.width, out.alpha.data() + y * out.width,
                       [shift](uint8_t level) { return uint8_t(level * 255 >> shift); });
    }
    return glyph->advanceX;
}

} // namespace kivo::render
