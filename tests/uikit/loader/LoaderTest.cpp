/*
 * Writes small layouts to disk, loads them through CSLoader and checks the nodes, the log and the
 * loader's caches. The tests cover JSON and compiled files, layouts nested through ProjectNode,
 * and templates that are built once and then cloned. Nodes alone do not show where they came from,
 * so some tests overwrite or delete a file after caching it. Where earlier calls would add to a
 * count of log lines, the log is cleared first.
 */
#include "tests/uikit/loader/LayoutFixture.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/loader/ActionTimeline.h"
#include "uikit/node/LayerColor.h"
#include "uikit/particle/ParticleSystemQuad.h"
#include "uikit/richtext/RichText.h"
#include "uikit/scroll/PageView.h"
#include "uikit/scroll/StepListView.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/CheckBox.h"
#include "uikit/ui/LoadingBar.h"
#include "uikit/ui/Slider.h"
#include "uikit/ui/Text.h"
#include "uikit/ui/TextField.h"

#include <layout_generated.h>

namespace cocos2d::ui {
namespace {

struct LoaderTest : LayoutFixture {
    // Replaces all other content of the scene, and draws a frame.
    Node *showLayout(const std::string &name) {
        scene->removeAllChildren();
        Node *root = CSLoader::createNode(name);
        scene->addChild(root);
        draw();
        return root;
    }
    // Returns a root with `count` references to the same file as children. The comma after the
    // last child stays in the array, so the layout parser has to accept one there.
    static std::string nest(const std::string &file, int count = 1) {
        std::string children;
        while (count-- > 0) children += R"({"classname": "ProjectNode", "file": ")" + file + R"("},)";
        return R"({"children": [)" + children + "]}";
    }
    void expectEverything(Node *root);
};

// Checks a loaded copy of the layout with every class. The root has to be in the scene, because
// the last checks click and drag on it, so call this after showLayout. A failed ASSERT leaves only
// this function, not the test that called it.
void LoaderTest::expectEverything(Node *root) {
    const auto *panel = dynamic_cast<Layout *>(root);
    ASSERT_TRUE(panel);
    EXPECT_TRUE(panel->isClippingEnabled() && panel->isTouchEnabled() && panel->isBackGroundImageScale9Enabled());
    EXPECT_EQ(Color4B(panel->getBackGroundColor(), panel->getBackGroundColorOpacity()), Color4B(0x10, 0x20, 0x30, 200));
    EXPECT_EQ(panel->getBackGroundImageTextureSize(), (Size{4, 4}));

    const Sprite *sprite = find<Sprite>(root, "sprite");
    ASSERT_TRUE(sprite);
    EXPECT_EQ(std::tuple(sprite->getTag(), sprite->getPosition(), sprite->getAnchorPoint(), sprite->getScaleX(),
                         sprite->getScaleY(), sprite->getRotation(), sprite->getLocalZOrder(),
                         sprite->getContentSize()),
              std::tuple(7, Vec2{10, 20}, Vec2{0.25f, 1}, 2, 3, 45, -1, Size{3, 2}));
    EXPECT_EQ(Color4B(sprite->getColor(), sprite->getOpacity()), Color4B(255, 128, 0, 128));
    EXPECT_FALSE(find(root, "hidden")->isVisible());
    EXPECT_EQ(find<LayerColor>(root, "layer")->getContentSize(), (Size{30, 5}));
    EXPECT_EQ(find<ParticleSystemQuad>(root, "sparks")->getTotalParticles(), 5);
    EXPECT_EQ(find<Widget>(root, "nested")->getPosition(), (Vec2{5, 2}));

    const Label *label = find<Label>(root, "label");
    EXPECT_EQ(std::tuple(label->getTTFConfig().fontSize, label->getOutlineSize(), label->isRichMode()),
              std::tuple(14, 1, true));
    const Text *text = find<Text>(root, "text");
    EXPECT_EQ(std::tuple(text->getFontSize(), text->getContentSize(), text->getTextColor(),
                         text->getTextHorizontalAlignment()),
              std::tuple(16, Size{80, 40}, Color4B(0, 255, 0, 255), TextHAlignment::RIGHT));
    const RichText *rich = find<RichText>(root, "rich");
    EXPECT_EQ(rich->getVirtualRenderer()->getChildrenCount(), 3u);
    EXPECT_EQ(rich->getContentSize(), rich->getVirtualRendererSize());

    const Button *button = find<Button>(root, "button");
    EXPECT_EQ(std::tuple(button->getBoundingBox(), button->getCapInsets(), button->getTitleText(),
                         button->getTitleFontSize()),
              std::tuple(Rect(40, 175, 60, 20), Rect(1, 1, 2, 1), "Go", 11));
    EXPECT_TRUE(find<CheckBox>(root, "box")->isSelected() && !find<CheckBox>(root, "box")->isEnabled());
    EXPECT_EQ(find<Slider>(root, "slider")->getPercent(), 30);
    EXPECT_EQ(find<Slider>(root, "slider")->getContentSize(), (Size{50, 4}));
    EXPECT_EQ(find<LoadingBar>(root, "bar")->getDirection(), LoadingBar::Direction::RIGHT);
    const TextField *field = find<TextField>(root, "field");
    EXPECT_EQ(std::tuple(field->getString(), field->getPlaceHolder(), field->isPasswordEnabled()),
              std::tuple("secr", "Word", true));
    EXPECT_EQ(find(root, "beside")->getBoundingBox(), Rect(27, 24, 2, 2));

    auto *scroll = find<ScrollView>(root, "scroll");
    EXPECT_EQ(scroll->getInnerContainer()->getBoundingBox(), Rect(0, -30, 30, 40));
    EXPECT_TRUE(scroll->getDirection() == ScrollView::Direction::BOTH && scroll->isBounceEnabled() &&
                !scroll->isInertiaScrollEnabled());
    EXPECT_EQ(find<StepListView>(root, "steps")->getItem(2), find(root, "pointed"));
    EXPECT_EQ(find(root, "pointed")->convertToWorldSpace({4, 2}), (Vec2{520, 50}));
    EXPECT_EQ(find<PageView>(root, "pages")->getItem(1)->getBoundingBox(), Rect(40, 0, 40, 30));

    // The listener captures local variables by reference, so it has to be removed before this
    // function returns. An event from another sender would add "?" to `received`.
    EventListener *listener = EventDispatcher::getInstance()->addCustomEventListener(
        "go", [&](EventCustom *event) { received += event->getUserData() == button ? "go" : "?"; });
    click({170, 185});
    drag({170, 185}, {170, 50}, 1);
    EXPECT_EQ(takeReceived(), "go");
    EventDispatcher::getInstance()->removeEventListener(listener);
}

// The layout names its font relative to its own folder. That folder is no longer current after
// loading, so getFontName has to return a name that still finds the file when it is passed to
// setFontName.
TEST_F(LoaderTest, FontsBesideALayoutCanBeSetAgain) {
    std::string sans;
    ASSERT_TRUE(FileUtils::getInstance()->getFontPathByName(kSans, sans));
    std::filesystem::copy_file(sans, "ui/mono.ttf");
    writeTree("ui/text.json", R"({"children": [{"classname": "Text", "name": "text", "text": "a", "font": "mono.ttf"},
        {"classname": "Button", "name": "button", "text": "b", "font": "mono.ttf"}]})");
    Node *root = showLayout("ui/text.json");
    Text *text = find<Text>(root, "text");
    text->setFontName(text->getFontName());
    EXPECT_TRUE(text->getVirtualRenderer()->getTTFConfig().fontFilePath.ends_with("ui/mono.ttf"));
    EXPECT_EQ(find<Button>(root, "button")->getTitleFontName(), text->getFontName());
}

