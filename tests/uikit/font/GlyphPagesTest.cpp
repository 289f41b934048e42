#include "tests/support/uikit/TextTest.h"
#include "uikit/font/ColdCache.h"
#include "uikit/font/FontAtlas.h"
#include "uikit/font/FontAtlasCache.h"
#include "uikit/font/FontFreeType.h"

namespace cocos2d {
namespace {

using testing::Each;
using testing::ElementsAre;

struct GlyphPages : TextTest {
    GlyphPlacement place(GlyphPageSet &set, int lineHeight, int width, int height) {
        return set.placeGlyph(lineHeight, ink.data(), width, height).value();
    }
    static RefPtr<FontAtlas> getAtlas(const TTFConfig &config = {kSans, 20}) {
        return FontAtlasCache::getFontAtlasTTF(config);
    }
    // Returns the texture's content at the position of a letter, row by row.
    static std::vector<uint8_t> read(const FontAtlas &atlas, char16_t code, int texelSize = 1) {
        GlyphPageSet::flushAll();
        const GlyphPlacement at = atlas.findLetter(code)->placement.value();
        const auto &page = recordOf(atlas.getTexture(at.page));
        std::vector<uint8_t> texels;
        for (int y = at.y; y < at.y + at.height; ++y)
            std::copy_n(page.pixels.begin() + (y * page.width + at.x) * texelSize, at.width * texelSize,
                        std::back_inserter(texels));
        return texels;
    }
    static std::u16string listResident(const FontAtlas &atlas, std::u16string letters) {
        std::erase_if(letters, [&](char16_t code) { return !atlas.findLetter(code)->resident; });
        return letters;
    }

