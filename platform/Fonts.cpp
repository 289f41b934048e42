#include "platform/Fonts.h"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <memory>

namespace platform {

namespace {

struct Destroy {
    void operator()(FcPattern *pattern) const { FcPatternDestroy(pattern); }
    void operator()(FcObjectSet *objects) const { FcObjectSetDestroy(objects); }
    void operator()(FcFontSet *fonts) const { FcFontSetDestroy(fonts); }
};
using Pattern = std::unique_ptr<FcPattern, Destroy>;

Pattern MakePattern() {
    Pattern pattern(FcPatternCreate());
    FcPatternAddBool(pattern.get(), FC_SCALABLE, FcTrue);
    return pattern;
}

const char *GetText(const FcPattern *pattern, const char *object) {
    FcChar8 *text = nullptr;
    return FcPatternGetString(pattern, object, 0, &text) == FcResultMatch ? reinterpret_cast<const char *>(text)
                                                                          : nullptr;
}

} // namespace

std::vector<std::string> ListFontFamilies() {
    std::unique_ptr<FcObjectSet, Destroy> wanted(FcObjectSetBuild(FC_FAMILY, nullptr));
    std::unique_ptr<FcFontSet, Destroy> fonts(FcFontList(nullptr, MakePattern().get(), wanted.get()));
    std::vector<std::string> families;
    for (int i = 0; fonts && i < fonts->nfont; ++i)
        if (const char *family = GetText(fonts->fonts[i], FC_FAMILY)) families.push_back(family);
    std::sort(families.begin(), families.end());
    families.erase(std::unique(families.begin(), families.end()), families.end());
    return families;
}

std::optional<FontFile> FindFont(const std::string &family, bool bold, bool italic) {
    Pattern pattern = MakePattern();
    FcPatternAddString(pattern.get(), FC_FAMILY, reinterpret_cast<const FcChar8 *>(family.c_str()));
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    FcResult result;
    Pattern found(FcFontMatch(nullptr, pattern.get(), &result));
    const char *path = found ? GetText(found.get(), FC_FILE) : nullptr;
    if (!path) return {};
    int index = 0;
    FcPatternGetInteger(found.get(), FC_INDEX, 0, &index);
    return FontFile{path, index};
}

} // namespace platform