TEST_F(LoaderTest, AllFieldsWorkInAllFormatsAndInTheNodeCache) {
    writeLayout("ui/all.csb", kivo::tests::kLayoutWithEverything);
    writeLayout("ui/all.ExportJson", kivo::tests::kLayoutWithEverything);
    std::set<int> vertexCounts;
    for (const std::string name : {"ui/all.json", "ui/all.ExportJson", "ui/all.csb", "cached"}) {
        SCOPED_TRACE(name);
        if (name == "cached") {
            // The template is built while the files are intact. Once they are overwritten, the
            // full set of nodes can come only from the cache.
            CSLoader::addPreloadNodeToCache("ui/all.csb");
            for (const char *file : {"ui/all.csb", "ui/nested.json", "ui/square.png"}) folder.Write(file, "gone");
        }
        Node *root = showLayout(name == "cached" ? "ui/all.csb" : name);
        ASSERT_TRUE(root);
        vertexCounts.insert(int(Director::getInstance()->getRenderer()->getDrawnVertices()));
        expectEverything(root);
        EXPECT_EQ(FileUtils::getInstance()->getNodeRelativePath(), "");
    }
    // Exactly one element in the set means that all four versions drew the same number of
    // vertices.
    EXPECT_THAT(vertexCounts, testing::ElementsAre(testing::Gt(100)));
    // Lines with "CSLoader::createNode" also contain "CSLoader:", so their number is subtracted.
    // What remains would be complaints about the layout, and there must be none.
    EXPECT_EQ(logged("CSLoader:") - logged("CSLoader::createNode") + logged("cannot load image"), 0);
    EXPECT_EQ(logged("textureSizes = 1"), 4);
}

