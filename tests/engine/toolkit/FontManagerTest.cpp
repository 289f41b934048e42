#include "engine/toolkit/font/FontManager.h"
#include "engine/toolkit/font/FreeTypeFont.h"
#include "engine/toolkit/font/Win32FontContext.h"
#include "platform/Fonts.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>
#include <numeric>

using namespace kivo;
using namespace kivo::tests;
using namespace kivo::toolkit;

namespace {

constexpr const char *kFamily = "DejaVu Sans"; // comes with the system's font configuration

class Fonts : public testing::Test {
protected:
    Fonts() { manager.Enable(true); }
    ~Fonts() override {
        manager.SetCurrentFont(nullptr);
        manager.Enable(false);
    }

    // Copies a system font to a file with an unknown name.
    void Copy(const char *name, bool bold) {
        std::filesystem::copy_file(platform::FindFont(kFamily, bold, false)->path, folder.Path() / name);
    }
    static uint32_t TypeOf(const std::shared_ptr<KivoFont> &font) { return font ? font->GetTypeId() : 0; }

    CapturedLog log;
    TempFolder folder;
    FontManager &manager = FontManager::Instance();
};

int Ink(const FontGlyph &glyph) { return std::accumulate(glyph.pixels.begin(), glyph.pixels.end(), 0); }

} // namespace

TEST_F(Fonts, FilesAddFamiliesAndStyles) {
    Copy("one.ttf", false);
    folder.Write("noise.ttf", std::string(5000, 'x'));
    EXPECT_EQ(TypeOf(manager.CreateFont({.family = kFamily})), Win32SystemFont::kTypeId);
    EXPECT_EQ(manager.AddFontFile("noise.ttf"), 0);
    EXPECT_EQ(manager.AddFontFile("missing.ttf"), 0);
    EXPECT_TRUE(log.Has("ERROR!!! file missing.ttf not found"));
    EXPECT_EQ(manager.AddFontFile(".\\one.ttf"), 1);
    EXPECT_EQ(manager.AddFontFile("one.ttf"), 0); // a font with this style already exists

    auto regular = manager.CreateFont({.family = kFamily, .size = 20, .bold = true});
    ASSERT_EQ(TypeOf(regular), FreeTypeFont::kTypeId);
    EXPECT_FALSE(regular->GetParam().bold); // the nearest style that exists
    Copy("two.ttf", true);
    EXPECT_EQ(manager.AddFontFile("two.ttf"), 1);
    auto bold = manager.CreateFont({.family = kFamily, .size = 20, .bold = true});
    EXPECT_TRUE(bold->GetParam().bold);
    EXPECT_GT(bold->GetAscent(), 15);
    EXPECT_LT(bold->GetDescent(), 0);
    auto big = manager.CreateFontLike(bold, 40);
    EXPECT_NEAR(big->GetHeight(), 2 * bold->GetHeight(), 2);

    manager.Enable(false);
    EXPECT_EQ(manager.AddFontFile("one.ttf"), 0);
    EXPECT_EQ(manager.CreateFontLike(bold, 40), nullptr);
    EXPECT_FALSE(manager.SetCurrentFont(bold));
    EXPECT_TRUE(bold->Init(bold->GetParam())); // existing fonts still work
}

TEST_F(Fonts, DrawsCharacters) {
    Copy("one.ttf", false);
    manager.AddFontFile("one.ttf");
    EXPECT_EQ(manager.GetGlyph('A', 65), nullptr);
    EXPECT_TRUE(manager.SetCurrentFont(manager.CreateFont({.family = kFamily, .size = 32})));
    auto letter = manager.GetGlyph('A', 2);
    ASSERT_NE(letter, nullptr);
    EXPECT_EQ(letter->levels, 256);
    EXPECT_EQ(letter->pixels.size(), size_t(letter->pitch * letter->rows));
    EXPECT_NEAR(letter->rows, 23, 2); // capitals are about 0.73 of the size
    EXPECT_EQ(letter->top, letter->rows);
    EXPECT_GT(Ink(*letter), 255 * 50);
    // The font has no Chinese characters, so it shows a star.
    EXPECT_EQ(manager.GetGlyph(0x4E00, 65)->pixels, manager.GetGlyph('*', 65)->pixels);
}

TEST_F(Fonts, SystemFontsHaveTheirOwnGrayLevels) {
    auto &context = Win32FontContext::Instance();
    EXPECT_EQ(context.GetGlyph('A', 65), nullptr); // none is selected
    EXPECT_THAT(manager.GetFontNames(), testing::Contains(kFamily));
    auto font = manager.CreateFont({.family = kFamily, .size = 12});
    ASSERT_EQ(TypeOf(font), Win32SystemFont::kTypeId);
    EXPECT_NEAR(font->GetHeight(), 19, 2); // 12 points are 16 pixels
    EXPECT_TRUE(manager.SetCurrentFont(font));
    EXPECT_EQ(context.GetSelectedFont(), font);
    for (auto [wanted, levels] : {std::pair(2, 5), {5, 5}, {6, 17}, {17, 17}, {18, 65}, {65, 65}}) {
        auto glyph = manager.GetGlyph('M', wanted);
        EXPECT_EQ(glyph->levels, levels);
        EXPECT_EQ(glyph->pitch % 4, 0);
        EXPECT_EQ(*std::max_element(glyph->pixels.begin(), glyph->pixels.end()), levels - 1);
    }
    EXPECT_NE(manager.CreateFont({.family = "No Such Family"}), nullptr);
    EXPECT_NE(manager.CreateFont({.family = std::string(1 << 20, '\xC3')}), nullptr); // must not take longer
}

TEST_F(Fonts, MissingCharactersComeFromAnotherFont) {
    auto &context = Win32FontContext::Instance();
    auto draw = [&](const char *family, char16_t character, bool bold = false, bool italic = false) {
        context.SelectFont(context.CreateFont({.family = family, .size = 24, .italic = italic, .bold = bold}));
        return context.GetGlyph(character, 65);
    };
    for (const auto &[bold, italic] : {std::pair(false, false), {true, false}, {false, true}, {true, true}})
        EXPECT_EQ(draw(kFamily, u'中', bold, italic)->pixels, draw("WenQuanYi Micro Hei", u'中', bold, italic)->pixels);
    EXPECT_NE(draw(kFamily, u'中')->pixels, draw(kFamily, u'文')->pixels);
    EXPECT_EQ(draw(kFamily, 0xFFFE)->pixels, draw(kFamily, 0xFFFF)->pixels); // characters that no font contains
    context.SelectFont(nullptr);
}

TEST_F(Fonts, DefaultFontHasChineseCharactersInAllStyles) {
    auto &context = Win32FontContext::Instance();
    auto draw = [&](char16_t character, bool bold, bool italic) {
        context.SelectFont(
            context.CreateFont({.family = GetDefaultFontName(), .size = 24, .italic = italic, .bold = bold}));
        return context.GetGlyph(character, 65);
    };
    auto ink = [](const auto &glyph) { return std::accumulate(glyph->pixels.begin(), glyph->pixels.end(), 0); };
    const auto plain = draw(u'中', false, false);
    EXPECT_NE(plain->pixels, draw(u'文', false, false)->pixels);
    EXPECT_GT(ink(draw(u'中', true, false)), ink(plain) * 1.2);
    EXPECT_GT(draw(u'中', false, true)->width, plain->width);
    context.SelectFont(nullptr);
}
