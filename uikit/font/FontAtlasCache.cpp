#include "uikit/font/FontAtlasCache.h"

#include "uikit/base/Director.h"
#include "uikit/base/StringUtils.h"
#include "uikit/file/FileUtils.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/font/FontCharMap.h"
#include "uikit/font/FontFNT.h"
#include "uikit/font/FontFace.h"
#include "uikit/font/FontFreeType.h"

namespace cocos2d {

namespace {

using StringUtils::format;

// Never destroyed, because an atlas may exist until the process ends.
std::map<std::string, FontAtlas *> &getAtlases() {
    static auto &atlases = *new std::map<std::string, FontAtlas *>;
    return atlases;
}

float getScaleFactor() { return Director::getInstance()->getContentScaleFactor(); }

// Layouts in different folders may use the same name for different files, so this returns the full path of a file.
std::string getFullName(const std::string &name) {
    FileUtils &files = *FileUtils::getInstance();
    if (std::string path; files.getFontPathByName(name, path) && path != name) return name; // an installed font
    return files.isFileExist(name) ? files.fullPathForFilename(name) : name;
}

RefPtr<FontAtlas> findOrMake(const std::string &name, auto makeFont) {
    const std::string key = format("%a ", getScaleFactor()) + name;
    if (const auto known = getAtlases().find(key); known != getAtlases().end()) return known->second;
    const auto font = makeFont();
    if (!font) return nullptr;
    const RefPtr<FontAtlas> atlas = font->createFontAtlas();
    getAtlases()[key] = atlas;
    return atlas;
}

std::u16string listGlyphs(const TTFConfig &config) {
    std::u16string glyphs;
    auto addRange = [&glyphs](char16_t first, char16_t last) {
        for (char16_t code = first; code <= last; ++code) glyphs += code;
    };
    if (config.glyphs == GlyphCollection::CUSTOM) StringUtils::UTF8ToUTF16(config.customGlyphs, glyphs);
    if (config.glyphs == GlyphCollection::NEHE || config.glyphs == GlyphCollection::ASCII) addRange(0x20, 0x7E);
    if (config.glyphs == GlyphCollection::ASCII) addRange(0xA1, 0xFF);
    return glyphs;
}

} // namespace

RefPtr<FontAtlas> FontAtlasCache::getFontAtlasTTF(const TTFConfig &config, bool glows) {
    const int outline = config.outlineSize > 0
                            ? std::max(1, truncateLength(std::round(float(config.outlineSize) * getScaleFactor())))
                            : 0;
    const FontStyle style{outline, config.distanceFieldEnabled && !outline, glows && !outline};
    const int size =
        truncateLength((style.distanceField ? kDistanceFieldFontSize : config.fontSize) * getScaleFactor());
    const std::string name = format("ttf %d %d %d %d ", size, outline, style.distanceField, style.glows);
    const RefPtr atlas = findOrMake(name + getFullName(config.fontFilePath),
                                    [&] { return FontFreeType::get(config.fontFilePath, size, style); });
    if (atlas) atlas->prepareLetterDefinitions(listGlyphs(config)); // these references are never released
    return atlas;
}

RefPtr<FontAtlas> FontAtlasCache::getFontAtlasFNT(const std::string &fontFileName) {
    return findOrMake("fnt " + getFullName(fontFileName), [&] { return FontFNT::create(fontFileName); });
}

RefPtr<FontAtlas> FontAtlasCache::getFontAtlasCharMap(Texture2D *texture, int itemWidth, int itemHeight,
                                                      int startCharMap) {
    return findOrMake(
        format("map %u %d %d %d", texture ? texture->getObjectId() : 0, itemWidth, itemHeight, startCharMap),
        [&] { return FontCharMap::create(texture, itemWidth, itemHeight, startCharMap); });
}

void FontAtlasCache::trimLetterCaches(float ratio) {
    for (const auto &[key, atlas] : getAtlases()) atlas->trimLetterCache(ratio);
}

void FontAtlasCache::purgeCachedData() {
    for (const auto &[key, atlas] : getAtlases()) atlas->purgeTexturesAtlas();
    FontFreeType::purgeCachedData();
    FontFace::purgeCachedData();
}

void FontAtlasCache::remove(const FontAtlas &atlas) {
    std::erase_if(getAtlases(), [&](const auto &entry) { return entry.second == &atlas; });
}

} // namespace cocos2d