// The pictures stand side by side, 8 + 4 = 12 wide, and the taller one sets the height of 4. The
// loaded node and the clone must both know this without a draw.
TEST_F(LoaderTest, CachedRichTextsHaveTheirSizeBeforeDrawing) {
    writeTree("a.csb", R"({"classname": "RichText", "text": "<img=wide.png><img=ui/square.png>"})");
    EXPECT_EQ(CSLoader::createNode("a.csb")->getContentSize(), (Size{12, 4}));
    CSLoader::addPreloadNodeToCache("a.csb");
    auto *clone = static_cast<RichText *>(CSLoader::createNode("a.csb"));
    EXPECT_EQ(clone->getContentSize(), (Size{12, 4}));
    EXPECT_THAT(clone->getLineWidths(), testing::ElementsAre(12));
}

// A field written as zero or false must differ from an absent one. An outline color without a size
// gives an outline of 1 more than an explicit size of 0, and an anchor with only x keeps the
// default y of 0.5.
TEST_F(LoaderTest, MissingFieldsKeepTheDefaultButZerosDoNot) {
    writeTree("a.csb", R"({"children": [{"classname": "Button", "name": "plain"},
        {"classname": "Button", "name": "zero", "anchorX": 0, "touchEnabled": false, "x": nan, "percent": 5},
        {"classname": "Label", "name": "outlined", "outlineColor": 255},
        {"classname": "Label", "name": "bare", "outlineColor": 255, "outlineSize": 0}]})");
    const Node *root = CSLoader::createNode("a.csb");
    EXPECT_EQ(find<Label>(root, "outlined")->getOutlineSize() - find<Label>(root, "bare")->getOutlineSize(), 1);
    EXPECT_TRUE(find<Button>(root, "plain")->isTouchEnabled());
    EXPECT_FALSE(find<Button>(root, "zero")->isTouchEnabled());
    EXPECT_EQ(find(root, "zero")->getAnchorPoint(), (Vec2{0, 0.5f}));
    EXPECT_EQ(find(root, "zero")->getPosition(), Vec2::ZERO);
}

