/*
 * Creates fonts of the system and draws characters with the selected one, or with another face if
 * that lacks the character. The context owns one cache of faces and numbers the files it meets. A
 * font holds just such a number, a pixel height and the styles to synthesize, and goes back to the
 * context for its face. GetGlyph needs an earlier SelectFont; it renders through the cache and
 * then converts the coverage to the requested range.
 */
#include "engine/toolkit/font/Win32FontContext.h"

#include "engine/framework/Path.h"
#include "platform/Fonts.h"

#include <algorithm>
#include <cmath>
#include <ft2build.h>
#include FT_FREETYPE_H

namespace kivo::toolkit {

// For faces that were not matched by style: bold italic wanted from a bold face leaves just italic
// to synthesize.
static SyntheticStyle GetMissingStyle(const FontParam &param, const FT_FaceRec &face) {
    return {param.bold && !(face.style_flags & FT_STYLE_FLAG_BOLD),
            param.italic && !(face.style_flags & FT_STYLE_FLAG_ITALIC)};
}

FT_SizeRec_ *Win32SystemFont::FindSize() const {
    return Win32FontContext::Instance().faces_->FindSize(faceId_, height_);
}

bool Win32SystemFont::Setup(FontParam &param) {
    constexpr float dotsPerPoint = 96.0f / 72;
    const bool hasOwnFile = faceId_ != 0;
    if (!hasOwnFile) faceId_ = Win32FontContext::Instance().FindFace(param, syntheticStyle_);
    // Drops fractions of a point before converting at 96 dots per inch: 10.9 points count as 10,
    // which is 13.3 and gives 13 pixels.
    height_ = ToPixels(std::trunc(param.size) * dotsPerPoint);
    FT_Size size = faceId_ ? FindSize() : nullptr;
    if (!size) return false;
    if (hasOwnFile) syntheticStyle_ = GetMissingStyle(param, *size->face);
    param.kind = kReadyKind;
    const FT_Size_Metrics &metrics = size->metrics; // in 64ths of a pixel
    // Rounds away from the baseline, so that whole pixels cover the font: 14.2 and -3.4 become 15
    // and -4, with a height of 19. The line spacing cannot fall below that height.
    metrics_.ascent = std::ceil(float(metrics.ascender) / 64);
    metrics_.descent = std::floor(float(metrics.descender) / 64);
    metrics_.height = metrics_.ascent - metrics_.descent;
    metrics_.lineSpacing = std::max(metrics_.height, std::round(float(metrics.height) / 64));
    return true;
}

Win32FontContext::Win32FontContext() : faces_(FreeTypeFaces::Create()) {}

Win32FontContext &Win32FontContext::Instance() {
    static auto &context = *new Win32FontContext; // fonts may live until the process ends
    return context;
}

// Also stores which styles the system's match needs synthesized. If nothing is found,
// `syntheticStyle` stays as it was.
int Win32FontContext::FindFace(const FontParam &param, SyntheticStyle &syntheticStyle) {
    auto file = faces_ ? platform::FindFont(param.family, param.bold, param.italic) : std::nullopt;
    if (!file) return 0;
    syntheticStyle = {file->embolden, file->slant};
    return GetFaceId({file->path, file->index});
}

int Win32FontContext::GetFaceId(const FreeTypeStub &file) {
    // The new id is the number of entries plus 1, so 0 stays free for "none". Entries must not be
    // erased, or an id could be given out twice.
    auto [face, isNew] = faceIds_.try_emplace({file.path, file.index}, int(faceIds_.size()) + 1);
    if (isNew) faces_->Add(face->second, file);
    return face->second;
}

std::optional<FreeTypeStub> Win32FontContext::FindInFile(std::string path, const std::string &family) {
    path = framework::ToMachinePath(std::move(path));
    const FacePtr first = faces_ ? faces_->Open({path}) : nullptr;
    if (!first) return {};
    // Only files with several faces are searched by name. A single face is accepted below whatever
    // its family is called.
    for (int index = 0; first->num_faces > 1 && index < first->num_faces; ++index) {
        const FacePtr face = faces_->Open({path, index});
        if (!face) break;
        if (face->family_name && family == face->family_name) return FreeTypeStub{path, index};
    }
    return FreeTypeStub{path};
}

std::shared_ptr<Win32SystemFont> Win32FontContext::CreateFont(const FontParam &param,
                                                              const std::optional<FreeTypeStub> &file) {
    // The id 0 makes Setup look for the family on the system.
    auto font = std::make_shared<Win32SystemFont>(file && faces_ ? GetFaceId(*file) : 0);
    return font->Init(param) ? font : nullptr;
}

std::shared_ptr<Win32SystemFont> Win32FontContext::CreateFontLike(const SystemFont &font, float size) {
    FontParam param = font.GetParam();
    param.size = size;
    return CreateFont(param);
}

bool Win32FontContext::SelectFont(std::shared_ptr<Win32SystemFont> font) {
    selected_ = std::move(font);
    return true;
}

int Win32FontContext::FindFallbackFace(char16_t character) {
    // Stores 0 before searching, so that a character without any font is remembered too and the
    // system is asked once.
    const auto [found, isNew] = fallbackFaces_.try_emplace(character, 0);
    if (!isNew) return found->second;
    const auto file = platform::FindFontWithCharacter(character);
    return found->second = file ? GetFaceId({file->path, file->index}) : 0;
}

std::shared_ptr<FontGlyph> Win32FontContext::GetGlyph(char16_t character, int levels) {
    FT_Size size = selected_ ? selected_->FindSize() : nullptr;
    if (!size) return nullptr;
    SyntheticStyle style = selected_->GetSyntheticStyle();
    FT_UInt index = FT_Get_Char_Index(size->face, character);
    // Index 0 means that the face lacks the character. Control characters skip the search for
    // another face.
    if (const int other = index || character < ' ' ? 0 : FindFallbackFace(character)) {
        FT_Size fallback = faces_->FindSize(other, selected_->GetPixelHeight());
        // Finding the other face may have dropped the selected font's size from the cache, so it
        // is looked up again rather than reused.
        size = fallback ? fallback : selected_->FindSize();
        if (fallback) style = GetMissingStyle(selected_->GetParam(), *size->face);
        index = FT_Get_Char_Index(size->face, character);
    }
    auto glyph = faces_->Render(size->face, index, style);
    if (!glyph) return nullptr;
    // The highest coverage value before rescaling; at least 1, because it becomes a divisor.
    const int had = std::max(glyph->levels - 1, 1);
    glyph->levels = levels < 6 ? 5 : levels < 18 ? 17 : 65;
    // Each row is padded to 4 bytes.
    const int pitch = (glyph->width + 3) & ~3;
    // Starts as zeros, so the padding at the end of each row is blank.
    std::vector<uint8_t> pixels(size_t(pitch) * size_t(glyph->rows));
    // If the compiler knows the divisor, it can avoid a slow division.
    const auto rescale = [&, most = uint32_t(glyph->levels - 1)](auto full) {
        // Rounds to the nearest level: for 17 levels, coverage 128 of 255 gives (128 * 16 + 127) /
        // 255 = 8, and 255 gives 16.
        for (int y = 0; y < glyph->rows; ++y) {
            const uint8_t *row = glyph->pixels.data() + y * glyph->pitch;
            std::transform(row, row + glyph->width, pixels.data() + y * pitch,
                           [most, full](uint8_t coverage) { return uint8_t((coverage * most + full / 2) / full); });
        }
    };
    // Pictures converted from single bits have a highest value of 1, so their covered pixels get
    // the top level.
    had == 255 ? rescale(std::integral_constant<uint32_t, 255>()) : rescale(uint32_t(had));
    glyph->pitch = pitch;
    glyph->pixels = std::move(pixels);
    // Replaces the truncated advance from Render with the slot's, rounded from 64ths: 500 gives 8.
    // The slot still holds this glyph, as nothing was loaded since.
    glyph->advanceX = int((size->face->glyph->advance.x + 32) >> 6);
    glyph->advanceY = 0;
    return glyph;
}

std::vector<std::string> Win32FontContext::EnumFontFamilies() const { return platform::ListFontFamilies(); }

const char *GetDefaultFontName() { return "黑体"; }

} // namespace kivo::toolkit
