#include "uikit/font/FontFNT.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/file/KeyReader.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/texture/TextureCache.h"

#include <charconv>

namespace cocos2d {

namespace {

constexpr std::string_view kBlanks = " \t\r";
constexpr std::string_view kCountTags[] = {"chars", "kernings"}; // these give the number of lines that follow

// Returns the text before the first of these characters, and removes both from `text`.
std::string_view takeUntil(std::string_view &text, std::string_view ends) {
    const std::string_view head = text.substr(0, text.find_first_of(ends));
    text.remove_prefix(std::min(head.size() + 1, text.size()));
    return head;
}

// A tag, then key=value pairs. Values that contain blanks are in quotes.
struct Line {
    explicit Line(std::string_view text) {
        auto skipBlanks = [&text] { text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size())); };
        skipBlanks();
        tag = takeUntil(text, kBlanks);
        for (skipBlanks(); !text.empty(); skipBlanks()) {
            const std::string_view key = takeUntil(text, "=");
            const bool isQuoted = text.starts_with('"');
            text.remove_prefix(isQuoted);
            values.emplace(key, takeUntil(text, isQuoted ? "\"" : kBlanks));
        }
    }

    std::string_view tag;
    std::map<std::string_view, std::string_view> values;
};

bool isCode(int number) { return number >= 0 && number <= 0xFFFF; }

// Returns false if a value is not a number. A missing value is 0, and fractions are dropped.
bool readLine(const Line &line, const std::string &file, BMFontConfiguration &font) {
    bool isSound = true;
    KeyReader values(line.values, file);
    auto number = [&](const char *key) {
        const std::string_view text = values[key];
        int number = 0;
        if (text.empty() || std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc())
            return number;
        logWithLevel(kLogError, "cocos2d: %s: %s cannot be \"%s\"", file.c_str(), key, std::string(text).c_str());
        isSound = false;
        return 0;
    };
    if (line.tag == "common") {
        font.lineHeight = number("lineHeight");
    } else if (line.tag == "page") {
        font.pages[number("id")] = values["file"];
    } else if (line.tag == "char" && isCode(number("id"))) {
        font.characters.push_back({number("id"), number("x"), number("y"), number("width"), number("height"),
                                   number("xoffset"), number("yoffset"), number("xadvance"), number("page")});
    } else if (line.tag == "kerning" && isCode(number("first")) && isCode(number("second"))) {
        font.kernings.push_back({number("first"), number("second"), number("amount")});
    } else if (!std::ranges::count(kCountTags, line.tag)) {
        for (const char *known : {"common", "page", "char", "kerning"})
            if (kivo::sys::IsMisspelled(line.tag, known)) logMisspelling(line.tag, known, file);
    }
    return isSound;
}

} // namespace

std::optional<BMFontConfiguration> BMFontConfiguration::parse(std::string_view text, const std::string &file) {
    if (constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF"; text.starts_with(kByteOrderMark))
        text.remove_prefix(kByteOrderMark.size());
    BMFontConfiguration font;
    while (!text.empty())
        if (!readLine(Line(takeUntil(text, "\n")), file, font)) return {};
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
    auto configuration = BMFontConfiguration::parse(files.getStringFromFile(fntFilePath), fntFilePath);
    if (!configuration) return refuse("is broken");

    const RefPtr font = makeRef<FontFNT>(std::move(*configuration));
    for (const auto &[id, file] : font->_configuration.pages) {
        const std::string path = FileUtils::fullPathFromRelativeFile(file, files.fullPathForFilename(fntFilePath));
        if (!(font->_textures[id] = Director::getInstance()->getTextureCache()->addImage(path)))
            return refuse("has an image that cannot be loaded");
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