TEST_F(LoaderTest, EachLayoutFindsItsOwnImages) {
    folder.Write("ui/a/bg.png", kivo::tests::PictureFile("r"));
    folder.Write("ui/b/bg.png", kivo::tests::PictureFile("rrr"));
    const std::string image = R"({"classname": "ImageView", "images": [{"name": "bg.png"}]})";
    writeTree("ui/a/part.json", image);
    writeTree("ui/b/part.csb", image);
    // The first path is relative to the folder of whole.json, the second is not. The sprite comes
    // after both, and dot.png exists only in ui, so it is found only if the nested layouts give
    // the folder back to their parent.
    writeTree("ui/whole.json", R"({"children": [{"classname": "ProjectNode", "file": "a/part.json"},
        {"classname": "ProjectNode", "file": "ui/b/part.csb"}, {"classname": "Sprite", "images": [{"name": "dot.png"}]}]})");
    std::vector<float> widths;
    for (const Node *child : CSLoader::createNode("ui/whole.json")->getChildren())
        widths.push_back(child->getContentSize().width);
    EXPECT_THAT(widths, testing::ElementsAre(1, 3, 2));
}

TEST_F(LoaderTest, BrokenLayoutsAreLoggedAndNotCached) {
    const std::string good = kivo::tests::CompiledLayout(R"({"nodeTree": {"name": "a name that is cut"}})");
    std::string deep;
    for (int level = 0; level < 5000; ++level) deep += R"({"children": [)";
    folder.Write("other.fbs", "table Other {}");
    // In foreign.csb, bytes 4 to 7 are replaced, where FlatBuffers keeps the file identifier. An
    // opacity of 256 is one more than fits in a byte. The deep layout opens 5000 levels and closes
    // none. The file other.fbs does exist, so the include cannot fail merely because its target is
    // missing.
    const std::pair<std::string, std::string> files[] = {
        {"empty.csb", ""},
        {"cut.csb", good.substr(0, good.size() - 8)},
        {"foreign.csb", std::string(good).replace(4, 4, "ABCD")},
        {"rootless.csb", kivo::tests::CompiledLayout("{}")},
        {"blank.json", " "},
        {"typo.json", R"({"nodeTree": {"opacety": 1}})"},
        {"range.json", R"({"nodeTree": {"opacity": 256}})"},
        {"deep.json", R"({"nodeTree": )" + deep},
        {"including.json", R"(include "other.fbs"; {"nodeTree": {}})"},
    };
    FileUtils::getInstance()->setNodeRelativePath("outer/");
    for (const auto &[name, bytes] : files) {
        folder.Write(name, bytes);
        CSLoader::addPreloadNodeToCache(name);
        if (name != "rootless.csb") CSLoader::preloadNode(name);
        // The preload calls above may log the same failure, and the count below is for createNode
        // alone.
        log.clear();
        EXPECT_FALSE(CSLoader::createNode(name)) << name;
        EXPECT_EQ(logged("CSLoader: the layout " + name), 1) << name;
        EXPECT_EQ(FileUtils::getInstance()->getNodeRelativePath(), "outer/");
        // With valid compiled bytes under the same name, a .csb file now loads, which shows that
        // the failure was not cached. A .json file still fails, because compiled bytes are not
        // JSON.
        folder.Write(name, good);
        EXPECT_EQ(bool(CSLoader::createNode(name)), name.ends_with("csb")) << name;
    }
    folder.Write("a.CSB", good);
    // The case of the extension matters here, so a.CSB is refused, while
    // createNodeWithFlatBuffersFile accepts the same file below.
    EXPECT_FALSE(CSLoader::createNode("a.CSB") || CSLoader::createNode("ui/shop"));
    EXPECT_EQ(logged("CSLoader: \"ui/shop\" is not the name of a layout"), 1);
    EXPECT_TRUE(CSLoader::getInstance()->createNodeWithFlatBuffersFile("a.CSB"));
    EXPECT_FALSE(CSLoader::createNode("a.b.csb"));
    EXPECT_EQ(logged("CSLoader::createNode filename=a.b.csb suffix = csb"), 1);
    EXPECT_EQ(logged("nodeWithFlatBuffersFile: a.b.csb not found"), 1);
}

