#include "engine/kvimage/FormatTables.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/support/uikit/TextTest.h"
#include "uikit/label/LabelRich.h"
#include "uikit/label/TextFieldTTF.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/sprite/LabelAtlas.h"
#include "uikit/sprite/SpriteFrameCache.h"

// The pixels of labels are tested by the game tests/game/ui_text.

namespace cocos2d {
namespace {

using kivo::tests::PictureFile;
using testing::ElementsAre;

constexpr Color4B kRed{255, 0, 0, 255};

struct Labels : TextTest {
    Labels() {
        folder.Write("icon.png", PictureFile("rrr rrr"));
        for (int frame = 0; frame < 3; ++frame)
            SpriteFrameCache::getInstance()->addSpriteFrame(SpriteFrame::create("icon.png", {float(frame), 0, 1, 2}),
                                                            RichDetail::getEmoteFrameName(7, frame));
    }
    // With the anchor at 0, 0, the label's space is the same as world space.
    template <class T>
    T *show(T *label) {
        label->setAnchorPoint({});
        scene->addChild(label);
        return label;
    }
    Label *showBlocks(const std::string &text) { return show(Label::createWithBMFont(kBlocks, text)); }
    Label *showSans(const std::string &text, float size = 20) { return show(Label::createWithTTF(text, kSans, size)); }

