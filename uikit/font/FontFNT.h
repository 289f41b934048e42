#pragma once

#include "uikit/font/Font.h"

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace cocos2d {

class Texture2D;

// The content of a ".fnt" file (docs/formats.md), in pixels.
struct BMFontConfiguration {
    struct Character {
        int id, x, y, width, height, xOffset, yOffset, xAdvance, page;
    };
    struct Kerning {
        int first, second, amount;
    };

    // Returns nothing if there is no line height or page, or if a value is not a number. Characters and pairs beyond
    // U+FFFF are left out. Errors are logged with the name `file`.
    static std::optional<BMFontConfiguration> parse(std::string_view text, const std::string &file);

    int lineHeight = 0;
    std::map<int, std::string> pages;
    std::vector<Character> characters;
    std::vector<Kerning> kernings;
};

// A bitmap font. Its letters are rectangles in pictures that are stored next to the font file.
class FontFNT : public Font {
public:
    // Logs an error and returns null if the file or one of its pictures is missing or broken.
    static RefPtr<FontFNT> create(const std::string &fntFilePath);
    explicit FontFNT(BMFontConfiguration configuration);
    ~FontFNT() override;

    RefPtr<FontAtlas> createFontAtlas() override;
    int getFontMaxHeight() const override { return _configuration.lineHeight; }
    int getKerning(char16_t first, char16_t second) override;

private:
    const BMFontConfiguration _configuration;
    std::map<int, RefPtr<Texture2D>> _textures; // by page id
    std::unordered_map<uint32_t, int> _kernings;
};

} // namespace cocos2d