TEST_F(LoaderTest, UnknownClassesKeepTheirChildren) {
    writeTree("other.json", nest("self.json"));
    writeTree("self.json", R"({"classname": "Armature", "children": [{"classname": "ProjectNode", "file": "self.json"},
        {"classname": "ProjectNode", "file": "missing.csb"}, {"classname": "ProjectNode"},
        {"classname": "ProjectNode", "file": "other.json", "name": "other"}, {"classname": "Slider", "name": "kept"}]})");
    const Node *root = CSLoader::createNode("self.json");
    ASSERT_EQ(root->getChildrenCount(), 2u);
    EXPECT_EQ(find(root, "other")->getChildrenCount(), 0u);
    EXPECT_TRUE(find<Slider>(root, "kept"));
    EXPECT_EQ(logged("unknown class \"Armature\""), 1);
    EXPECT_EQ(logged("self.json contains itself"), 2);
}

TEST_F(LoaderTest, LogsUnknownNamesOncePerFile) {
    const std::pair<std::string, std::string> slips[] = {
        {R"("classname": "Slider")", R"("classname": "Silder")"},
        {R"("relativeTo": "image")", R"("relativeTo": "imgae")"},
        {R"("property": "percent")", R"("property": "precent")"},
        {R"("node": "sprite")", R"("node": "spirte")"},
        {R"("file": "nested.json")", R"("file": "nested.jsn")"},
    };
    FileUtils::getInstance()->addSearchPath("ui");
    for (int number = 0; const auto &[right, wrong] : slips) {
        std::string layout = kivo::tests::kLayoutWithEverything;
        // Each right string must occur word for word in the layout. Otherwise find gives npos, and
        // replace throws.
        layout.replace(layout.find(right), right.size(), wrong);
        const std::string file = "ui/slip" + std::to_string(number++) + ".json";
        writeLayout(file, layout);
        log.clear();
        for (int time = 0; time < 2; ++time) {
            Node *root = CSLoader::createNode(file);
            root->runAction(CSLoader::createTimeline(file));
        }
        // Takes what follows the last space, so the word of the first slip is "Silder" with its
        // quotes.
        const std::string word = wrong.substr(wrong.rfind(' ') + 1);
        EXPECT_EQ(std::ranges::count_if(log,
                                        [&](const std::string &line) {
                                            return line.find(file) != line.npos && line.find(word) != line.npos;
                                        }),
                  1)
            << wrong;
    }
}

TEST_F(LoaderTest, LimitsTheNumberOfNodes) {
    flatbuffers::FlatBufferBuilder bytes;
    auto subtree = schema::NodeBuilder(bytes).Finish();
    // Each level refers twice to the same stored subtree. The file holds just 18 nodes, but
    // walking it as a tree meets 2^18 - 1 = 262,143.
    for (int level = 0; level < 17; ++level) {
        // The vector has to be finished before the node is started, since FlatBuffers cannot build
        // one inside the other.
        const auto children = bytes.CreateVector(std::vector{subtree, subtree});
        schema::NodeBuilder node(bytes);
        node.add_children(children);
        subtree = node.Finish();
    }
    schema::FinishLayoutBuffer(bytes, schema::CreateLayout(bytes, 0, subtree));
    folder.Write("shared.csb", {reinterpret_cast<const char *>(bytes.GetBufferPointer()), bytes.GetSize()});

    writeTree("leaf.json", "{}");
    writeTree("twig.csb", nest("leaf.json", 200));
    writeTree("tree.json", nest("twig.csb", 200));
    writeTree("wordy.json", R"({"name": ")" + std::string(100'000, 'x') + "\"}");
    // These are only 200 copies, but their names add up to 200 x 100,000 = 20 million characters,
    // so long text has to count against the limit as well.
    writeTree("book.json", nest("wordy.json", 200));
    writeTree("letters.json", R"({"classname": "RichText", "width": 1, "text": ")" + std::string(90'000, 'x') + "\"}");
    for (const char *name : {"shared.csb", "tree.json", "cached", "book.json", "letters.json"}) {
        // This round loads tree.json again with twig.csb as a cached template, whose nodes must
        // still be counted.
        if (name == std::string("cached")) CSLoader::addPreloadNodeToCache("twig.csb"), name = "tree.json";
        log.clear();
        EXPECT_FALSE(CSLoader::createNode(name)) << name;
        EXPECT_EQ(logged("too many nodes"), 1) << name;
    }

    for (int link = 0; link < 100; ++link)
        writeTree(std::to_string(link) + ".json", nest(std::to_string(link + 1) + ".json"));
    EXPECT_FALSE(CSLoader::createNode("0.json"));
    EXPECT_EQ(logged("nested too deeply"), 1);

    // Each half is below the depth limit, but both together are not, even if one half comes from the cache.
    writeTree("half.csb", nest("50.json"));
    CSLoader::addPreloadNodeToCache("half.csb");
    // The chain now runs from 49.json through half.csb to 50.json and on to 99.json. Starting at
    // 0.json puts 49 more files in front of it, which exceeds the limit.
    writeTree("49.json", nest("half.csb"));
    EXPECT_TRUE(CSLoader::createNode("49.json"));
    EXPECT_FALSE(CSLoader::createNode("0.json"));
}

