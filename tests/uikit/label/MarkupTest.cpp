#include "tests/support/uikit/KitTest.h"
#include "uikit/base/StringUtils.h"
#include "uikit/label/RichLayout.h"

namespace cocos2d::RichDetail {
namespace {

using StringUtils::format;

// Returns plain characters unchanged, and everything else in brackets. Leaves out the initial color, 0x010203.
std::string describe(std::u16string_view text, Dialect dialect) {
    Pen pen;
    const Markup markup = parseMarkup(text, dialect, {1, 2, 3}, pen);
    std::string spelled;
    for (const Atom &atom : std::span(markup.atoms).subspan(1)) {
        if (atom.kind == AtomKind::Char) spelled += format(atom.code < 0x80 ? "%c" : "[u%x]", atom.code);
        if (atom.kind == AtomKind::Color) spelled += format("[%02x%02x%02x]", atom.color.r, atom.color.g, atom.color.b);
        if (atom.kind == AtomKind::EventStart)
            spelled += format("[%d ", atom.eventNumber) + markup.getEventName(atom) + "]";
        if (atom.kind == AtomKind::EventEnd) spelled += "[end]";
        if (atom.kind == AtomKind::EOL) spelled += "[line]";
        if (atom.kind != AtomKind::Image) continue;
        const Image &image = markup.images[size_t(atom.image)];
        spelled += "[" + image.name + (image.variant < 0 ? "]" : format(" to %d]", image.variant));
    }
    return spelled;
}

TEST(Markup, ParsesBothDialects) {
    const struct {
        std::u16string_view text;
        const char *inTexture, *inAtlas = inTexture;
    } cases[] = {
        {u"a##b#x#Ec#pd#", "a#bxcd"},
        {u"a\r\nb#rc#\n", "a\r[line]b[line]c[line]"},
        {u"#R#G#B#Y#W#K", "[ff0000][00ff00][0000ff][ffff00][ffffff][000000]"},
        {u"#U#O#P#D#n", "UOPD[ffffff]", "[800080][ffa500][ffc0cb][ffd700][010203]"},
        {u"#l#R#l#l", "[ffffff][ff0000][ffffff][ff0000]"},
        {u"#cFf8000#cFx#c#c12345678", "[ff8000][00000f]x[000000][123456]78"},
        {u"#5#05#1234", "[emote/5/00000.png][emote/5/00000.png][emote/123/00000.png]4"},
        {u"#3_1#3_x", "[emote/3/00000.png]_1[emote/3/00000.png]_x", "[emote/3/00000.png to 1][emote/3/00000.png]_x"},
        {u"#1234_5#3_", "[emote/123/00000.png]4_5[emote/3/00000.png]_"},
        {u"#E()a#e#E(#R)b", "[1 ]a[end][2 #R]b"},
        {u"#E(中é)#p(中.png)", "[1 -\xE9][-.png]", "[1 中\xE9][-.png]"},
        {u"a#E(to the end", "a[1 to the end]"},
        {u"#p(open", "[open]"},
        {u"\U0001F600", "[ud83d][ude00]"},
    };
    for (const auto &[text, inTexture, inAtlas] : cases) {
        EXPECT_EQ(describe(text, Dialect::Texture), inTexture);
        EXPECT_EQ(describe(text, Dialect::Atlas), inAtlas);
    }
}

TEST(Markup, ColorsContinueAfterAParseAndPalettesHaveNames) {
    RichColorDef palettes;
    EXPECT_TRUE(palettes.addColorDef("night", {0x000011}));
    EXPECT_FALSE(palettes.addColorDef("night"));
    EXPECT_EQ(palettes.getColorDef("day"), RichColorDef::kDefault);
    Pen pen{&palettes.getColorDef("night")};
    parseMarkup(u"#R", Dialect::Atlas, {}, pen);
    EXPECT_EQ(parseMarkup(u"#l", Dialect::Atlas, {}, pen).atoms[1].color, (Color3B{0, 0, 0x11}));
}

// Characters are 10 x 8, and start 3 below the top of the line. Images are 15 x 30.
Markup measure(std::u16string_view text) {
    Pen pen;
    Markup markup = parseMarkup(text, Dialect::Atlas, {}, pen);
    for (Atom &atom : markup.atoms) {
        if (atom.kind == AtomKind::Char) atom.size = {10, 8}, atom.glyphOffset = {0, 3};
        if (atom.kind == AtomKind::Image) atom.size = {15, 30};
        atom.isMissing = atom.code == '?';
    }
    return markup;
}

std::vector<Vec2> listPositions(const Markup &markup) {
    std::vector<Vec2> positions;
    for (const Atom &atom : markup.atoms)
        if (atom.size.width > 0 && !atom.isMissing) positions.push_back(atom.position);
    return positions;
}

TEST(RichLayout, PlacesLinesFromTheTopInATexture) {
    const struct {
        std::u16string_view text;
        Size box;
        Extent extent;
        std::vector<Vec2> positions;
    } cases[] = {
        {u"abc", {30.9f, 0}, {20, 24}, {{0, 12}, {10, 12}, {0, 24}}},
        {u"\na", {}, {10, 24}, {{0, 24}}},
        {u"ab", {5, 0}, {10, 36}, {{0, 24}, {0, 36}}},
        {u"a#1\nb", {0, 100}, {25, 42}, {{0, 30}, {10, 70}, {0, 42}}},
        {u"#1\na\n#1\nb", {0, 35}, {15, 84}, {{0, 5 + 12 + 30 + 12}, {0, 42}, {0, 12}, {0, 84}}},
    };
    for (const auto &[text, box, extent, positions] : cases) {
        Markup markup = measure(text);
        EXPECT_EQ(layOutForTexture(markup.atoms, 12, box), extent);
        EXPECT_EQ(listPositions(markup), positions);
    }
}

TEST(RichLayout, PlacesLinesFromTheBottomInAnAtlas) {
    const struct {
        std::u16string_view text;
        AtlasLines lines;
        Extent extent;
        std::vector<Vec2> positions;
    } cases[] = {
        {u"a?bc", {12.5f, {30, 0}}, {20, 24}, {{0, 21}, {10, 21}, {0, 9}}},
        {u"a#Rb", {12, {0, 50}, 2}, {28, 50}, {{2, 47}, {16, 47}}},
        {u"a#1", {12}, {25, 30}, {{0, 9}, {10, 29}}},
        {u"\na", {.lineHeight = 12, .spacing = 3, .extraLineHeight = 5}, {10, 35}, {{0, 10.5f}}},
    };
    for (const auto &[text, lines, extent, positions] : cases) {
        Markup markup = measure(text);
        EXPECT_EQ(layOutForAtlas(markup.atoms, lines), extent);
        EXPECT_EQ(listPositions(markup), positions);
    }
}

TEST(RichLayout, TapsInAnAtlasHitOnlyTheirLine) {
    Markup markup = measure(u"a\nb");
    for (Atom &atom : markup.atoms) atom.size.height = 12;
    layOutForAtlas(markup.atoms, {12});
    std::string hits;
    for (float y = 1; y < 24; y += 2) hits += char(hitInAtlas(markup.atoms, {5, y})->code);
    EXPECT_EQ(hits, "bbbbbbaaaaaa");
}

TEST(RichLayout, TapsBesideAShortLineHitALaterLineOnlyInAnAtlas) {
    Markup markup = measure(u"a\nbc#1");
    auto codeOf = [](const Atom *atom) { return atom ? char(atom->code) : '-'; };
    layOutForAtlas(markup.atoms, {12});
    std::string hits;
    for (const Vec2 point : {Vec2{5, 35}, {15, 35}, {10, 5}, {25, 5}, {5, 41}})
        hits += codeOf(hitInAtlas(markup.atoms, point));
    EXPECT_EQ(hits, "acb--");
    EXPECT_EQ(getEndOf(markup.atoms.back()), (Vec2{35, 29 + 30}));

    layOutForTexture(markup.atoms, 12, {});
    hits.clear();
    for (const Vec2 point : {Vec2{5, 4}, {15, 8}, {10, 42}, {5, 13}, {25, 40}})
        hits += codeOf(hitInTexture(markup.atoms, point));
    EXPECT_EQ(hits, "a-b--");
}

} // namespace
} // namespace cocos2d::RichDetail
