// A table of texts. Each is shown on a white window, in every way that the UI supports.

#include "engine/kvimage/PixelFormats.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/UiRig.h"
#include "uikit/label/LabelRich.h"
#include "uikit/loader/CSLoader.h"
#include "uikit/node/LayerColor.h"
#include "uikit/sprite/RenderTexture.h"
#include "uikit/ui/Text.h"

namespace kivo::zidaruz {
namespace {

using namespace cocos2d;
using namespace tests;

constexpr int kWidth = 128, kHeight = 64;
constexpr char kSans[] = "DejaVu Sans";
constexpr Color4B kBlue{0, 0, 255, 255};

struct Channels {
    // Splits a 24-bit colour into its parts, so 0xff8000 becomes 255, 128 and 0. Red is not
    // masked, so the value must have no bits above the lowest 24.
    explicit Channels(Rgb color)
        : values{int(color.value >> 16), int(color.value >> 8 & 255), int(color.value & 255)} {}
    int values[3];
};

struct Texts : testing::Test {
    // The picture is 9 pixels wide and 5 high. Both letters are 3 x 3 blocks that begin in row 1,
    // the red one in column 1 and the white one in column 5, so the font's coordinates must change
    // along with the picture.
    Texts() {
        rig.folder.Write("letters.png", PictureFile("--------- -rrr-www- -rrr-www- -rrr-www- ---------"));
        rig.folder.Write(
            "letters.fnt",
            BitmapFontFile{12, {"letters.png"}, {{'a', 1, 1, 3, 3, 2, 4, 8, 0}, {'b', 5, 1, 3, 3, 2, 4, 8, 0}}}
                .Bytes());
    }
    // Checking here makes each test of this fixture fail on a leftover warning, without a line of
    // its own.
    ~Texts() override { EXPECT_EQ(rig.GetWarnings(), ""); }

    // Replaces the whole scene, so a node from an earlier call is released unless the test holds
    // it in a RefPtr. The white layer goes in first and is therefore drawn below the node.
    Picture See(Node *node) {
        rig.scene->removeAllChildren();
        rig.scene->addChild(LayerColor::create(Color4B::WHITE));
        rig.scene->addChild(node);
        return rig.ShowUi();
    }
    // The anchor is the node's top left corner, and the y axis points up, so the text begins 10
    // pixels from the left and the top of the picture.
    static Node *Put(Node *node) {
        node->setAnchorPoint({0, 1});
        node->setPosition(10, kHeight - 10);
        return node;
    }
    // The texture is as large as the window and centred at 64, 32, so it covers the window
    // exactly, and the node appears where it would without the texture.
    static Node *Drawn(Node *node) {
        RenderTexture *texture = RenderTexture::create(kWidth, kHeight);
        texture->setPosition(kWidth / 2, kHeight / 2);
        texture->begin();
        node->visit();
        texture->end();
        return texture;
    }

    // Returns the largest difference of any channel, if the other picture is faded by `opacity`.
    static int Compare(const Picture &picture, const Picture &other, float opacity = 1) {
        int largest = 0;
        for (uint32_t y = 0; y < kHeight; ++y)
            for (uint32_t x = 0; x < kWidth; ++x) {
                const Channels own(picture.At(x, y)), wanted(other.At(x, y));
                for (int i = 0; i < 3; ++i) {
                    // Blends the wanted channel with the white window. At an opacity of 40 / 255,
                    // a black channel becomes 255 - 40 = 215, and at 1 it stays as it is.
                    const float faded = 255 + opacity * float(wanted.values[i] - 255);
                    largest = std::max(largest, int(std::abs(float(own.values[i]) - faded)));
                }
            }
        return largest;
    }
    // Returns the bounds of all pixels that are not white.
    static Rect FindInk(const Picture &picture) {
        Rect box{float(kWidth), float(kHeight), 0, 0};
        // The edges start crossed, so the first pixel with ink sets all four. Right and bottom lie
        // one past the last pixel: a single pixel at x = 10 gives 10 to 11, a width of 1.
        float left = kWidth, top = kHeight, right = 0, bottom = 0;
        for (uint32_t y = 0; y < kHeight; ++y)
            for (uint32_t x = 0; x < kWidth; ++x)
                if (picture.At(x, y) != Rgb(0xffffff, 60)) {
                    left = std::min(left, float(x)), right = std::max(right, float(x + 1));
                    top = std::min(top, float(y)), bottom = std::max(bottom, float(y + 1));
                }
        return Rect::fromEdges(left, top, right, bottom);
    }