    // Draws a frame. Calls `get` with the top left and bottom right vertex of each quad, and returns the results.
    auto listDrawn(auto get) {
        draw();
        std::vector<decltype(get(V3F_C4B_T2F(), V3F_C4B_T2F()))> list;
        for (const auto &each : renderer.draws) {
            const auto vertices = each.template getVertices<V3F_C4B_T2F>();
            for (size_t i = 0; i < vertices.size(); i += 6) {
                const auto [topLeft, bottomRight] = std::ranges::minmax(
                    std::span(vertices).subspan(i, 6), {}, [](auto &v) { return v.vertices.x - v.vertices.y; });
                list.push_back(get(topLeft, bottomRight));
            }
        }
        return list;
    }
    std::vector<Rect> listRects() {
        return listDrawn([](V3F_C4B_T2F tl, V3F_C4B_T2F br) {
            return Rect::fromEdges(tl.vertices.x, br.vertices.y, br.vertices.x, tl.vertices.y);
        });
    }
    std::vector<Color4B> listColors() {
        return listDrawn([](V3F_C4B_T2F tl, V3F_C4B_T2F) { return tl.colors; });
    }
    static int countOf(const FontAtlas *atlas, char16_t code) { return atlas->findLetter(code)->refCount; }
};

// --- Plain text

TEST_F(Labels, PlacesLettersByAdvanceKerningAndLineHeight) {
    Label *label = showBlocks("a?a\nab");
    EXPECT_EQ(label->getContentSize(), (Size{20, 40}));
    EXPECT_THAT(listRects(), ElementsAre(Rect(1, 26, 8, 8), Rect(11, 26, 8, 8), Rect(1, 6, 8, 8), Rect(9, 4, 8, 16)));
    EXPECT_EQ(listDrawn([](V3F_C4B_T2F tl, V3F_C4B_T2F br) {
                  return Rect::fromEdges(tl.texCoords.u, tl.texCoords.v, br.texCoords.u, br.texCoords.v);
              })[0],
              Rect(0.25f, 0.5f, 0.5f, 0.5f));
    EXPECT_EQ(label->getLastCharPosition(), (Vec2{17, 20}));

    label->setString("aa a");
    label->setAdditionalKerning(3);
    label->setLineHeight(15);
    label->setDimensions(30, 50);
    label->setHorizontalAlignment(TextHAlignment::RIGHT);
    label->setVerticalAlignment(TextVAlignment::BOTTOM);
    EXPECT_THAT(listRects(), ElementsAre(Rect(8, 16, 8, 8), Rect(21, 16, 8, 8), Rect(21, 1, 8, 8)));
    for (const char *nothing : {"", "a\xff"}) {
        label->setString(nothing);
        EXPECT_TRUE(listRects().empty() && label->getContentSize() == Size::ZERO);
    }
}

TEST_F(Labels, ATabIsAsWideAsFourSpaces) {
    const auto widthOf = [](Label *label) { return label->getContentSize().width; };
    EXPECT_EQ(widthOf(showSans("1\t2")), widthOf(showSans("1    2")));
    EXPECT_EQ(widthOf(Label::createWithSystemFont("1\t2", kSans, 20)),
              widthOf(Label::createWithSystemFont("1    2", kSans, 20)));
}

TEST_F(Labels, SystemTextMayExceedItsBox) {
    for (const auto &[text, above, below] : {std::tuple("H", 0, 0), {"ẤH", 1, 0}, {"Ấ_", 1, 1}}) {
        scene->removeAllChildren();
        const Size size = show(Label::createWithSystemFont(text, kSans, 20))->getContentSize();
        show(LabelNew::create(text, kSans, 20));
        const Rect whole(0, float(-below), size.width, size.height + float(above + below));
        EXPECT_THAT(listRects(), ElementsAre(whole, whole)) << text;
    }
}

TEST_F(Labels, SoftHyphensAreVisibleOnlyAtLineEnds) {
    const std::string text = "Donau\u00addampf\u00adschiff";
    Label *label = showSans(text), *plain = showSans("Donaudampf-");
    const float width = plain->getContentSize().width;
    EXPECT_EQ(label->getContentSize(), showSans("Donaudampfschiff")->getContentSize());
    EXPECT_FALSE(label->getLetter(5) || label->getLetter(11));
    label->setDimensions(width, 0);
    EXPECT_EQ(label->getContentSize().height, 2 * plain->getContentSize().height);
    EXPECT_FALSE(label->getLetter(5));
    ASSERT_TRUE(label->getLetter(11));
    EXPECT_EQ(label->getLetter(11)->getPositionX(), plain->getLetter(10)->getPositionX());
    EXPECT_LT(label->getLetter(12)->getPositionX(), 10);
    EXPECT_EQ(Label::createWithSystemFont(text, kSans, 20)->getContentSize(),
              Label::createWithSystemFont("Donaudampfschiff", kSans, 20)->getContentSize());

    label = showBlocks("ab\u00adab"); // the bitmap font has no soft hyphen and no hyphen
    EXPECT_EQ(label->getContentSize().width, showBlocks("abab")->getContentSize().width);
}

TEST_F(Labels, SupportsCompressedBlockFilesWithBorders) {
    const uint32_t format = kivo::image::ToGLInternalFormat(kivo::image::PF_DXT1);
    folder.Write("cells.cbk",
                 kivo::image::CompBlksFile{format, 0, {16, 16, 8, 8, 4, 4}, 0, std::string(128, 'x')}.Bytes());
    folder.Write("cells.fnt", kivo::tests::BitmapFontFile{4, {"cells.cbk"}, {{'c', 0, 4, 4, 4, 0, 0, 4, 0}}}.Bytes());
    show(Label::createWithBMFont("cells.fnt", "c"));
    show(Label::createWithCharMap("cells.cbk", 4, 4, 'a'))->setString("ce");
    show(LabelAtlas::create("ce", "cells.cbk", 4, 4, 'a'));
    const std::vector<Rect> sources = listDrawn([](V3F_C4B_T2F tl, V3F_C4B_T2F br) {
        return Rect::fromEdges(16 * tl.texCoords.u, 16 * tl.texCoords.v, 16 * br.texCoords.u, 16 * br.texCoords.v);
    });
    EXPECT_EQ(sources, std::vector(3, Rect(4, 8, 4, 4)));
}

TEST_F(Labels, FontSizesDoNotDependOnTheContentScale) {
    for (const float factor : {1.f, 2.f}) {
        Director::getInstance()->setContentScaleFactor(factor);
        Label *scaled = showSans("HH", 20);
        scaled->setTTFConfig({.fontFilePath = kSans, .fontSize = 20, .distanceFieldEnabled = true});
        for (Label *label : {showSans("HH"), scaled, Label::createWithSystemFont("HH", kSans, 20)}) {
            EXPECT_NEAR(label->getRealSize().width, 30, 0.5);
            EXPECT_NEAR(label->getBoundingBox().size.height, 23, 0.5);
        }
        Label *cells = Label::createWithCharMap("fonts/second.png", 4, 8, '0');
        cells->setString("078");
        EXPECT_EQ(cells->getContentSize(), (Size{8, 8} / factor));
        EXPECT_EQ(cells->getLetter(1)->getTextureRect(), Rect(Vec2{12, 8} / factor, Size{4, 8} / factor));
    }
}

TEST_F(Labels, MissingFontsCreateNoLabelAndChangeNone) {
    EXPECT_FALSE(Label::createWithTTF("a", "none.ttf", 9) || Label::createWithBMFont("none.fnt", "a") ||
                 Label::createWithCharMap("none.png", 1, 1, 0) || Label::createWithCharMap("icon.png", 0, 1, 0) ||
                 TextFieldTTF::create("a", "none.ttf", 9));
    EXPECT_EQ(logged("cocos2d: the font"), 5);
    Label *label = showBlocks("a");
    EXPECT_FALSE(label->setTTFConfig({"none.ttf"}));
    EXPECT_EQ(label->getLineHeight(), 20);

    Label::setDefaultFont("DejaVu Serif");
    EXPECT_EQ(Label::create()->getSystemFontName(), "DejaVu Serif");
    Label::setDefaultFont("");
    label->requestSystemFontRefresh();
    EXPECT_EQ(label->getLineHeight(), 0);
}

TEST_F(Labels, BatchesLabelsOfAllColorsAndFonts) {
    for (uint8_t i = 0; i < 100; ++i) {
        Label *label = showSans(std::to_string(i), float(10 + i % 4));
        label->setTextColor({i, 0, 200, 255});
        label->setPosition(i, i);
        if (i % 2) label->enableShadow();
    }
    draw();
    EXPECT_EQ(renderer.draws.size(), 1u);
}

TEST_F(Labels, MultipliesColorsAndDrawsShadowsBelow) {
    Label *label = showSans("a");
    label->setTextColor({255, 100, 0, 255});
    label->setColor({51, 255, 255});
    label->setOpacity(102);
    label->enableShadow({0, 0, 255, 100}, {3, -1});
    EXPECT_THAT(listColors(), ElementsAre(Color4B(0, 0, 255, 40), Color4B(51, 100, 0, 102)));
    const std::vector<Rect> rects = listRects();
    EXPECT_EQ(rects[0].origin - rects[1].origin, (Vec2{3, -1}));
}

TEST_F(Labels, DrawsOutlinesBeforeAllLettersUnlessFaded) {
    Label *label = showSans("ab");
    label->enableOutline(kRed, 0);
    EXPECT_EQ(label->getOutlineSize(), 0);
    label->enableOutline(kRed);
    EXPECT_EQ(label->getOutlineSize(), 1);
    label->enableOutline(kRed, 2);
    label->enableOutline(kRed);
    EXPECT_EQ(label->getOutlineSize(), 2);
    auto listUniforms = [&](const char *name) {
        draw();
        std::vector<std::vector<float>> values;
        for (const auto &each : renderer.draws) values.push_back(each.constants.at(name));
        return values;
    };
    EXPECT_THAT(listUniforms("u_effectColor"), ElementsAre(ElementsAre(1, 0, 0, 1), ElementsAre(1, 1, 1, 0)));
    label->setOpacity(100);
    EXPECT_THAT(listUniforms("u_effectColor"), ElementsAre(ElementsAre(1, 0, 0, 1)));
    label->disableEffect();
    EXPECT_EQ(label->getLineHeight(), 23);

    GLProgramState *gray = GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_GRAYSCALE);
    label->setGLProgramState(gray);
    label->enableGlow(kRed);
    EXPECT_EQ(label->getGLProgramState(), gray);
    label->setGLProgramState(nullptr);
    EXPECT_EQ(label->getGLProgram(), GLProgramCache::getInstance()->getGLProgram("ShaderLabelDFGlow_NoMV"));
}

TEST_F(Labels, LetterSpritesWorkUntilTheNextLayout) {
    Label *label = showBlocks("a aa");
    label->addChild(Node::create());
    EXPECT_FALSE(label->getLetter(1) || label->getLetter(4) || label->getLetter(-1) || label->getChildrenCount());
    Sprite *letter = label->getLetter(2);
    EXPECT_EQ(letter, label->getLetter(2));
    EXPECT_EQ(letter->getPosition(), (Vec2{25, 10}));
    letter->setScale(2);
    letter->setColor(kRed.toColor3B());
    label->getLetter(0)->setVisible(false);
    EXPECT_THAT(listRects(), ElementsAre(Rect(17, 2, 16, 16), Rect(31, 6, 8, 8)));
    EXPECT_THAT(listColors(), ElementsAre(kRed, Color4B::WHITE));
    label->setString("aa");
    EXPECT_THAT(listRects(), ElementsAre(Rect(1, 6, 8, 8), Rect(11, 6, 8, 8)));
    EXPECT_EQ(label->getChildrenCount(), 0u);
}

TEST_F(Labels, AnEmptyLabelUpdatesItsTransformLater) {
    Node *parent = addTo(scene);
    Label *label = showBlocks("a");
    label->removeFromParent();
    parent->addChild(label);
    auto visitInTurn = [&] { scene->visit(Director::getInstance()->getRenderer(), Mat4::IDENTITY, 0); };
    visitInTurn();
    Director::getInstance()->doRender();
    label->setString("");
    parent->setPosition(100, 0);
    visitInTurn();
    label->setString("a");
    renderer.draws.clear();
    visitInTurn();
    Director::getInstance()->doRender();
    EXPECT_EQ(renderer.draws.at(0).getVertices<V3F_C4B_T2F>()[0].vertices.x, 101);
}

TEST_F(Labels, AlignsLettersToPixelsUnlessTheyMove) {
    Label *label = showBlocks("a");
    auto findLeft = [&](float x) {
        label->setPosition(x, 0);
        return listRects().at(0).getMinX() - 1;
    };
    EXPECT_EQ(findLeft(10.5f), 10);
    label->setPosition(INFINITY, 0);
    draw();
    EXPECT_EQ(findLeft(11.25f), 10.75f);
    for (int frame = 0; frame < 10; ++frame) findLeft(11.25f);
    EXPECT_EQ(findLeft(11.25f), 11);
    label->setString("aa");
    EXPECT_EQ(findLeft(11.5f), 11);
    EXPECT_EQ(findLeft(11.75f), 11.25f);
    label->setString("a");
    EXPECT_EQ(findLeft(12), 11.5f);
}

TEST_F(Labels, AlignsLettersToPixelsWithAllSettings) {
    Director::getInstance()->setContentScaleFactor(1.25f);
    const std::pair<const char *, void (*)(Label *)> cases[] = {
        {"box", [](Label *label) { label->setDimensions(61, 67); }},
        {"middle",
         [](Label *label) {
             label->setDimensions(61, 67);
             label->setHorizontalAlignment(TextHAlignment::CENTER);
             label->setVerticalAlignment(TextVAlignment::CENTER);
         }},
        {"line height", [](Label *label) { label->setLineHeight(21); }},
        {"kerning", [](Label *label) { label->setAdditionalKerning(1); }},
        {"markup", [](Label *label) { label->setRichMode(true); }},
        {"zoom",
         [](Label *label) {
             label->setScale(3 * 1.25f);
             label->setPosition(10.5f, 20.5f);
         }},
    };
    for (const auto &[name, change] : cases) {
        scene->removeAllChildren();
        Label *label = showBlocks("aa\na");
        label->setScale(1.25f);
        change(label);
        const std::vector<Rect> rects = listRects();
        EXPECT_EQ(rects.size(), 3u) << name;
        for (const Rect &rect : rects)
            for (const float position : {rect.origin.x, rect.origin.y})
                EXPECT_NEAR(position, std::round(position), 0.001f) << name;
    }
}

TEST_F(Labels, CenteredTextHasTheSameHeightWithAndWithoutABox) {
    for (const float scale : {1.f, 1.25f}) {
        Director::getInstance()->setContentScaleFactor(scale);
        for (const float lineHeight : {20.f, 19.f})
            for (const float y : {50.f, 50.5f}) {
                scene->removeAllChildren();
                for (const float boxHeight : {0.f, 28.f, 27.f}) {
                    Label *label = showBlocks("a");
                    label->setScale(scale);
                    label->setLineHeight(lineHeight);
                    label->setDimensions(0, boxHeight);
                    label->setVerticalAlignment(TextVAlignment::CENTER);
                    label->setAnchorPoint({0, 0.5f});
                    label->setPosition(0, y);
                }
                const std::vector<Rect> rects = listRects();
                EXPECT_THAT(rects, testing::Each(rects.at(0))) << scale << " " << lineHeight << " " << y;
                EXPECT_EQ(rects.size(), 3u);
            }
    }
}

TEST_F(Labels, ForceDrawIgnoresTheCamera) {
    Label *label = showBlocks("a");
    label->setCameraMask(2);
    for (const bool forced : {false, true}) {
        label->enableForceDraw(forced);
        scene->render(Director::getInstance()->getRenderer());
        EXPECT_EQ(renderer.draws.size(), size_t(forced));
    }
}

TEST_F(Labels, ClonesLookTheSameAndAreIndependent) {
    Label *label = showSans("#Ra#p(icon.png)b c");
    label->setRichMode(true);
    label->setDimensions(30, 0);
    label->enableOutline(kRed, 1);
    const std::vector<Rect> rects = listRects();
    auto *copy = static_cast<Label *>(label->clone());
    EXPECT_NE(copy->getGLProgramState(), label->getGLProgramState());
    label->removeFromParent();
    scene->addChild(copy);
    EXPECT_EQ(listRects(), rects);
}

// --- Borrowed letters

TEST_F(Labels, UploadsNewLettersBeforeTheyAreDrawn) {
    Label *label = showSans("");
    label->setString("W");
    showSans("gone")->removeFromParent();
    tick(0);
    Director::getInstance()->doRender();
    EXPECT_EQ(std::ranges::max(recordOf(label->getFontAtlas()->getTexture(0)).pixels), 255);
}

TEST_F(Labels, ChangingTextNeedsNoAdditionalPages) {
    g_kitSettings.sharedTextureSize = 128;
    g_kitSettings.ttfLetterCacheRatio = 0.02f;
    Label *label = showSans("", 16);
    for (int round = 0; round < 600; ++round) {
        const int code = 0x100 + round % 200; // Latin letters of two bytes
        label->setString({char(0xC0 | code >> 6), char(0x80 | (code & 0x3F)), 'x'});
        if (round % 50 == 0) label->setTTFConfig({kSans, float(12 + round / 50)});
        draw();
        ASSERT_EQ(label->getFontAtlas()->getTextureCount(), 1) << round;
    }
}

TEST_F(Labels, ReturnsLettersToTheirOwnAtlas) {
    Label *label = showSans("ab"), *large = showSans("ab", 30);
    const RefPtr small(label->getFontAtlas());
    draw();
    label->setString("b");
    draw();
    EXPECT_EQ(std::pair(countOf(small, 'a'), countOf(small, 'b')), std::pair(0, 1));

    g_kitSettings.labelUndoPrepare = false;
    label->setTTFConfig({kSans, 30});
    label->setString("a");
    draw();
    g_kitSettings.labelUndoPrepare = true;
    label->setString("c");
    draw();
    label->removeFromParent();
    tick(0);
    const FontAtlas *atlas = large->getFontAtlas();
    EXPECT_EQ(std::vector({countOf(small, 'b'), countOf(atlas, 'a'), countOf(atlas, 'b'), countOf(atlas, 'c')}),
              std::vector({1, 2, 1, 0}));
}

// --- Rich mode

TEST_F(Labels, MarkupSupportsColorsImagesAndLinks) {
    Label *label = showBlocks("a#E(buy)#R?a#e#p(icon.png)#p(none.png)#na");
    label->setRichMode(true);
    label->setColor({0, 0, 255});
    label->setTextColor({1, 2, 3, 4});
    EXPECT_THAT(listRects(), ElementsAre(Rect(1, 6, 8, 8), Rect(11, 6, 8, 8), Rect(27, 6, 8, 8), Rect(20, -1, 6, 4)));
    EXPECT_EQ(label->getContentSize(), (Size{36, 20}));
    EXPECT_EQ(logged("cocos2d: SpriteFrameCache: Frame 'none.png' not found"), 1);
    EXPECT_EQ(label->getClickEvent({15, 10}) + "," + label->getClickEvent({5, 10}), "buy,");
    EXPECT_EQ(label->getLastCharPosition(), (Vec2{36, 14}));

    // A new opacity is visible immediately, a new color only after the next layout.
    label->setRichColorDef("");
    label->setOpacity(51);
    const Color4B blue(0, 0, 255, 51), red(255, 0, 0, 51), white(255, 255, 255, 51);
    EXPECT_THAT(listColors(), ElementsAre(blue, red, blue, white));
    label->updateContent();
    EXPECT_THAT(listColors(), ElementsAre(white, red, white, white));

    label->setRichMode(false);
    EXPECT_EQ(label->getChildrenCount(), 0u);
    EXPECT_EQ(label->getClickEvent({15, 10}), "");
}

TEST_F(Labels, MarkupInScaledFontsUsesLabelCoordinates) {
    Label *label = showSans("H#E(x)H#e#p(icon.png)");
    label->setTTFConfig({.fontFilePath = kSans, .fontSize = 25, .distanceFieldEnabled = true});
    label->setRichMode(true);
    EXPECT_EQ(label->getLastCharPosition(), (Vec2{0, 25}));
    EXPECT_EQ(label->getContentSize(), (Size{38 + 6, 29}));
    EXPECT_EQ(label->getClickEvent({25, 15}), "x");
    EXPECT_EQ(listRects().back(), Rect(38, -0.5f, 6, 4));
}

TEST_F(Labels, MarkupKeepsAccentsAboveTheirLetters) {
    Label *label = showSans("e\u0301H"), *plain = showSans("eH");
    for (Label *each : {label, plain}) each->setRichMode(true);
    EXPECT_EQ(label->getContentSize(), plain->getContentSize());
}

TEST_F(Labels, EmotesAreAnimatedAndVariantsPause) {
    Label *label = showBlocks("#7#7_2#7_9#8");
    label->setRichMode(true);
    label->updateContent();
    auto listFrames = [&] {
        std::vector<float> frames;
        for (Node *child : label->getChildren())
            frames.push_back(static_cast<Sprite *>(child)->getTextureRect().origin.x);
        return frames;
    };
    tick(0.2f);
    EXPECT_THAT(listFrames(), ElementsAre(1, 1, 1));
    tick(1.85f);
    tick(0.25f);
    EXPECT_THAT(listFrames(), ElementsAre(0, 2, 1));
}

TEST_F(Labels, LabelsSurviveTheRemovalOfTheirImages) {
    Label *label = showBlocks("a#7_1");
    label->setRichMode(true);
    LabelRich *rich = show(LabelRich::create());
    rich->setString("a#7");
    rich->setPosition(0, 50);
    EXPECT_EQ(listRects().size(), 4u);
    const RefPtr<Node> moved(*label->getChildren().begin());
    label->removeAllChildren(false);
    rich->removeAllChildren();
    tick(0);
    label->setOpacity(9);
    EXPECT_EQ(listRects().size(), 2u);

    scene->addChild(moved);
    label->removeFromParent();
    rich->setString("b");
    tick(0);
    tick(3);
    EXPECT_EQ(static_cast<Sprite *>(moved.get())->getTextureRect().origin.x, 1);
}

// --- The labels that are one texture

TEST_F(Labels, LabelNewRedrawsOnlyAfterChanges) {
    LabelNew *label = LabelNew::create("H", kSans, 20);
    EXPECT_EQ(label->getContentSize(), (Size{15, 23}));
    EXPECT_EQ(label->getHorizontalAlignment(), TextHAlignment::CENTER);
    EXPECT_EQ(label->getDescription(), "<LabelNew | FontName = DejaVu Sans, FontSize = 20.0, Label = 'H'>");
    auto redraws = [&](auto change) {
        const uint32_t before = label->getTexture()->getObjectId();
        change();
        return label->getTexture()->getObjectId() != before;
    };
    EXPECT_FALSE(redraws([&] { label->setString("H"), label->setFontSize(20), label->setFontColor(Color4B::BLACK); }));
    EXPECT_TRUE(redraws([&] { label->setDimensions({40, 30}); }));
    EXPECT_EQ(label->getContentSize(), (Size{40, 30}));
    EXPECT_TRUE(redraws([&] { label->setString(""); }));
    EXPECT_FALSE(redraws([&] { label->setFontSize(30); }));
    EXPECT_TRUE(redraws([&] { label->setFontColor(kRed); }));

    label->initWithString("x", kSans, 20);
    EXPECT_EQ(label->getHorizontalAlignment(), TextHAlignment::LEFT);
    FontDefinition definition{kSans, 40};
    definition.shadow.enabled = true;
    EXPECT_EQ(LabelNew::createWithFontDefinition("H", definition)->getContentSize(), (Size{30, 47}));
    EXPECT_EQ(logged("Currently only supported on iOS and Android!"), 2);
}

TEST_F(Labels, LabelRichMeasuresTheInkOfItsLetters) {
    LabelRich *label = LabelRich::create();
    label->initWithString("I #E(run)#RI", kSans, 20);
    EXPECT_EQ(label->getContentSize(), (Size{30, 23 + 2 + 1}));
    EXPECT_EQ(label->getLastCharPosition(), (Vec2{30, 23}));
    EXPECT_EQ(label->getClickEvent({25, 4}) + "," + label->getClickEvent({25, 2}), "run,");
    // The stem of the letter is centered in an advance of half an em, and ends at the baseline.
    const auto &texture = recordOf(label->getTexture());
    auto at = [&](int x, int y) { return reinterpret_cast<const Color4B *>(texture.pixels.data())[y * 30 + x]; };
    EXPECT_EQ(std::vector({at(4, 22), at(24, 22), at(24, 23), at(15, 15)}),
              std::vector({Color4B::BLACK, kRed, Color4B(), Color4B()}));
    Director::getInstance()->setContentScaleFactor(2);
    auto *twice = static_cast<LabelRich *>(label->clone());
    EXPECT_NEAR(twice->getContentSize().width, 30, 1);
    EXPECT_EQ(twice->getLastCharPosition(), (Vec2{30, 23.5f}));
    EXPECT_EQ(twice->getClickEvent({25, 4}) + "," + twice->getClickEvent({25, 2}), "run,");
    Director::getInstance()->setContentScaleFactor(1);
    EXPECT_EQ(label->getTextDefinition().fontFillColor, kRed.toColor3B());

    label->setFontName("none.ttf");
    label->setDimensions({0, 80});
    label->setString("a#p(icon.png)");
    label->addChild(Node::create());
    const Node *copy = label->clone();
    EXPECT_EQ(std::pair(copy->getContentSize().height, copy->getChildrenCount()), std::pair(80.f, size_t(2)));
}

TEST_F(Labels, LabelRichLinksReachFromTheBaselineToTheHighestLetter) {
    LabelRich *label = LabelRich::create();
    label->initWithString("b#E(buy)-o .#e#nb", kSans, 20);
    const float baseline = label->getContentSize().height - 23;
    for (float x = 12; x < 49; ++x)
        for (const auto &[y, name] : {std::pair(-2.f, ""), {0, "buy"}, {7, "buy"}, {14, "buy"}, {17, ""}})
            EXPECT_EQ(label->getClickEvent({x, baseline + y}), name) << x << ' ' << y;
}

TEST_F(Labels, LabelRichTakesMissingLettersFromAnotherFont) {
    LabelRich *label = LabelRich::create();
    label->initWithString("武", kSans, 20);
    EXPECT_GT(label->getContentSize().width, 15);
    const auto &pixels = recordOf(label->getTexture()).pixels;
    EXPECT_GT(std::ranges::count(pixels, 255), 20);
}

TEST_F(Labels, LabelRichIsEmptyForInvalidOrTooLargeTexts) {
    const std::pair<std::string, float> cases[] = {
        {"", 0}, {"#R#e", 0}, {"a\xff", 0}, {"a#p(icon.png)", 3e9}, {std::string(5000, 'W'), 0}};
    for (const auto &[text, height] : cases) {
        LabelRich *label = LabelRich::create();
        label->setString("before#p(icon.png)");
        label->setDimensions({0, height});
        label->setString(text);
        EXPECT_EQ(label->getContentSize(), (Size{0, 12}));
        EXPECT_EQ(label->getChildrenCount(), 0u);
    }
    EXPECT_EQ(logged("too large for a texture"), 3);
}

// --- Typing

TEST_F(Labels, TextFieldsReceiveTextOnlyWhileAttached) {
    TextFieldTTF *field = show(TextFieldTTF::create("Name", kSans, 20));
    IMEDispatcher &player = *IMEDispatcher::getInstance();
    EXPECT_FALSE(player.hasDelegate());
    field->setTextColor(kRed);
    EXPECT_EQ(listColors(), std::vector(4, Color4B(127, 127, 127, 255)));

    field->attachWithIME();
    player.dispatchInsertText("a\t\x7f\u0085é中");
    player.dispatchDeleteBackward();
    player.dispatchInsertText("\xff");
    player.dispatchInsertText("b\nc");
    player.dispatchInsertText("d");
    EXPECT_EQ(field->getString(), "aéb");
    EXPECT_EQ(listColors(), std::vector(3, kRed));

    // Text that is being composed appears after the typed text, and moves the caret. It disappears when typing ends.
    field->attachWithIME();
    const float typedEnd = player.findCaret()->getMinX();
    player.dispatchComposition("ni hao");
    EXPECT_EQ(static_cast<Label *>(field)->Label::getString(), "aébni hao");
    EXPECT_EQ(field->getString(), "aéb");
    EXPECT_GT(player.findCaret()->getMinX(), typedEnd + 30);
    EXPECT_GT(player.findCaret()->size.height, 15);
    field->detachWithIME();
    EXPECT_EQ(static_cast<Label *>(field)->Label::getString(), "aéb");
    EXPECT_FALSE(player.findCaret());

    field->setSecureTextEntry(true);
    EXPECT_EQ(field->getContentSize(), Label::createWithTTF("•••", kSans, 20)->getContentSize());
    EXPECT_EQ(static_cast<Label *>(field->clone())->getString(), "aéb");
    for (const auto &leave : std::initializer_list<std::function<void()>>{[&] { scene->setVisible(false); },
                                                                          [&] { field->removeFromParent(); }}) {
        field->attachWithIME();
        leave();
        EXPECT_FALSE(player.hasDelegate());
        tick(0);
        scene->setVisible(true);
        EXPECT_FALSE(player.hasDelegate());
    }
}

} // namespace
} // namespace cocos2d
