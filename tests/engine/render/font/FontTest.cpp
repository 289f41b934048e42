#include "engine/render/font/Font.h"

#include "engine/render/font/TextManager.h"
#include "engine/toolkit/font/FontManager.h"
#include "platform/Fonts.h"
#include "tests/engine/render/RendererRig.h"

namespace kivo::render {
namespace {

using foundation::Encoding;
using math3d::IntRect;

struct FontTest : testing::Test, RendererRig {
    // Lays out a string without drawing it.
    std::vector<TextQuad> LayOut(std::string_view text, const TextDraw &how = {}) {
        std::vector<TextQuad> quads(16);
        TextBatch batch{quads.data(), int32_t(quads.size())};
        renderer.SetTextBatch(&batch);
        font.DrawText(text, how, {});
        renderer.ResetTextBatch();
        quads.resize(size_t(batch.count));
        return quads;
    }
    static TextPoint Between(const TextQuad &from, const TextQuad &to) {
        return {to.corners[0].x - from.corners[0].x, to.corners[0].y - from.corners[0].y};
    }

    // 12 points are 16 pixels. Each character of this font is 10 pixels wide.
    const FontPtr held = renderer.CreateFont("mono", "DejaVu Sans Mono", 12, true);
    Font &font = static_cast<Font &>(*held);
};

TEST_F(FontTest, PagesFillRowsOfGlyphs) {
    GlyphPage page;
    EXPECT_EQ(page.Allocate(12, 14, {})->GetRect(), (IntRect{2, 2, 12, 14}));
    EXPECT_EQ(page.Allocate(12, 10, {})->GetRect(), (IntRect{14, 2, 24, 10}));
    EXPECT_EQ(page.Allocate(231, 5, {})->GetRect(), (IntRect{2, 16, 231, 19})) << "below the tallest";
    EXPECT_FALSE(page.Allocate(100, 236, {}));
    EXPECT_FALSE(page.Allocate(255, 5, {}));
    EXPECT_EQ(page.Allocate(23, 240, {})->GetRect(), (IntRect{233, 16, 254, 254})) << "the refusals changed nothing";
}

TEST_F(FontTest, PagesAreWhiteInEachFormat) {
    const std::pair<image::PixelFormat, std::vector<uint8_t>> cases[] = {{{}, {255, 255, 255, 128}},
                                                                         {image::PF_A8L8, {255, 128}}};
    for (const auto &[format, bytes] : cases) {
        GlyphPage page(format);
        const FontImage &image = *page.Allocate(3, 3, {});
        page.Blit(image, {1, 1, 0, 0, {128}});
        page.Upload();
        LockedPixels pixel;
        ASSERT_TRUE(image.GetTexture() && image.GetTexture()->Lock(pixel, true, 0, 0, &image.GetRect()));
        EXPECT_EQ(std::vector(pixel.data, pixel.data + bytes.size()), bytes);
        image.GetTexture()->Unlock();
    }
}

TEST_F(FontTest, TextUsesAdvancesSpacingAndLines) {
    const auto quads = LayOut("AA A\x1a"
                              "A\nA",
                              {.x = 7, .y = 9, .spacing = 3});
    ASSERT_EQ(quads.size(), 5u) << "a space has no pixels";
    EXPECT_EQ(Between(quads[0], quads[1]), (TextPoint{10, 0}));
    EXPECT_EQ(Between(quads[1], quads[2]), (TextPoint{23, 0}));
    EXPECT_EQ(Between(quads[2], quads[3]), (TextPoint{10, 0}));
    EXPECT_EQ(Between(quads[0], quads[4]), (TextPoint{0, font.GetLineSpacing(1)}));
    EXPECT_EQ(quads[0].corners[2].y, 9 + font.GetAscent(1)) << "it stands on the baseline";

    const auto scaled = LayOut("AA\nA", {.depth = 0.5f, .scaleX = 2, .scaleY = 3});
    EXPECT_EQ(Between(scaled[0], scaled[1]), (TextPoint{20, 0}));
    EXPECT_EQ(Between(scaled[0], scaled[2]), (TextPoint{0, font.GetLineSpacing(3)}));
    EXPECT_EQ(std::pair(scaled[0].corners[2].y, scaled[0].corners[2].z), std::pair(font.GetAscent(3), 0.5f));
    EXPECT_EQ(LayOut(std::string(17, 'A')).size(), 16u) << "a caller's batch does not overflow";
}

TEST_F(FontTest, MeasuredSizesMatchTheDrawnText) {
    EXPECT_EQ(font.GetTextWidth("ii i", 2, Encoding::Utf8), 80);
    font.SetItalic(true);
    EXPECT_GT(font.GetTextWidth("iW", 1, Encoding::Utf8), 20) << "the last one leans over its advance";
    EXPECT_EQ(font.GetTextWidth("iW", 1, Encoding::Utf8), LayOut("iW").back().corners[2].x);

    const struct {
        int32_t start;
        float width;
        int32_t end;
    } cases[] = {{0, 9, 0}, {0, 10, 1}, {1, 29, 3}, {1, 30, 4}, {0, 999, 4}, {2, 0, 2}, {7, 10, 7}, {-1, 10, -1}};
    for (const auto [start, width, end] : cases)
        EXPECT_EQ(font.FitChars("aébc", start, width, 1, Encoding::Utf8), end) << start << ", " << width;
    EXPECT_EQ(font.FitChars("abc", 1, 99, 1, Encoding(10)), 1);
}

TEST_F(FontTest, SupportsCharactersBeyond16Bits) {
    using namespace std::literals;
    const std::pair<std::string_view, Encoding> cases[] = {{"a\xF0\x9F\x98\x80z", Encoding::Utf8},
                                                           {"a\0\x3D\xD8\x00\xDEz\0"sv, Encoding::Utf16},
                                                           {"a\0\0\0\0\xF6\1\0z\0\0\0"sv, Encoding::Ucs4}};
    for (const auto &[text, encoding] : cases) {
        const auto quads = LayOut(text, {.encoding = encoding});
        ASSERT_EQ(quads.size(), 3u) << int(encoding);
        EXPECT_EQ(Between(quads[0], quads[2]).x, LayOut("a\xEF\xBF\xBDz")[2].corners[0].x - quads[0].corners[0].x);
    }
    EXPECT_TRUE(LayOut("a\xF0\x9F\x98z").empty()) << "is not valid";
}

TEST_F(FontTest, StrokeAndShadowExcludeEachOther) {
    const auto getBehind = [&] { return LayOut("A", {.color = 0x80ff0000}).at(0).corners[0].color; };
    font.SetStroke(false);
    EXPECT_FALSE(font.IsShadow()) << "that was no change";
    font.SetStroke(true);
    font.SetStrokeColor(0x4000ff00);
    EXPECT_EQ(getBehind(), 0x2000ff00u);
    font.SetStroke(false);
    EXPECT_TRUE(font.IsShadow());
    EXPECT_EQ(getBehind(), 0x80000000u);
    font.SetShadow(false);
    EXPECT_TRUE(font.IsStroke());
}

TEST_F(FontTest, KeepsGlyphsUntilTheStyleChanges) {
    const IntRect line = font.GetLineImage()->GetRect(), first = font.GetGlyph('A')->image->GetRect();
    EXPECT_EQ(line, (IntRect{2, 2, 10, 3}));
    font.SetAntiAlias(false);
    font.SetSize(12);
    font.GetGlyph('B');
    EXPECT_EQ(font.GetGlyph('A')->image->GetRect(), first);
    EXPECT_FALSE(font.GetGlyph('\n'));

    font.SetSize(100);
    for (char16_t code = 'A'; code <= 'Z'; ++code) ASSERT_TRUE(font.GetGlyph(code));
    EXPECT_GT(font.GetPageCount(), 2u);

    font.SetSize(400);
    for (int round = 0; round < 3; ++round) EXPECT_EQ(font.GetTextWidth("WM", 2, Encoding::Utf8), 0);
    EXPECT_EQ(font.GetPageCount(), 1u) << "a glyph that is too large opens no page";
    EXPECT_EQ(GetWarnings(), "[ERROR] Letters of the font \"mono\" at a size of 400 do not fit into its textures of "
                             "256 x 256 pixels\n")
        << "it is told once";
}

TEST_F(FontTest, CanScaleWithTheScreen) {
    const float height = font.GetHeight(1);
    font.SetDesignResolution({32, 32});
    EXPECT_EQ(font.GetHeight(1), height);
    font.SetScaleWithScreen(true);
    EXPECT_NEAR(font.GetHeight(1), 2 * height, 2);
}

TEST_F(FontTest, FindsAFamilyByAllItsNames) {
    for (const char *name : {"WenQuanYi Micro Hei", "文泉驿微米黑"}) EXPECT_EQ(ResolveFontFamily(name), name);
}

TEST_F(FontTest, FindsAFamilyThatTheGameAdds) {
    EXPECT_EQ(ResolveFontFamily("dejavu sans"), "黑体");
    // The same font, with a name that no system font has.
    std::string file = folder.Read(platform::FindFont("DejaVu Sans Mono", false, false)->path);
    const std::pair<std::string, std::string> names[] = {{"Mono", "Momo"}, {{"M\0o\0n\0o", 7}, {"M\0o\0m\0o", 7}}};
    for (const auto &[from, to] : names)
        for (size_t at; (at = file.find(from)) != file.npos;) file.replace(at, from.size(), to);
    folder.Write("own.ttf", file);
    EXPECT_EQ(ResolveFontFamily("DejaVu Sans Momo"), "黑体");

    toolkit::FontManager::Instance().Enable(true);
    ASSERT_EQ(toolkit::FontManager::Instance().AddFontFile((folder.Path() / "own.ttf").c_str()), 1);
    EXPECT_EQ(renderer.CreateFont("own", "DejaVu Sans Momo", 12, true)->GetTextWidth("ii", 1, Encoding::Utf8), 20);
    toolkit::FontManager::Instance().Enable(false);
}

} // namespace
} // namespace kivo::render