    // Exists before the constructor's body writes into its folder, and still exists when the
    // destructor's body reads the warnings.
    UiRig rig{kWidth, kHeight};
};

// Labels are white unless told otherwise and would not be seen on the white window. Returning the
// label lets the call wrap a factory.
Label *Black(Label *label) {
    label->setTextColor(Color4B::BLACK);
    return label;
}

// Holds a factory instead of a node, because the tests need several fresh nodes of the same kind,
// some of them made under another content scale.
struct Row {
    const char *name;
    std::function<Node *()> make;
};

// Names matter: the content scale test skips the rows whose name ends with "bitmap". Only the
// functions are built at program start, and no label is made before a rig exists.
const Row kRows[] = {
    {"TrueType", [] { return Black(Label::createWithTTF("Mg, Io", kSans, 20)); }},
    {"scaled",
     [] {
         Label *label = Black(Label::createWithTTF("Mg, Io", kSans, 20));
         label->setTTFConfig({.fontFilePath = kSans, .fontSize = 20, .distanceFieldEnabled = true});
         return label;
     }},
    {"outlined",
     [] {
         Label *label = Black(Label::createWithTTF("Mg, Io", kSans, 20));
         label->enableOutline(kBlue, 2);
         label->setAdditionalKerning(4); // otherwise the faded outlines would overlap
         return label;
     }},
    {"system", [] { return Black(Label::createWithSystemFont("Mg, Io", kSans, 20)); }},
    {"outlined system",
     [] {
         Label *label = Black(Label::createWithSystemFont("Mg, Io", kSans, 20));
         label->enableOutline(kBlue, 2);
         return label;
     }},
    {"glowing system",
     [] {
         Label *label = Black(Label::createWithSystemFont("Mg, Io", kSans, 20));
         label->enableGlow(kBlue);
         return label;
     }},
    {"bitmap", [] { return Label::createWithBMFont("letters.fnt", "abab"); }},
    {"outlined bitmap",
     [] {
         Label *label = Label::createWithBMFont("letters.fnt", "abab");
         label->enableOutline(kBlue, 1);
         return label;
     }},
    {"outlined hard bitmap",
     [] {
         Label *label = Label::createWithBMFont("letters.fnt", "ab");
         // Turns off smoothing for the font's texture, so that the letters keep hard edges when
         // they are enlarged four times below.
         label->getLetter(0)->getTexture()->setAliasTexParameters();
         label->enableOutline(kBlue, 1);
         label->setScale(4);
         return label;
     }},
    {"markup",
     [] {
         Label *label = Label::createWithTTF("#KMg, #RIo", kSans, 20);
         // The text is set before rich mode is on, so the label has to apply the marks to a text
         // that it already holds.
         label->setRichMode(true);
         return label;
     }},
    {"LabelNew",
     [] {
         LabelNew *label = LabelNew::create("Mg, Io", kSans, 20);
         label->setColor(Color3B::BLACK);
         return label;
     }},
    {"LabelRich",
     [] {
         LabelRich *label = LabelRich::create();
         label->initWithString("#KMg, #RIo", kSans, 20);
         return label;
     }},
};

TEST_F(Texts, LookTheSameClonedAndInTextures) {
    for (const auto &[name, make] : kRows) {
        SCOPED_TRACE(name);
        const Picture wanted = See(Put(make()));
        const Rect ink = FindInk(wanted);
        // Two blank pictures would also be equal, so this makes sure that there is a text to
        // compare.
        EXPECT_GT(ink.size.width, 15);
        EXPECT_LE(Compare(See(Put(make())->clone()), wanted), 2) << "cloned";
        EXPECT_LE(Compare(See(Drawn(Put(make()))), wanted), 4) << "through a texture";
    }
}

TEST_F(Texts, FadeUniformly) {
    for (const auto &[name, make] : kRows) {
        const Picture opaque = See(Put(make()));
        for (const int opacity : {40, 160}) {
            Node *faded = Put(make());
            faded->setOpacity(uint8_t(opacity));
            // Each pixel must look as if the finished text had been faded as a whole. Where a
            // letter covers its own outline, fading the two separately would let the outline shine
            // through.
            EXPECT_LE(Compare(See(faded), opaque, float(opacity) / 255), 12) << name << " at " << opacity;
        }
    }
}

TEST_F(Texts, KeepPositionAndSizeWithAContentScale) {
    for (const auto &[name, make] : kRows) {
        if (std::string_view(name).ends_with("bitmap")) continue; // bitmap fonts become half as large
        const Rect once = FindInk(See(Put(make())));
        // Must be set before make() runs, so that the text is created at this scale. The director
        // is shared by all tests, so the factor goes back to 1 before anything is compared.
        Director::getInstance()->setContentScaleFactor(2);
        const Rect twice = FindInk(See(Put(make())));
        Director::getInstance()->setContentScaleFactor(1);
        EXPECT_NEAR(twice.getMinX(), once.getMinX(), 1) << name;
        EXPECT_NEAR(twice.getMaxX(), once.getMaxX(), 2) << name;
        EXPECT_NEAR(twice.getMinY(), once.getMinY(), 1) << name;
        EXPECT_NEAR(twice.getMaxY(), once.getMaxY(), 1) << name;
    }
}

TEST_F(Texts, KeepDashesWhenScaledDown) {
    for (const char *dash : {"—", "_"})
        for (const float size : {16.f, 20.f})
            for (int tenth = 0; tenth < 10; ++tenth) {
                Label *label = Black(Label::createWithTTF(dash, kSans, size));
                label->setScale(0.8f);
                // A thin horizontal stroke could get lost between two rows of pixels at some
                // heights only, so the position moves from 30.0 to 30.9 in tenths.
                label->setPosition(60, 30 + float(tenth) / 10);
                EXPECT_GT(FindInk(See(label)).size.width, 4) << dash << size << ' ' << tenth;
            }
}

TEST_F(Texts, DoNotShowNeighborsInTheTexture) {
    const auto seeAll = [&] {
        Node *lines = Node::create();
        for (int tenth = 0; tenth < 10; ++tenth) {
            Label *label = Black(Label::createWithTTF("I", kSans, 20));
            label->setScale(0.8f);
            // The positions 10.1, 20.2 and so on up to 101 give each label another fraction of a
            // pixel, so the letter's edges are sampled in ten different ways.
            label->setPosition(10.1f * float(tenth + 1), 30);
            lines->addChild(label);
        }
        return See(lines);
    };
    const Picture alone = seeAll();
    const RefPtr neighbour(Label::createWithTTF("H", kSans, 20));
    See(neighbour);
    EXPECT_EQ(Compare(seeAll(), alone), 0);
}

TEST_F(Texts, KeepTheirPositionInRichMode) {
    for (const auto &[name, make] : kRows) {
        const RefPtr plain(dynamic_cast<Label *>(make()));
        // Leaves out nodes that are not a Label, labels without a font atlas, such as those with a
        // system font, and those that are already rich.
        if (!plain || !plain->getFontAtlas() || plain->isRichMode()) continue;
        plain->setString("HlH");
        plain->setAdditionalKerning(0); // the marks of the markup would get the kerning, too
        const RefPtr rich(static_cast<Label *>(plain->clone()));
        rich->setRichMode(true);
        rich->setColor(plain->getTextColor().toColor3B());
        EXPECT_EQ(FindInk(See(Put(rich))), FindInk(See(Put(plain)))) << name;
    }
}

TEST_F(Texts, HaveNoDarkEdgesBetweenPixels) {
    const Picture white = See(Node::create());
    const Row rows[] = {
        {"LabelRich",
         [] {
             LabelRich *label = LabelRich::create();
             label->initWithString("#WMg, Io", kSans, 20);
             return label;
         }},
        {"LabelNew", [] { return LabelNew::create("Mg, Io", kSans, 20); }},
        {"system", [] { return Label::createWithSystemFont("Mg, Io", kSans, 20); }},
        {"TrueType", [] { return Label::createWithTTF("Mg, Io", kSans, 20); }},
    };
    for (const auto &[name, make] : rows) {
        Node *label = Put(make());
        // Half a pixel off the grid, each edge mixes letter pixels with their transparent
        // neighbours. If those contributed black, white text would get a grey rim on the white
        // window.
        label->setPosition(10.5f, kHeight - 10.5f);
        EXPECT_LE(Compare(See(label), white), 1) << name;
    }
}

TEST_F(Texts, InLayoutsCanBeClonedAndChanged) {
    rig.folder.Write("ui/red.png", PictureFile("rrrr rrrr rrrr rrrr"));
    rig.folder.Write("ui/text.json", R"json({"nodeTree": {"classname": "Text", "x": 60, "y": 30, "fontSize": 10,
        "font": "DejaVu Sans", "rich": true, "text": "#KI#p(red.png)"}})json");
    const RefPtr text(CSLoader::createNode("ui/text.json"));
    const Picture first = See(text);
    // The file has 4 x 4 = 16 red pixels, so the text shows the picture at four times its area.
    EXPECT_EQ(first.Count(0xff0000), 64u);
    EXPECT_LE(Compare(See(text->clone()), first), 2) << "cloned";
    const RefPtr again(static_cast<ui::Text *>(text->clone()));
    // Adds a letter and takes it away again. Anything left over from the longer text would make
    // the last picture differ from the first.
    for (const char *changed : {"#KIH#p(red.png)", "#KI#p(red.png)"}) again->setString(changed);
    EXPECT_LE(Compare(See(again), first), 2) << "changed";
}

TEST_F(Texts, LabelRichShowsCompleteLetters) {
    auto make = [](const std::string &text) {
        LabelRich *label = LabelRich::create();
        label->initWithString("#K" + text, kSans, 30);
        return Put(label);
    };
    const auto room = uint32_t(make("M")->getContentSize().width);
    const Picture one = See(make("M")), three = See(make("MMM"));
    // Each M of the three must equal the single one, moved right by whole letter widths. The
    // columns start at 10, where Put places the text, and the first wrong pixel ends the test.
    for (uint32_t letter = 0; letter < 3; ++letter)
        for (uint32_t y = 0; y < kHeight; ++y)
            for (uint32_t x = 10; x < 10 + room; ++x) ASSERT_EQ(three.At(letter * room + x, y), one.At(x, y));
    Label *whole = Black(Label::createWithTTF("g", kSans, 30));
    // Compares only the size of the ink, not its place. The g reaches below the baseline, so a
    // letter cut off at the bottom would be less high than the label's.
    EXPECT_EQ(FindInk(See(make("g"))).size, FindInk(See(Put(whole))).size);
}

} // namespace
} // namespace kivo::zidaruz