    const std::vector<uint8_t> ink = std::vector<uint8_t>(64 * 64, 255);
};

TEST_F(GlyphPages, CachesBecomeColdAfterSomeFramesAndKeepTheirData) {
    ColdCache cache(4);
    const uint8_t *bytes = cache.MakeHot();
    for (const auto state : {ColdCache::State::Hot, ColdCache::State::Hot, ColdCache::State::Cold}) {
        draw();
        cache.CheckCold(2);
        EXPECT_EQ(cache.GetState(), state);
    }
    EXPECT_EQ(cache.MakeHot(), bytes);
    EXPECT_EQ(cache.GetState(), ColdCache::State::Hot);
    cache.Allocate(-5);
    cache.MakeCold();
    EXPECT_TRUE(!cache.MakeHot() && cache.GetState() == ColdCache::State::Empty);
    EXPECT_THAT(log, ElementsAre("ColdCache malloc(-5) failed"));
}

TEST_F(GlyphPages, GlyphsFillRowsOfTheirSizeClass) {
    GlyphPageSet set(false, true);
    const GlyphPlacement first = place(set, 18, 10, 12), second = place(set, 18, 8, 14);
    EXPECT_EQ(first, (GlyphPlacement{0, 1013, 1004, 10, 12, 20}));
    EXPECT_EQ(second, (GlyphPlacement{0, 1004, 1004, 8, 14, 20}));
    EXPECT_EQ(place(set, 18, 9, 25), (GlyphPlacement{0, 1014, 976, 9, 25, 28}));
    set.releaseGlyph(first);
    set.releaseGlyph(second);
    EXPECT_EQ(place(set, 16, 4, 4).y, 1008);
}

TEST_F(GlyphPages, AddsAndRemovesPages) {
    g_kitSettings.sharedTextureSize = 32;
    GlyphPageSet set(false, true);
    EXPECT_FALSE(set.placeGlyph(8, ink.data(), 32, 8) || set.placeGlyph(33, ink.data(), 8, 8) ||
                 set.placeGlyph(INT32_MAX, ink.data(), 8, 8));
    EXPECT_EQ(set.getPageCount(), 1);
    const GlyphPlacement first = place(set, 32, 31, 31), second = place(set, 32, 31, 31);
    EXPECT_EQ(second.page, 1);
    set.releaseGlyph(first);
    EXPECT_EQ(set.getPageCount(), 2);
    set.releaseGlyph(second);
    EXPECT_EQ(set.getPageCount(), 1);
}

TEST_F(GlyphPages, UploadsChangedRowsOnce) {
    g_kitSettings.ttfFontCacheHotFrames = 1;
    const auto set = GlyphPageSet::get(true, true);
    auto &page = recordOf(set->getTexture(0));
    page.uploads.clear();
    const GlyphPlacement glyph = place(*set, 18, 10, 12);
    place(*set, 18, 8, 14);
    EXPECT_TRUE(page.uploads.empty());
    for (int frame = 0; frame < 3; ++frame) draw();
    EXPECT_THAT(page.uploads, ElementsAre("level 0 at 0,1004: 1024x14"));
    EXPECT_EQ(set->getPixelCopy(0)->GetState(), ColdCache::State::Cold);
    set->releaseGlyph(glyph);
    draw();
    EXPECT_EQ(std::ranges::count(page.pixels, 255), 8 * 14 * 2);

    g_kitSettings.ttfFontCacheHotFrames = 0;
    GlyphPageSet direct(false, true);
    const GlyphPlacement old = place(direct, 18, 10, 12);
    direct.releaseGlyph(old);
    EXPECT_EQ(place(direct, 18, 4, 4), (GlyphPlacement{0, 1019, 1004, 4, 4, 20}));
    // The new glyph has a clear border. Remains of the old glyph must not touch it.
    const auto &texels = recordOf(direct.getTexture(0)).pixels;
    for (int y = 1003; y < 1009; ++y)
        for (int x = 1018; x < 1024; ++x)
            EXPECT_EQ(texels[size_t(y * 1024 + x)], x > 1018 && x < 1023 && y > 1003 && y < 1008 ? 255 : 0);
}

TEST_F(GlyphPages, GlyphsHaveAnEmptyRowBelow) {
    GlyphPageSet set(false, true);
    const GlyphPlacement lower = place(set, 18, 10, 20), upper = place(set, 18, 10, 24);
    EXPECT_GT(lower.y, upper.y + upper.height);
}

TEST_F(GlyphPages, PagesAreDeletedWithTheDirector) {
    const std::weak_ptr page = getAtlas()->getTexture(0)->getHalTexture();
    EXPECT_FALSE(page.expired());
    Director::getInstance()->purge();
    EXPECT_TRUE(page.expired());
}

TEST_F(GlyphPages, LettersMatchTheBitmapsOfTheFont) {
    Director::getInstance()->setContentScaleFactor(2);
    const RefPtr atlas = getAtlas({kSans, 10}), other = getAtlas({"DejaVu Serif", 14});
    EXPECT_EQ(atlas->getTexture(0), other->getTexture(0));
    ASSERT_TRUE(atlas->prepareLetterDefinitions(u"g \xD800"));
    const RefPtr font = FontFreeType::get(kSans, 20);
    const GlyphBitmap glyph = font->getGlyphBitmap('g', 100);
    EXPECT_EQ(read(*atlas, 'g'), std::vector(glyph.pixels, glyph.pixels + glyph.width * glyph.height));

    FontLetterDefinition g, blank, half;
    atlas->getLetterDefinitionForChar('g', g);
    EXPECT_EQ(Rect(g.U, g.V, g.width, g.height),
              Rect(float(1023 - glyph.width) / 2, 500, float(glyph.width) / 2, 7.5f));
    EXPECT_EQ(std::tuple(g.offsetX, g.offsetY, g.xAdvance, g.clipBottom), std::tuple(1, 19 - 11, 13, 23 - 19 - 4));
    atlas->getLetterDefinitionForChar(' ', blank);
    atlas->getLetterDefinitionForChar(0xD800, half);
    EXPECT_TRUE(blank.validDefinition && blank.width == 0 && blank.xAdvance == 6 && !half.validDefinition);
}

TEST_F(GlyphPages, OutlinesHaveTwoChannelsAndScaledLettersAMargin) {
    const RefPtr outlined = getAtlas({.fontFilePath = kSans, .fontSize = 20, .outlineSize = 2});
    outlined->prepareLetterDefinitions(u"I");
    EXPECT_EQ(outlined->getCommonLineHeight(), 23 + 4);
    const std::vector<uint8_t> both = read(*outlined, 'I', 2);
    const auto middle = std::span(both).subspan(size_t(8 * 2 * outlined->findLetter('I')->placement->width));
    EXPECT_THAT(std::vector({middle[2], middle[3], middle[6], middle[7]}), ElementsAre(255, 0, 255, 255));
    for (const auto &[scale, width] : {std::pair(1.1f, 2), {1.5f, 3}, {0.2f, 1}}) {
        Director::getInstance()->setContentScaleFactor(scale);
        const RefPtr atlas = getAtlas({.fontFilePath = kSans, .fontSize = 20, .outlineSize = 2});
        EXPECT_EQ(atlas->getCommonLineHeight() - float(atlas->getFont()->getFontMaxHeight()), 2 * width) << scale;
    }
    Director::getInstance()->setContentScaleFactor(1);

    const RefPtr scaled = getAtlas({.fontFilePath = kSans, .distanceFieldEnabled = true});
    scaled->prepareLetterDefinitions(u"MWB");
    const std::vector<uint8_t> texels = read(*scaled, 'W');
    const FontLetterDefinition &letter = scaled->findLetter('W')->definition;
    const auto width = int(letter.width), height = int(letter.height);
    ASSERT_EQ(std::ssize(texels), width * height);
    int minX = width, maxX = 0, minY = height, maxY = 0;
    for (int i = 0; i < width * height; ++i)
        if (texels[size_t(i)]) {
            minX = std::min(minX, i % width), maxX = std::max(maxX, i % width);
            minY = std::min(minY, i / width), maxY = i / width;
        }
    EXPECT_THAT(std::vector({minX, minY, width - 1 - maxX, height - 1 - maxY}), Each(3));
}

TEST_F(GlyphPages, MissingLettersComeFromAnotherFont) {
    const RefPtr atlas = getAtlas();
    atlas->prepareLetterDefinitions(u"一");
    const FontLetterDefinition &letter = atlas->findLetter(u'一')->definition;
    const RefPtr own = FontFreeType::get(kSans, 20), other = FontFreeType::get("文泉驿微米黑", 20);
    const GlyphBitmap glyph = other->measureGlyph(u'一');
    EXPECT_GT(glyph.advance, 10);
    EXPECT_EQ(std::tuple(letter.offsetX, letter.offsetY, letter.xAdvance),
              std::tuple(glyph.left, own->getFontAscender() - glyph.top, glyph.advance));

    for (const float size : {1500.f, 1e9f, 0.f, NAN}) {
        const RefPtr huge = getAtlas({kSans, size});
        huge->prepareLetterDefinitions(u"W.中");
        for (const char16_t code : {u'W', u'.', u'中'}) EXPECT_FALSE(huge->findLetter(code)->placement) << size;
        EXPECT_EQ(huge->getTextureCount(), 1);
    }
    EXPECT_EQ(logged("at a size of 1500 do not fit into textures of"), 1);
    EXPECT_EQ(logged("do not fit into"), 2) << "a size of 0 has no letters";
}

TEST_F(GlyphPages, CountsTheUsesOfLetters) {
    const RefPtr atlas = getAtlas();
    atlas->prepareLetterDefinitions(u"aa");
    const FontAtlas::LetterEntry &a = *atlas->findLetter('a');
    const auto place = a.placement;
    atlas->undoPrepareLetterDefinitions(u"a");
    atlas->purgeTexturesAtlas();
    EXPECT_EQ(std::tuple(a.refCount, a.resident), std::tuple(1, true));
    atlas->undoPrepareLetterDefinitions(u"aaaz");
    atlas->prepareLetterDefinitions(u"a");
    atlas->purgeTexturesAtlas();
    EXPECT_EQ(std::tuple(a.refCount, a.useCount, a.placement), std::tuple(1, 2, place));

    atlas->undoPrepareLetterDefinitions(u"a");
    Director::getInstance()->purgeCachedData();
    EXPECT_FALSE(a.resident);
    atlas->prepareLetterDefinitions(u"Wa");
    EXPECT_TRUE(a.placement && a.placement != place && a.definition.U == float(a.placement->x));
}

TEST_F(GlyphPages, TrimmingKeepsTheMostUsedLetters) {
    const RefPtr atlas = getAtlas();
    const std::u16string all = u"abcdefghij";
    for (const std::u16string &text : {all, std::u16string(u"ch")}) {
        atlas->prepareLetterDefinitions(text);
        atlas->undoPrepareLetterDefinitions(text);
    }
    atlas->prepareLetterDefinitions(u"a");
    for (const auto &[ratio, left] : {std::pair(1.f, all), {-0.01f, all}, {NAN, all}, {0.2f, u"ach"}, {0.f, u"a"}}) {
        g_kitSettings.ttfLetterCacheRatio = ratio;
        draw();
        EXPECT_EQ(listResident(*atlas, all), left) << ratio;
    }
}

TEST_F(GlyphPages, CustomCollectionsStayUntilTheAtlasIsDeleted) {
    RefPtr atlas = getAtlas({kSans, 20, GlyphCollection::CUSTOM, "xy"});
    const RefPtr page(atlas->getTexture(0));
    atlas->purgeTexturesAtlas();
    EXPECT_EQ(listResident(*atlas, u"xy"), u"xy");
    draw();
    atlas = nullptr;
    draw();
    EXPECT_EQ(std::ranges::max(recordOf(page).pixels), 0);
}

} // namespace
} // namespace cocos2d
