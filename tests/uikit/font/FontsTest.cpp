#include "engine/common/ByteWriter.h"
#include "tests/support/uikit/TextTest.h"
#include "uikit/font/Device.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/font/FontAtlasCache.h"
#include "uikit/font/FontFNT.h"
#include "uikit/font/FontFace.h"
#include "uikit/font/TextLayout.h"
#include "uikit/label/Label.h"
#include "uikit/label/LabelRich.h"

#include <dlfcn.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H

static int s_loadedLetters = 0;

// Replaces FreeType's function in this program, to count its calls.
FT_Error FT_Load_Glyph(FT_Face face, FT_UInt glyph, FT_Int32 flags) {
    static const auto load = reinterpret_cast<decltype(&FT_Load_Glyph)>(dlsym(RTLD_NEXT, "FT_Load_Glyph"));
    ++s_loadedLetters;
    return load(face, glyph, flags);
}

namespace cocos2d {
namespace {

using Fonts = TextTest;
using enum TextHAlignment;

// Lays out text in cells of 10 x 10. Returns the rows as text, with '.' for spaces and empty cells.
std::u16string layOut(std::u16string_view text, TextBox box) {
    std::vector<TextCell> cells;
    for (const char16_t code : text) cells.push_back({code, 10});
    box.lineHeight = 10;
    const Size size = layOutText(cells, box);
    std::vector rows(size_t(size.height / 10), std::u16string(size_t(size.width / 10), '.'));
    for (const TextCell &cell : cells)
        if (cell.code > ' ' && !cell.isHidden) rows.at(size_t(cell.pen.y / 10)).at(size_t(cell.pen.x / 10)) = cell.code;
    std::u16string picture;
    for (const std::u16string &row : rows) picture += row + u'|';
    return picture;
}

TEST(TextLayout, BreaksAndAligns) {
    const struct {
        std::u16string_view text;
        TextBox box;
        std::u16string_view picture;
    } cases[] = {
        {u"ab c ", {}, u"ab.c.|"},
        {u"\nab\n\nc\n", {}, u"..|ab|..|c.|..|"},
        {u"ab cd ef", {.maxLineWidth = 50}, u"ab.cd|ef...|"},
        {u"ab   cd", {.maxLineWidth = 40}, u"ab|cd|"},
        {u"ab   \ncd", {.maxLineWidth = 20}, u"ab|cd|"},
        {u"a bcdefg h", {.maxLineWidth = 40}, u"a...|bcde|fg.h|"},
        {u"abc", {.maxLineWidth = 1}, u"a|b|c|"},
        {u"ab-cd-efg hi", {.maxLineWidth = 70}, u"ab-cd-|efg.hi|"},
        {u"a bc-de fg", {.maxLineWidth = 50}, u"a....|bc-de|fg...|"},
        {u"-1--2:-)ab-c", {.maxLineWidth = 40}, u"-1--|2:-)|ab-c|"},
        {u"a 中文字bc", {.maxLineWidth = 40}, u"a.中文|字bc.|"},
        {u"中文abc", {.maxLineWidth = 40}, u"中文.|abc|"},
        {u"中文字。”中「文」字", {.maxLineWidth = 40}, u"中文..|字。”中|「文」字|"},
        {u"中ab，cd", {.maxLineWidth = 30}, u"中..|ab，|cd.|"},
        {u"。。。。。", {.maxLineWidth = 20}, u"。。|。。|。.|"},
        {u"攻撃50％アップ", {.maxLineWidth = 40}, u"攻撃..|50％ア|ップ..|"},
        {u"中中中￥500", {.maxLineWidth = 40}, u"中中中.|￥500|"},
        {u"中中500￥", {.maxLineWidth = 50}, u"中中..|500￥|"},
        {u"Do\u00adnau\u00addampf", {.maxLineWidth = 70}, u"Donau\u00ad|dampf.|"},
        {u"Do\u00adnau\u00addampf", {.maxLineWidth = 50}, u"Do\u00ad..|nau\u00ad.|dampf|"},
        {u"ab\u00adcd\u00ad", {}, u"abcd|"},
        {u"abc d", {.horizontal = RIGHT}, u"abc.d|"},
        {u"abc d", {.dimensions = {30, 0}, .maxLineWidth = 10, .horizontal = CENTER}, u"abc|.d.|"},
        {u"ab cd", {.dimensions = {30, 30}, .horizontal = RIGHT, .vertical = TextVAlignment::BOTTOM}, u"...|.ab|.cd|"},
        {u"a", {.dimensions = {NAN, 30}, .vertical = TextVAlignment::CENTER}, u".|a|.|"},
    };
    for (const auto &[text, box, picture] : cases) EXPECT_EQ(layOut(text, box), std::u16string(picture));
}

TEST_F(Fonts, TrueTypeFontsAreFilesFamiliesOrTheDefault) {
    std::string path;
    ASSERT_TRUE(FileUtils::getInstance()->getFontPathByName(kSans, path));
    std::filesystem::copy_file(path, "own.ttf");
    folder.Write("cut.ttf", folder.Read("own.ttf").substr(0, 300));
    std::string today = folder.Read("own.ttf"); // newer fonts have no "kern" table: they store kerning in "GPOS"
    today.replace(today.find("kern"), 4, "kerm");
    folder.Write("today.ttf", today);
    for (const std::string &name : {path, std::string("own.ttf"), std::string(kSans), std::string("today.ttf")}) {
        const RefPtr font = FontFreeType::get(name, 20);
        ASSERT_TRUE(font) << name;
        EXPECT_EQ(std::tuple(font->getFontMaxHeight(), font->getFontAscender(), font->getKerning('A', 'V')),
                  std::tuple(23, 19, -1));
    }
    // Symbol fonts of Windows have no Unicode table.
    std::string symbols = folder.Read("own.ttf");
    kivo::common::ByteReader reader(symbols.data(), symbols.size(), kivo::common::ByteOrder::Big);
    reader.Seek(symbols.find("cmap") + 8);
    for (size_t map = reader.Read<uint32_t>() + 4, last = map + 4 * 8; map <= last; map += 8)
        symbols.replace(map, 4, std::string("\0\3\0\0", 4));
    folder.Write("symbols.ttf", symbols);
    const RefPtr symbolFont = FontFreeType::get("symbols.ttf", 20);
    EXPECT_EQ(symbolFont->findFontFor('A'), symbolFont.get());

    EXPECT_TRUE(FontFreeType::get("", 20));
    for (const char *name : {"dejavu sans", "WenQuanYi Micro Hei", "文泉驿微米黑"}) // families can have several names
        EXPECT_TRUE(FontFreeType::get(name, 20)) << name;
    EXPECT_TRUE(log.empty());
    EXPECT_FALSE(FontFreeType::get("cut.ttf", 20) || FontFreeType::get("none.ttf", 20) ||
                 FontFreeType::get("No Such Family", 20));
    EXPECT_EQ(std::pair(logged("is broken"), logged("is missing")), std::pair(1l, 2l));
}

// Turns a font into one with weights from 200 on, which begins with the lightest. All letters look the same in each
// weight, but the kerning of each letter grows from 0 to 700.
std::string withWeights(std::string font, uint16_t glyphCount, uint16_t heaviest) {
    using kivo::common::ByteOrder, kivo::common::ByteWriter;
    const auto write = [](std::initializer_list<uint16_t> numbers) {
        ByteWriter table(ByteOrder::Big);
        for (const uint16_t number : numbers) table.Write<uint16_t>(number);
        return table;
    };
    ByteWriter axes = write({1, 0, 16, 2, 1, 20, 0, 8}), shapes = write({1, 0, 1, 0, 0, 20, glyphCount});
    axes.WriteText("wght");
    for (const uint16_t weight : {uint16_t(200), uint16_t(200), heaviest}) axes.Write<uint32_t>(weight << 16);
    axes.WriteZeros(4);
    shapes.WriteZeros(6 + 2 * (glyphCount + size_t(1)));
    const auto last = uint16_t(glyphCount - 1);
    const ByteWriter kerning =
        write({1, 0,      10,     30, 44,                                  // where the lists begin
               1, 0x4446, 0x4C54, 8,  4,  0,    0, 0xFFFF, 1,    0,        // scripts: "DFLT"
               1, 0x6B65, 0x726E, 8,  0,  1,    0,                         // features: "kern"
               1, 4,      1,      0,  1,  8,    1, 16,     0x44, 0, 10, 0, // lookups: a change of all advances
               0, 0x8000, 2,      1,  0,  last, 0});
    const ByteWriter changes = write({1, 3, 0,  0, 0,  0,  0, 0, 18,                 // where the changes begin
                                      1, 0, 12, 1, 0,  22, 1, 1, 0,  0x4000, 0x4000, // for which weights
                                      1, 1, 1,  0, 700});
    for (const auto &[old, name, table] : {std::tuple("FFTM", "fvar", &std::as_const(axes)),
                                           {"GSUB", "gvar", &shapes},
                                           {"GPOS", "GPOS", &kerning},
                                           {"GDEF", "GDEF", &changes}}) {
        ByteWriter place(ByteOrder::Big);
        place.Write<uint32_t>(uint32_t(font.size()));
        place.Write<uint32_t>(uint32_t(table->Size()));
        const size_t entry = font.find(old);
        font.replace(entry, 4, name).replace(entry + 8, 8, place.Bytes());
        font += table->Bytes();
    }
    auto *entries = reinterpret_cast<std::array<char, 16> *>(&font[12]); // sorted by name
    std::sort(entries, entries + font[5]);
    return font;
}

TEST_F(Fonts, FilesWithSeveralWeightsAreRegular) {
    std::string path;
    ASSERT_TRUE(FileUtils::getInstance()->getFontPathByName(kSans, path));
    std::filesystem::copy_file(path, "plain.ttf");
    const auto glyphCount = uint16_t(FontFace::open("plain.ttf")->get()->num_glyphs);
    for (const auto &[heaviest, expected, kerning] : {std::tuple(900, 400, 2 * 200), {300, 300, 2 * 700}}) {
        const std::string name = std::to_string(heaviest) + ".ttf";
        folder.Write(name, withWeights(folder.Read("plain.ttf"), glyphCount, uint16_t(heaviest)));
        const auto face = FontFace::open(name);
        FT_Fixed weight = 0;
        EXPECT_EQ(FT_Get_Var_Design_Coordinates(face->get(), 1, &weight), 0);
        EXPECT_EQ(weight >> 16, expected);
        EXPECT_EQ(face->getKerning('A', 'V'), kerning);
    }
}

TEST_F(Fonts, AMissingLetterComesFromTheSameFontInEveryOrder) {
    FontFace::purgeCachedData();
    const auto ideographs = FontFace::findWithCharacter(u'中'); // this font has quotation marks, too
    EXPECT_EQ(FontFace::findWithCharacter(u'“'), FontFace::open(""));
    EXPECT_EQ(FontFace::findWithCharacter(u'。'), ideographs);
}

TEST_F(Fonts, LogsEachCharacterThatNoFontHas) {
    for (const char *text : {"ก", "กข", "😀"}) Device::getTextureDataForText(text, {kSans, 20});
    EXPECT_EQ(logged("is not shown: add a font"), 2);
}

TEST_F(Fonts, BitmapFontsLoadLettersAndImages) {
    const RefPtr atlas = FontAtlasCache::getFontAtlasFNT(kBlocks);
    ASSERT_TRUE(atlas);
    EXPECT_EQ(FontAtlasCache::getFontAtlasFNT(kBlocks), atlas);
    EXPECT_FALSE(atlas->prepareLetterDefinitions(u"a"));
    atlas->undoPrepareLetterDefinitions(u"b");
    atlas->purgeTexturesAtlas();
    FontLetterDefinition b;
    EXPECT_TRUE(atlas->getLetterDefinitionForChar('b', b));
    EXPECT_EQ(std::tuple(b.height, b.textureID, atlas->getTextureCount()), std::tuple(16, 1, 2));
    EXPECT_FALSE(atlas->getLetterDefinitionForChar('c', b) || b.validDefinition);

    for (const char *text : {"", "common lineHeight=9", "page id=0 file=fonts/second.png", "BMF\3",
                             "common lineHeight=9\npage id=0 file=none.png",
                             "common lineHeight=9\npage id=0 file=fonts/second.png\nchar id=1 x=99999999999"}) {
        folder.Write("bad.fnt", text);
        log.clear();
        EXPECT_FALSE(FontFNT::create("bad.fnt")) << text;
        EXPECT_EQ(logged("the font \"bad.fnt\""), 1) << text;
    }
}

Rect findInk(const TextPicture &picture) {
    std::optional<Rect> ink;
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            const Rect pixel(float(x), float(y), 1, 1);
            if (picture.at(x, y).a) ink = pixel.unionWithRect(ink.value_or(pixel));
        }
    return ink.value_or(Rect::ZERO);
}

TEST_F(Fonts, SystemFontsDrawWhiteTextInABox) {
    const TextPicture bare = Device::getTextureDataForText("H", {kSans, 20});
    EXPECT_EQ(std::pair(bare.width, bare.height), std::pair(15, 23));
    EXPECT_EQ(findInk(bare).getMaxY(), 19); // the baseline
    EXPECT_TRUE(std::ranges::all_of(bare.pixels, [](Color4B pixel) { return pixel.toColor3B() == Color3B::WHITE; }));
    const TextPicture boxed = Device::getTextureDataForText("H", {kSans, 20, RIGHT, TextVAlignment::CENTER, {45, 43}});
    EXPECT_EQ(findInk(boxed), Rect(findInk(bare).origin + Vec2{30, 10}, findInk(bare).size));
    EXPECT_EQ(findInk(Device::getTextureDataForText("HHH", {kSans, 20, LEFT, {}, {8, 15}})).getMaxX(), 8);
    EXPECT_GT(findInk(Device::getTextureDataForText("中", {"No Such Family", 20})).size.width, 10);
}

// Chromium has the same baselines.
TEST_F(Fonts, HalfOfTheLineGapIsAboveTheText) {
    std::string path;
    ASSERT_TRUE(FileUtils::getInstance()->getFontPathByName(kSans, path));
    std::string file = folder.Read(path);
    kivo::common::ByteReader reader(file.data(), file.size(), kivo::common::ByteOrder::Big);
    reader.Seek(file.find("hhea") + 8);
    uint8_t *lineGap = reinterpret_cast<uint8_t *>(&file[reader.Read<uint32_t>() + 8]);
    for (const auto &[gap, height, baseline] :
         {std::tuple(0, 37, 30), {67, 38, 30}, {205, 40, 31}, {410, 44, 33}, {-205, 34, 30}}) {
        kivo::common::StoreNumber(lineGap, int16_t(gap), kivo::common::ByteOrder::Big);
        const std::string name = "gap" + std::to_string(gap) + ".ttf";
        folder.Write(name, file);
        const TextPicture system = Device::getTextureDataForText("H", {name, 32});
        EXPECT_EQ(std::pair(system.height, int(findInk(system).getMaxY())), std::pair(height, baseline)) << gap;
        Label *label = Label::createWithTTF("H", name, 32);
        EXPECT_EQ(label->getContentSize().height, float(height)) << gap;
        EXPECT_EQ(label->getLetter(0)->getBoundingBox().getMinY(), float(height - baseline)) << gap;
    }
}

// The font's line height is smaller than its letters at some sizes.
TEST_F(Fonts, DrawsLettersThatExceedTheirLineCompletely) {
    int higher = 0, lower = 0;
    for (int size = 8; size < 33; ++size)
        for (const char *text : {"_", "gjy", "g\ng", "ẤN ĐỘ", "É", "Ấ\nẤg"}) {
            const auto draw = [&](const Size &box, TextVAlignment vertical = TextVAlignment::TOP) {
                return Device::getTextureDataForText(text, {kSans, size, LEFT, vertical, box});
            };
            const TextPicture bare = draw({});
            const float height = float(bare.height - bare.above - bare.below);
            EXPECT_EQ(findInk(bare), findInk(draw({0, 200}))) << text << size;
            EXPECT_EQ(findInk(bare), findInk(draw({0, height}))) << text << size;
            EXPECT_EQ(findInk(bare).size, findInk(draw({0, 200}, TextVAlignment::CENTER)).size) << text << size;
            const TextPicture lowBox = draw({0, height - 1});
            EXPECT_EQ(lowBox.above, bare.above) << text << size;
            EXPECT_LE(findInk(lowBox).getMaxY(), float(lowBox.above) + height - 1) << text << size;

            // The size of the label and the position of the baseline must not change.
            const Label &label = *Label::createWithSystemFont(text, kSans, float(size));
            EXPECT_EQ(label.getContentSize().height, height);
            EXPECT_EQ(LabelNew::create(text, kSans, float(size))->getContentSize(), label.getContentSize());
            higher += bare.above > 0;
            lower += bare.below > 0;
        }
    EXPECT_GT(higher, 0);
    EXPECT_GT(lower, 0);
}

TEST_F(Fonts, BoldnessIsProportionalToTheSize) {
    const auto getBoldness = [](int size) {
        float ink = 0;
        for (const Color4B pixel : Device::getTextureDataForText("Hamburgefonts", {kSans, size}).pixels) ink += pixel.a;
        return ink / float(size * size);
    };
    for (int size = 12; size < 40; ++size) EXPECT_NEAR(getBoldness(size) / getBoldness(size + 1), 1, 0.1) << size;
}

TEST_F(Fonts, ChangedTextReusesLoadedLetters) {
    Label &label = *Label::createWithSystemFont("", kSans, 20);
    LabelNew &plain = *LabelNew::create("", kSans, 20);
    LabelRich &rich = *LabelRich::create();
    const auto show = [&](const std::string &text) {
        label.setString(text), plain.setString(text), rich.setString(text);
        label.updateContent(), label.getLetterPositions();
    };
    const int atFirst = s_loadedLetters;
    show("0123456789 中");
    const int loaded = s_loadedLetters;
    EXPECT_GT(loaded, atFirst + 11);
    for (int i = 0; i < 1000; ++i) show(std::to_string(i) + " 中");
    EXPECT_EQ(s_loadedLetters, loaded);

    const TextPicture known = Device::getTextureDataForText("10中", {kSans, 20});
    Director::getInstance()->purgeCachedData();
    const TextPicture anew = Device::getTextureDataForText("10中", {kSans, 20});
    EXPECT_GT(s_loadedLetters, loaded);
    EXPECT_TRUE(std::ranges::equal(known.pixels, anew.pixels));
}

TEST_F(Fonts, RefusesInvalidOrTooLargeTexts) {
    EXPECT_TRUE(Device::getTextureDataForText("a\xff", {kSans, 20}).isEmpty());
    EXPECT_TRUE(Device::getTextureDataForText("a", {kSans, INT32_MAX}).isEmpty());
    EXPECT_TRUE(Device::getTextureDataForText("a", {kSans, 20, LEFT, {}, {65536, 65536}}).isEmpty());
    EXPECT_TRUE(Device::getTextureDataForText(std::string(1000, 'W'), {kSans, 20}).isEmpty());
    EXPECT_EQ(logged("too large for a texture"), 2);
}

} // namespace
} // namespace cocos2d
