#include "uikit/font/FontFNT.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/texture/TextureCache.h"

#include <charconv>

namespace cocos2d {

namespace {

constexpr std::string_view kBlanks = " \t\r";

// Up to the first of these characters, which goes too.
std::string_view takeUntil(std::string_view &text, std::string_view ends) {
    const std::string_view head = text.substr(0, text.find_first_of(ends));
    text.remove_prefix(std::min(head.size() + 1, text.size()));
    return head;
}

// A tag, then key=value; a value with blanks stands in quotes.
class Line {
public:
    explicit Line(std::string_view text) {
        auto skipBlanks = [&text] { text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size())); };
        skipBlanks();
        tag = takeUntil(text, kBlanks);
        for (skipBlanks(); !text.empty(); skipBlanks()) {
            const std::string_view key = takeUntil(text, "=");
            const bool isQuoted = text.starts_with('"');
            text.remove_prefix(isQuoted);
            _values.emplace(key, takeUntil(text, isQuoted ? "\"" : kBlanks));
        }
    }

    std::string_view getText(std::string_view key) const {
        const auto found = _values.find(key);
        return found == _values.end() ? "" : found->second;
    }
    // 0 when it is not there. A fraction is dropped.
    int getNumber(std::string_view key) {
        const std::string_view text = getText(key);
        int number = 0;
        if (!text.empty())
            isBroken |= std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc();
        return number;
    }

    std::string_view tag;
    bool isBroken = false;

private:
    std::map<std::string_view, std::string_view> _values;
};

bool isCode(int number) { return number >= 0 && number <= 0xFFFF; }

void readLine(Line &line, BMFontConfiguration &font) {
    auto number = [&line](std::string_view key) { return line.getNumber(key); };
    if (line.tag == "common") {
        font.lineHeight = number("lineHeight");
    } else if (line.tag == "page") {
        font.pages[number("id")] = line.getText("file");
    } else if (line.tag == "char" && isCode(number("id"))) {
        font.characters.push_back({number("id"), number("x"), number("y"), number("width"), number("height"),
                                   number("xoffset"), number("yoffset"), number("xadvance"), number("page")});
    } else if (line.tag == "kerning" && isCode(number("first")) && isCode(number("second"))) {
        font.kernings.push_back({number("first"), number("second"), number("amount")});
    }
}

} // namespace

std::optional<BMFontConfiguration> BMFontConfiguration::parse(std::string_view text) {
    if (constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF"; text.starts_with(kByteOrderMark))
        text.remove_prefix(kByteOrderMark.size());
    BMFontConfiguration font;
    while (!text.empty()) {
        Line line(takeUntil(text, "\n"));
        readLine(line, font);
        if (line.isBroken) return {};
    }
    if (font.lineHeight <= 0 || font.pages.empty()) return {};
    return font;
}

RefPtr<FontFNT> FontFNT::create(const std::string &fntFilePath) {
    auto refuse = [&](const char *reason) {
        logWithLevel(kLogError, "cocos2d: the font \"%s\" %s", fntFilePath.c_str(), reason);
        return nullptr;
    };
    FileUtils &files = *FileUtils::getInstance();
    if (!files.isFileExist(fntFilePath)) return refuse("is missing");
    auto configuration = BMFontConfiguration::parse(files.getStringFromFile(fntFilePath));
    if (!configuration) return refuse("is broken");

    const RefPtr font = makeRef<FontFNT>(std::move(*configuration));
    for (const auto &[id, file] : font->_configuration.pages) {
        const std::string path = FileUtils::fullPathFromRelativeFile(file, files.fullPathForFilename(fntFilePath));
        if (!(font->_textures[id] = Director::getInstance()->getTextureCache()->addImage(path)))
            return refuse("lacks a picture");
    }
    return font;
}

FontFNT::FontFNT(BMFontConfiguration configuration) : _configuration(std::move(configuration)) {
    for (const auto [first, second, amount] : _configuration.kernings)
        _kernings[makePairKey(char16_t(first), char16_t(second))] = amount;
}

FontFNT::~FontFNT() = default;

RefPtr<FontAtlas> FontFNT::createFontAtlas() {
    const RefPtr atlas = makeRef<FontAtlas>(*this);
    std::map<int, int> slots;
    for (const auto &[id, texture] : _textures) slots[id] = atlas->addTexture(*texture);
    for (const BMFontConfiguration::Character &character : _configuration.characters) {
        const auto slot = slots.find(character.page);
        if (slot == slots.end()) continue;
        const float scale = atlas->getScaleFactor();
        const Vec2 corner = atlas->getTexture(slot->second)->getPictureRect().origin;
        atlas->addLetterDefinition({.letteCharUTF16 = char16_t(character.id),
                                    .U = (corner.x + float(character.x)) / scale,
                                    .V = (corner.y + float(character.y)) / scale,
                                    .width = float(character.width) / scale,
                                    .height = float(character.height) / scale,
                                    .offsetX = float(character.xOffset),
                                    .offsetY = float(character.yOffset),
                                    .textureID = slot->second,
                                    .validDefinition = true,
                                    .xAdvance = character.xAdvance});
    }
    return atlas;
}

int FontFNT::getKerning(char16_t first, char16_t second) {
    const auto found = _kernings.find(makePairKey(first, second));
    return found == _kernings.end() ? 0 : found->second;
}

} // namespace cocos2d
