/*
 * Checks how widgets that ask for a texture later receive it in the following frames. A deferred
 * call queues the widget, a scheduled step works through the queue under a time and a count limit,
 * and the load callback runs when a texture has arrived. The tests let frames pass by hand, then
 * read sizes, `received` and the log. The limits and the switch for deferred loading are global,
 * and the base fixture's destructor sets them back.
 */
#include "tests/uikit/loader/LayoutFixture.h"
#include "uikit/texture/TextureCache.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/ImageView.h"

#include <thread>

namespace cocos2d::ui {
namespace {

struct DeferredTest : LayoutFixture {
    DeferredTest() {
        CSLoader::setIsLoadTexture(false);
        CSLoader::setLoadTextureLimit(60, 15); // long enough for a busy machine
    }

    // Creates images that load a texture later. Each appends a letter to `received` when its texture has arrived.
    std::vector<ImageView *> queueImages(int count) {
        std::vector<ImageView *> images;
        for (int index = 0; index < count; ++index) {
            ImageView *image = images.emplace_back(show(ImageView::create()));
            image->setLoadCallback([this, index](ImageView *) { received += char('a' + index % 26); });
            image->loadTextureDeferred("wide.png");
        }
        return images;
    }
    static bool isStepping() {
        return Scheduler::getInstance()->isScheduled("loadDeferredTextures", &PictureQueue::getInstance());
    }
};

// The first image is queued twice but loads once, and the second leaves its parent and never
// loads, so 39 remain. At 15 per frame the passes load 15, 15 and 9, which gives 24 letters for
// the last two.
TEST_F(DeferredTest, LoadsAFewWidgetsPerFrameInOrder) {
    const std::vector<ImageView *> images = queueImages(40);
    images[0]->loadTextureDeferred("wide.png");
    images[1]->removeFromParent();
    tick(0);
    EXPECT_EQ(images[0]->getContentSize(), Size::ZERO);
    pass(1);
    EXPECT_EQ(takeReceived(), "acdefghijklmnop");
    EXPECT_EQ(images[0]->getContentSize(), (Size{8, 2}));
    pass(1);
    EXPECT_TRUE(isStepping());
    pass(1);
    EXPECT_EQ(takeReceived().size(), 24u);
    EXPECT_FALSE(isStepping());
    EXPECT_EQ(images[39]->getReferenceCount(), 1u);
}

// A limit of zero seconds, or a count of zero or less, loads nothing. With 2 ms, a callback that
// sleeps for 3 ms uses up the frame after one image, so two passes give two letters.
TEST_F(DeferredTest, StopsLoadingAfterTheTimeLimit) {
    for (ImageView *image : queueImages(3))
        image->setLoadCallback(
            [&](ImageView *) { std::this_thread::sleep_for(std::chrono::milliseconds(3)), received += "x"; });
    for (const auto &[seconds, count] : {std::pair(0.f, 15), {1.f, 0}, {1.f, -1}}) {
        CSLoader::setLoadTextureLimit(seconds, count);
        pass(1);
    }
    EXPECT_EQ(received, "");
    CSLoader::setLoadTextureLimit(0.002f, 15);
    pass(2);
    EXPECT_EQ(received, "xx");
}

TEST_F(DeferredTest, LoadsCachedAndAbsoluteFilesImmediately) {
    Director::getInstance()->getTextureCache()->addImage("ui/dot.png");
    Button *button = show(Button::create());
    button->loadTextureNormalDeferred("ui/dot.png");
    EXPECT_EQ(button->getContentSize().width, 2);
    button->loadTextureNormalDeferred(folder.Path() / "ui/square.png");
    EXPECT_EQ(button->getContentSize().width, 4);
    EXPECT_FALSE(isStepping());

    button->loadTextureNormalDeferred("wide.png");
    button->loadTexturePressedDeferred("missing.png");
    EXPECT_EQ(button->getContentSize().width, 4);
    // The immediate load replaces the one still queued for the normal state, so the width ends at
    // 2 and not at the 8 of wide.png. The pressed image stays queued and logs its failure.
    button->loadTextureNormal("ui/dot.png");
    pass(1);
    EXPECT_EQ(button->getContentSize().width, 2);
    EXPECT_EQ(logged("cannot load image"), 1);
    button->loadTexturePressedDeferred("missing.png");
    EXPECT_TRUE(isStepping());
}

TEST_F(DeferredTest, AMissingFileKeepsTheOldImage) {
    ImageView *image = show(ImageView::create("ui/dot.png"));
    image->loadTextureDeferred("wide.png");
    std::filesystem::remove("wide.png");
    // Without this, a file lookup could still be answered from memory although the file is gone.
    FileUtils::getInstance()->purgeCachedEntries();
    pass(1);
    EXPECT_EQ(image->getContentSize(), (Size{2, 2}));
    EXPECT_EQ(logged("cannot load image"), 1);
}

TEST_F(DeferredTest, ClonedLayoutsLoadImagesFromTheirFolder) {
    writeTree("ui/late.csb", R"({"children": [
        {"classname": "ImageView", "name": "image", "images": [{"name": "square.png"}], "width": 30},
        {"classname": "ImageView", "name": "FrameSyncBG", "images": [{"name": "wide.png"}]},
        {"classname": "CheckBox", "name": "box", "images": [{"name": "dot.png"}]}]})");
    CSLoader::addPreloadNodeToCache("ui/late.csb");
    const RefPtr waiting = CSLoader::createNode("ui/late.csb");
    // The layout sets only the width, so the height stays 0 until the picture, 4 high, arrives.
    EXPECT_EQ(find(waiting, "image")->getContentSize(), (Size{30, 0}));
    EXPECT_EQ(find(waiting, "FrameSyncBG")->getContentSize().width, 8);
    EXPECT_EQ(find(waiting, "box")->getContentSize().width, 2);

    CSLoader::setIsLoadTexture(true);
    EXPECT_EQ(find(CSLoader::createNode("ui/late.csb"), "image")->getContentSize(), (Size{30, 4}));
    EXPECT_EQ(find(waiting, "image")->getContentSize(), (Size{30, 0}));
    pass(1);
    EXPECT_EQ(find(waiting, "image")->getContentSize(), (Size{30, 4}));
}

TEST_F(DeferredTest, CallbacksMayQueueTheWidgetAgainOrEndTheLoader) {
    const std::vector<ImageView *> images = queueImages(2);
    images[0]->setLoadCallback([](ImageView *image) { image->loadTextureDeferred("ui/dot.png"); });
    pass(1);
    EXPECT_EQ(images[0]->getContentSize().width, 2);

    // The first callback ends the loader while the second image is still queued. That image keeps
    // the 8 of wide.png, is no longer referenced by the queue, and can be queued again afterwards.
    images[0]->setLoadCallback([](ImageView *) { CSLoader::destroyInstance(); });
    for (ImageView *image : images) image->loadTextureDeferred("ui/square.png");
    pass(3);
    EXPECT_EQ(images[1]->getContentSize().width, 8);
    EXPECT_EQ(images[1]->getReferenceCount(), 1u);
    EXPECT_FALSE(CSLoader::isLoadTexture());

    images[1]->loadTextureDeferred("fonts/second.png");
    pass(1);
    EXPECT_EQ(images[1]->getContentSize().width, 16);
}

} // namespace
} // namespace cocos2d::ui
