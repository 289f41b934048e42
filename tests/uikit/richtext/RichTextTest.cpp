#include "uikit/richtext/RichText.h"

#include "tests/support/uikit/WidgetFixture.h"
#include "uikit/base/StringUtils.h"
#include "uikit/label/Label.h"
#include "uikit/node/LayerColor.h"
#include "uikit/richtext/RichTextMarkup.h"

namespace cocos2d::ui {
namespace {

using testing::ElementsAre;

std::string toHex(const Color4B &c) { return StringUtils::format("%02X%02X%02X%02X", c.r, c.g, c.b, c.a); }

// Returns the text of an element, with all attributes that differ from the default.
std::string describe(const RichElement &element) {
    if (element.getType() == RichElement::Type::BR) return "br";
    if (const auto *custom = dynamic_cast<const RichElementCustomNode *>(&element))
        return "row " + testing::PrintToString(custom->getCustomNode()->getContentSize());
    const std::string link = element.getLinkUrl().empty() ? "" : " link=" + element.getLinkUrl();
    if (const auto *image = dynamic_cast<const RichElementImage *>(&element))
        return StringUtils::format("img %s %g", image->getFilePath().c_str(), image->getScale()) + link;
    const auto &run = dynamic_cast<const RichElementText &>(element);
    std::string text = run.getText();
    if (run.getFontName() != "F") text += " font=" + run.getFontName();
    if (run.getFontSize() != 10) text += StringUtils::format(" size=%g", run.getFontSize());
    if (run.getTextColor() != Color4B::WHITE) text += " color=" + toHex(run.getTextColor());
    if (run.getOutLine() != -1)
        text += " outline=" + std::to_string(run.getOutLine()) + "," + toHex(run.getOutLineColor());
    if (run.getShadow()) text += " shadow";
    if (run.getUnderLineSize() == 2) text += " u=" + toHex(run.getUnderLineColor());
    return text + link;
}

struct RichTextTest : WidgetFixture {
    // The bottom left corner of the text is at the origin.
    RichText *makeText(const std::string &markup, float width, const char *font = kSans) {
        RichText *text = show(RichText::create(markup, font, 20, {width, 0}));
        text->formatText();
        return text;
    }
    static RichElement *makeBlock(float width, float height) {
        Node *node = Node::create();
        node->setContentSize({width, height});
        return RichElementCustomNode::create(node);
    }
    static std::vector<Label *> listLabels(const RichText *text) {
        std::vector<Label *> labels;
        for (Node *child : text->getVirtualRenderer()->getChildren())
            if (auto *label = dynamic_cast<Label *>(child)) labels.push_back(label);
        return labels;
    }
};

TEST_F(RichTextTest, ConvertsMarkupToElements) {
    const std::string longLine(300, 'x');
    const std::pair<std::string, std::string> cases[] = {
        {"Hello <color=FF0000FF>red</color> world", "Hello |red color=FF0000FF| world|"},
        {"<color=FF0000>x", "x color=00FF0000|"},
        {"<size= 12.7>x</size>y", "x size=12|y|"},
        {R"(<fontname="A B">x</fontname>y<fontname="open>z)", "x font=A B|y|z font=open|"},
        {"<outline=2 color=102030FF><shadow>x</outline>y</shadow>z<outline=1>w",
         "x outline=2,102030FF shadow|y shadow|z|w outline=1,00000000|"},
        {"<u>x</u>y<color=11223344><u=00000000>z<until=FF0000FF>w",
         "x u=FFFFFFFF|y|z color=11223344 u=11223344|w color=11223344 u=FF0000FF|"},
        {R"(<link="a=b">x</link>y<link=open>z)", "x link=a=b|y|z link=open|"},
        {R"(<link="a"><img="a.png"></link><img="a.png">)", "img a.png 1 link=a|img a.png 1|"},
        {"the link is not kept", "the link is not kept|"},
        {R"(<img="a.png" scale=2><img=b.png></img>)", "img a.png 2|img b.png 1|"},
        {"<br></br>", "br|br|"},
        {"a\nb\nc", "a|row 70 x 1|b\nc|"},
        {longLine + "\n", longLine + "|row 70 x 1|"},
        {"<b>bold</b>", "b>bold|/b>|"},
        {"<size>a<img>b=c", "a|b=c|"},
        {"a<size=3 b", "a|"},
        {"a<", "a|"},
        {"<<</", "/|"},
    };
    for (const auto &[markup, expected] : cases) {
        std::string described;
        for (const RichElement *element : parseRichTextMarkup(markup, "F", 10, 70))
            described += describe(*element) + "|";
        EXPECT_EQ(described, expected);
    }
}

TEST_F(RichTextTest, RowsHaveTheHeightOfTheirHighestElement) {
    RichText *text = makeText("", 100);
    EXPECT_THAT(text->getLineHeights(), ElementsAre(0));
    text->setVerticalSpace(5);
    for (RichElement *element : {makeBlock(60.5f, 20), makeBlock(30, 9), makeBlock(20, 29.5f)})
        text->pushBackElement(element);
    text->pushBackElement(RichElementImage::create("missing.png"));
    draw();
    const NodeList &pieces = text->getVirtualRenderer()->getChildren();
    EXPECT_EQ(text->getVirtualRendererSize(), (Size{100, 60}));
    EXPECT_THAT(text->getLineWidths(), ElementsAre(91, 20));
    EXPECT_EQ(pieces.at(1)->getPosition(), (Vec2{61, 35}));
    EXPECT_EQ(pieces.at(2)->getPosition(), (Vec2{0, 0}));
    EXPECT_EQ(pieces.at(2)->getUserObject(), text->getElement(2));

    for (const int index : {1, 1, -1, 9}) text->insertElement(RichElementBr::create(), index);
    auto *copy = static_cast<RichText *>(text->clone());
    copy->formatText();
    EXPECT_THAT(copy->getLineHeights(), ElementsAre(20, 0, 30));
    text->ignoreContentAdaptWithSize(true);
    text->formatText();
    EXPECT_EQ(text->getContentSize(), (Size{110.5f, 30}));
    text->clear();
    EXPECT_EQ(pieces.size(), 0u);
}

TEST_F(RichTextTest, WrapsTextAtAnyWidth) {
    const std::string words = "Wide äöü 中文 letters \U0001F600 in a row, lilili WWW";
    for (const char *font : {kSans, "No Such Family"})
        for (float width = 0; width < 420; width += 7) {
            const RichText *text = makeText(words, width, font);
            const std::vector<Label *> labels = listLabels(text);
            std::string joined;
            for (Label *label : labels) {
                joined += label->getString();
                const std::vector<LetterPosition> places = label->getLetterPositions();
                ASSERT_FALSE(places.empty());
                for (size_t i = 2; i < places.size(); ++i)
                    ASSERT_LE(std::min(places[i].inkRight.value_or(0), places[i].cell.getMaxX()), width) << joined;
                ASSERT_TRUE(label == labels.back() || label->getContentSize().width > width - 25) << joined;
            }
            ASSERT_EQ(joined, words);
            ASSERT_EQ(text->getLineHeights().size(), labels.size());
        }
}

TEST_F(RichTextTest, AFittingRunNeedsOneRowAndAnotherMovesToTheNext) {
    Label *label = Label::createWithTTF("all ", kSans, 20);
    EXPECT_EQ(makeText("all ", *label->getLetterPositions()[2].inkRight)->getLineHeights().size(), 1u);

    RichText *text = makeText("WW", 100);
    text->insertElement(makeBlock(95, 7), 0);
    text->formatText();
    ASSERT_EQ(listLabels(text).size(), 1u);
    EXPECT_EQ(listLabels(text)[0]->getPosition(), Vec2::ZERO);
    EXPECT_EQ(text->getLineHeights()[0], 7);
}

TEST_F(RichTextTest, UnderlinesAreOnePointBelowTheirLabel) {
    RichText *text = makeText("a<color=102030FF><u=0>link", 200);
    const Label *label = listLabels(text).at(1);
    const auto *line = dynamic_cast<LayerColor *>(text->getVirtualRenderer()->getChildren().at(0));
    ASSERT_TRUE(line);
    EXPECT_EQ(line->getBoundingBox(), Rect(label->getPositionX(), -1, label->getContentSize().width, 2));
    EXPECT_EQ(line->getColor(), (Color3B{0x10, 0x20, 0x30}));

    text->setPosition(0.5f, 10.5f);
    draw();
    const Vec3 corner = renderer.draws.at(0).getVertices<V3F_C4B_T2F>()[0].vertices;
    EXPECT_EQ(corner.x, std::round(corner.x)) << "as sharp as the letters";
    EXPECT_EQ(corner.y, std::round(corner.y));
}

TEST_F(RichTextTest, DisabledTextsAreNotDrawn) {
    RichText *text = makeText("", 100);
    text->setEnabled(false);
    text->pushBackElement(RichElementImage::create("wide.png"));
    draw();
    EXPECT_TRUE(renderer.draws.empty());
    text->setEnabled(true);
    draw();
    EXPECT_EQ(renderer.draws.size(), 1u);
}

TEST_F(RichTextTest, ReportsTouchesOfItsElements) {
    RichText *text = show(RichText::create());
    text->setAnchorPoint({1, 0});
    text->setPosition(300, 0); // so the elements are to the left of the widget's own content
    text->setTouchEnabled(true);
    for (const int tag : {1, 2, 3}) {
        text->pushBackElement(makeBlock(50, 50));
        text->getElement(tag - 1)->setTag(tag);
        text->getElement(tag - 1)->setTouchEnabled(tag != 3);
    }
    draw();
    EXPECT_FALSE(press({160, 10}));
    lift({160, 10});

    text->addElementTouchEventListener([&](RichElement *element, Touch *, Event *) {
        received += std::to_string(element->getTag());
        if (received.size() == 3) text->clear();
    });
    EXPECT_FALSE(press({260, 10}));
    lift({260, 10});
    EXPECT_TRUE(press({199, 10}));
    for (const float x : {260.f, 210.f}) moveTo({x, 10});
    lift({160, 10});
    EXPECT_EQ(received, "121");
}

TEST_F(RichTextTest, CustomNodesAreReleasedWithTheText) {
    const RefPtr node = Node::create();
    RichText *text = makeText("", 100);
    text->pushBackElement(RichElementCustomNode::create(node));
    text->formatText();
    text->removeFromParent();
    tick(0);
    EXPECT_EQ(node->getReferenceCount(), 1u);
}

} // namespace
} // namespace cocos2d::ui