// preloadNode keeps data under the name it was given, while addPreloadNodeToCache keeps a template
// under the file that the name leads to. The tag tells which version of a.csb was used.
TEST_F(LoaderTest, CachesDataByNameAndTemplatesByFile) {
    auto getVersion = [](const char *name) { return CSLoader::createNode(name)->getTag(); };
    FileUtils::getInstance()->addSearchPath("ui");
    writeTree("outer.json", nest("a.csb"));
    writeTree("ui/a.csb", R"({"tag": 1})");
    CSLoader::preloadNode("a.csb");
    writeTree("ui/a.csb", R"({"tag": 2})");
    // The name a.csb already has data with tag 1, so this call changes nothing. The name ui/a.csb
    // has none and reads tag 2 from the file.
    CSLoader::preloadNode("a.csb");
    EXPECT_EQ(std::pair(getVersion("a.csb"), getVersion("ui/a.csb")), std::pair(1, 2));

    for (const char *name : {"ui/a.csb", "a.csb", "outer.json"}) CSLoader::addPreloadNodeToCache(name);
    // The short name is logged as its file too, so ui/a.csb counts twice and outer.json once.
    EXPECT_EQ(logged("addPreloadNodeToCache: ui/a.csb") + logged("addPreloadNodeToCache: outer.json"), 3);
    writeTree("ui/a.csb", R"({"tag": 3})");
    // Changing a clone must leave the template at tag 2. The template also takes precedence over
    // the preloaded data with tag 1.
    CSLoader::createNode("a.csb")->setTag(9);
    EXPECT_EQ(std::pair(getVersion("a.csb"), getVersion("ui/a.csb")), std::pair(2, 2));
    EXPECT_TRUE(CSLoader::createNode("outer.json")->getChildByTag(2));
    // createNode has run four times since the templates were made: once before setTag, twice in
    // getVersion and once for outer.json.
    EXPECT_EQ(logged("_nodeCaches: "), 4);

    // Removing by the short name drops the template of the file, so the longer name reads tag 3
    // from disk.
    CSLoader::removePreloadNodeFromCache("a.csb");
    EXPECT_EQ(getVersion("ui/a.csb"), 3);
    CSLoader::addPreloadNodeToCache("ui/a.csb");
    // This clears the templates but not the preloaded data, so a.csb falls back to tag 1.
    CSLoader::clearPreloadNodeCache();
    EXPECT_EQ(getVersion("a.csb"), 1);

    // With the file gone, a.csb could come only from memory, which destroyInstance has to empty.
    std::filesystem::remove("ui/a.csb");
    FileUtils::getInstance()->purgeCachedEntries();
    CSLoader::addPreloadNodeToCache("a.csb");
    EXPECT_FALSE(CSLoader::createNode("missing.csb"));
    CSLoader::destroyInstance();
    EXPECT_FALSE(CSLoader::createNode("a.csb"));
}

} // namespace
} // namespace cocos2d::ui
