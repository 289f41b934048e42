#include "platform/Fonts.h"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <memory>
#include <span>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H

namespace platform {

namespace {

struct Destroy {
    void operator()(FcPattern *pattern) const { FcPatternDestroy(pattern); }
    void operator()(FcObjectSet *objects) const { FcObjectSetDestroy(objects); }
    void operator()(FcCharSet *characters) const { FcCharSetDestroy(characters); }
    void operator()(FcFontSet *fonts) const { FcFontSetDestroy(fonts); }
};
using Pattern = std::unique_ptr<FcPattern, Destroy>;

using FontSet = std::unique_ptr<FcFontSet, Destroy>;

Pattern MakePattern() {
    Pattern pattern(FcPatternCreate());
    FcPatternAddBool(pattern.get(), FC_SCALABLE, FcTrue);
    return pattern;
}

// In bytes; no family has a longer name. Longer ones are cut, because with non-ASCII letters the time of a search grows
// with the square of the length.
constexpr size_t kMaxFamily = 255;

Pattern MakePattern(const std::string &family) {
    Pattern pattern = MakePattern();
    const std::string name = family.substr(0, kMaxFamily);
    FcPatternAddString(pattern.get(), FC_FAMILY, reinterpret_cast<const FcChar8 *>(name.c_str()));
    return pattern;
}

// Returns the fonts with their family names.
FontSet ListFonts(const Pattern &pattern) {
    const std::unique_ptr<FcObjectSet, Destroy> wanted(FcObjectSetBuild(FC_FAMILY, nullptr));
    return FontSet(FcFontList(nullptr, pattern.get(), wanted.get()));
}

const char *GetText(const FcPattern *pattern, const char *object, int index = 0) {
    FcChar8 *text = nullptr;
    return FcPatternGetString(pattern, object, index, &text) == FcResultMatch ? reinterpret_cast<const char *>(text)
                                                                              : nullptr;
}

int GetNumber(const FcPattern *pattern, const char *object, int fallback) {
    FcPatternGetInteger(pattern, object, 0, &fallback);
    return fallback;
}

Pattern Match(FcPattern *pattern) {
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    FcResult result;
    return Pattern(FcFontMatch(nullptr, pattern, &result));
}

// In UTF-8 the common ideographs, U+4000 to U+9FFF, begin with these bytes.
bool HasIdeograph(const std::string &text) {
    return std::ranges::any_of(text, [](unsigned char byte) { return byte >= 0xE4 && byte <= 0xE9; });
}

} // namespace

std::vector<std::string> ListFontFamilies() {
    const FontSet fonts = ListFonts(MakePattern());
    std::vector<std::string> families;
    for (int i = 0; fonts && i < fonts->nfont; ++i)
        for (int name = 0; const char *family = GetText(fonts->fonts[i], FC_FAMILY, name); ++name)
            families.push_back(family);
    std::sort(families.begin(), families.end());
    families.erase(std::unique(families.begin(), families.end()), families.end());
    return families;
}

bool HasFontFamily(const std::string &name) {
    const FontSet fonts = ListFonts(MakePattern(name));
    return fonts && fonts->nfont > 0;
}

std::optional<FontFile> FindFont(const std::string &family, bool bold, bool italic) {
    const Pattern pattern = MakePattern(family);
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    if (HasIdeograph(family)) FcPatternAddString(pattern.get(), FC_LANG, reinterpret_cast<const FcChar8 *>("zh-cn"));
    const Pattern found = Match(pattern.get());
    const char *path = found ? GetText(found.get(), FC_FILE) : nullptr;
    if (!path) return {};
    // If the font configuration imitates the style, the match claims to have it, and has properties that say how to
    // imitate it.
    FcBool emboldens = FcFalse;
    FcPatternGetBool(found.get(), FC_EMBOLDEN, 0, &emboldens);
    FcMatrix *matrix = nullptr;
    const bool shears = FcPatternGetMatrix(found.get(), FC_MATRIX, 0, &matrix) == FcResultMatch && matrix->xy != 0;
    return FontFile{path, GetNumber(found.get(), FC_INDEX, 0),
                    bold && (emboldens || GetNumber(found.get(), FC_WEIGHT, 0) <= FC_WEIGHT_MEDIUM),
                    italic && (shears || GetNumber(found.get(), FC_SLANT, 0) == FC_SLANT_ROMAN)};
}

std::optional<FontFile> FindFontWithCharacter(char32_t code) {
    const std::unique_ptr<FcCharSet, Destroy> wanted(FcCharSetCreate());
    FcCharSetAddChar(wanted.get(), code);
    const Pattern pattern = MakePattern();
    FcPatternAddCharSet(pattern.get(), FC_CHARSET, wanted.get());
    const Pattern found = Match(pattern.get());
    const char *path = found ? GetText(found.get(), FC_FILE) : nullptr;
    FcCharSet *characters = nullptr;
    if (!path || FcPatternGetCharSet(found.get(), FC_CHARSET, 0, &characters) != FcResultMatch) return {};
    if (!FcCharSetHasChar(characters, code)) return {};
    return FontFile{path, GetNumber(found.get(), FC_INDEX, 0)};
}

void ChooseRegularWeight(FT_Face face) {
    constexpr FT_Fixed kRegular = 400 << 16;
    FT_MM_Var *font = nullptr;
    if (!face || FT_IS_NAMED_INSTANCE(face) || FT_Get_MM_Var(face, &font) != 0) return;
    std::vector<FT_Fixed> values;
    for (const FT_Var_Axis &axis : std::span(font->axis, font->num_axis)) {
        const bool isWeight = axis.tag == FT_MAKE_TAG('w', 'g', 'h', 't') && axis.minimum <= axis.maximum;
        values.push_back(isWeight ? std::clamp(kRegular, axis.minimum, axis.maximum) : axis.def);
    }
    FT_Set_Var_Design_Coordinates(face, font->num_axis, values.data());
    FT_Done_MM_Var(GetFreeType(), font);
}

FT_Library GetFreeType() {
    static FT_Library library = nullptr;
    if (!library) FT_Init_FreeType(&library);
    return library;
}

} // namespace platform
