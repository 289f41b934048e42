// A property that is set on a widget must look as if it had been set on each of its parts.

#include "tests/support/uikit/WidgetFixture.h"
#include "uikit/node/Camera.h"
#include "uikit/node/LayerColor.h"
#include "uikit/richtext/RichText.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/CheckBox.h"
#include "uikit/ui/ImageView.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/LoadingBar.h"
#include "uikit/ui/ObjectFactory.h"
#include "uikit/ui/Slider.h"
#include "uikit/ui/Text.h"
#include "uikit/ui/TextField.h"

namespace cocos2d::ui {
namespace {

struct PartsTest : WidgetFixture {
    // Everything that the device receives for a draw, except which textures it uses.
    using Draw = std::tuple<const void *, bool, std::vector<std::pair<int, int>>, std::vector<uint8_t>,
                            std::map<std::string, std::vector<float>>>;

    // Draws a frame with two cameras, and with a cover above everything that has no global order of its own.
    std::vector<Draw> see(Widget *widget) {
        if (!widget->isRunning()) {
            scene->removeAllChildren();
            Camera *camera = Camera::createOrthographic(100, 100, -1, 1);
            camera->setCameraFlag(CameraFlag::USER1);
            Node *cover = LayerColor::create(Color4B::BLACK, 300, 300);
            cover->setGlobalZOrder(1);
            for (Node *node : {static_cast<Node *>(camera), cover, static_cast<Node *>(widget)}) scene->addChild(node);
        }
        renderer.draws.clear();
        scene->render(Director::getInstance()->getRenderer());
        std::vector<Draw> draws;
        for (const auto &draw : renderer.draws) {
            std::vector<std::pair<int, int>> textures;
            for (const auto &texture : draw.textures)
                if (texture) textures.emplace_back(texture->width, texture->height);
            draws.emplace_back(draw.pixelShader.get(), bool(draw.target), textures, draw.vertexBytes, draw.constants);
        }
        return draws;
    }
    static void forEach(Node &node, const std::function<void(Node &)> &visit) {
        visit(node);
        std::vector<RefPtr<Node>> below(node.getChildren().begin(), node.getChildren().end());
        if (const auto *owner = dynamic_cast<ProtectedNode *>(&node))
            below.insert(below.end(), owner->getProtectedChildren().begin(), owner->getProtectedChildren().end());
        for (Node *child : below) forEach(*child, visit);
    }
};

template <class T>
std::function<void(Widget &)> on(void (*fill)(T &)) {
    return [fill](Widget &widget) { fill(static_cast<T &>(widget)); };
}

void fillPanel(Layout &panel) {
    panel.setContentSize({40, 30});
    panel.setBackGroundColorType(Layout::BackGroundColorType::SOLID);
    panel.setBackGroundImage("square.png");
}

// Makes each widget show all kinds of parts that it has.
const std::map<std::string, std::function<void(Widget &)>> kFillers = {
    {"ImageView", on<ImageView>([](ImageView &view) { view.loadTexture("wide.png"); })},
    {"LoadingBar", on<LoadingBar>([](LoadingBar &bar) {
         bar.loadTexture("wide.png");
         bar.setPercent(50);
     })},
    {"CheckBox", on<CheckBox>([](CheckBox &box) {
         box.loadPicture(CheckBox::kBox, "square.png");
         box.loadPicture(CheckBox::kTick, "dot.png");
         box.setSelected(true);
     })},
    {"Slider", on<Slider>([](Slider &slider) {
         slider.loadBarTexture("wide.png");
         slider.loadSlidBallTextureNormal("square.png");
     })},
    {"Button", on<Button>([](Button &button) {
         button.loadTextureNormal("wide.png");
         button.setTitleFontName("DejaVu Sans");
         button.setTitleText("Go");
     })},
    {"Text", on<Text>([](Text &text) {
         text.setFontName("DejaVu Sans");
         text.setRichMode(true);
         text.setString("a #Rred#n dot #p(dot.png)");
     })},
    {"TextField", on<TextField>([](TextField &field) {
         field.setFontName("DejaVu Sans");
         field.setString("typed");
         field.attachWithIME(); // this shows the caret
     })},
    {"RichText", on<RichText>([](RichText &text) {
         text.initWithStr("a <u>line</u> <img=\"square.png\">", "DejaVu Sans", 12, {200, 0});
         text.pushBackElement(RichElementCustomNode::create(Sprite::create("dot.png")));
     })},
    {"Layout", on(fillPanel)},
    {"HBox", on(fillPanel)},
    {"VBox", on(fillPanel)},
    {"RelativeBox", on(fillPanel)},
    {"ScrollView", on(fillPanel)},
    {"ListView", on(fillPanel)},
    {"CircleListView", on(fillPanel)},
    {"StepListView", on(fillPanel)},
    {"PageView", on(fillPanel)},
};

TEST_F(PartsTest, OrderProgramAndCameraMaskAffectAllParts) {
    const std::map<std::string, std::function<void(Node &)>> looks = {
        {"order", [](Node &node) { node.setGlobalZOrder(2); }},
        {"program",
         [](Node &node) {
             node.setGLProgramState(
                 GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_GRAYSCALE));
         }},
        {"camera mask", [](Node &node) { node.setCameraMask(uint16_t(CameraFlag::USER1), false); }}};
    for (const auto &[name, fill] : kFillers)
        for (const auto &[look, set] : looks) {
            SCOPED_TRACE(name + ", " + look);
            auto make = [&] {
                auto *widget = dynamic_cast<Widget *>(ObjectFactory::getInstance()->createObject(name));
                widget->setAnchorPoint(Vec2::ZERO);
                return RefPtr(widget);
            };
            const RefPtr apart = make(), before = make(), after = make();
            fill(*apart);
            see(apart); // for the layout, and because draws in a plain color still have the textures of the draw before
            const std::vector<Draw> plain = see(apart);
            // If a panel gets a global order, its background still stays below its contents. A panel that clips moves
            // as a whole.
            const auto *raisedPanel = look == "order" ? dynamic_cast<Layout *>(apart.get()) : nullptr;
            raisedPanel ? set(*apart) : forEach(*apart, set);
            const std::vector<Draw> wanted = see(apart);
            EXPECT_EQ(wanted == plain, raisedPanel && !raisedPanel->isClippingEnabled());

            set(*before);
            fill(*before);
            EXPECT_TRUE(see(before) == wanted) << "set first";
            fill(*after);
            see(after);
            const RefPtr ownProgram = after->getGLProgramState();
            set(*after);
            EXPECT_TRUE(see(after) == wanted) << "set last";
            after->setGlobalZOrder(0);
            after->setGLProgramState(ownProgram);
            after->setCameraMask(uint16_t(CameraFlag::DEFAULT), false);
            see(after);
            EXPECT_TRUE(see(after) == plain) << "taken back";
            set(*after);
            if (name == "TextField") continue; // a cloned field has no caret
            EXPECT_TRUE(see(after->clone()) == wanted) << "cloned";
        }
}

TEST_F(PartsTest, RemovedPartsGetTheirOwnSettingsBack) {
    const RefPtr text = makeRef<RichText>();
    const RefPtr sprite = Sprite::create("dot.png");
    GLProgramState *own = sprite->getGLProgramState();
    const RefPtr element = RichElementCustomNode::create(sprite);
    text->pushBackElement(element);
    text->setGlobalZOrder(2);
    text->setCameraMask(uint16_t(CameraFlag::USER1));
    text->setGLProgramState(GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_GRAYSCALE));
    text->formatText();
    auto expectLent = [&](const Node &node, bool lent) {
        EXPECT_EQ(node.getGlobalZOrder(), lent ? 2 : 0);
        EXPECT_EQ(node.getCameraMask(), uint16_t(lent ? CameraFlag::USER1 : CameraFlag::DEFAULT));
        EXPECT_EQ(node.getGLProgramState() == own, !lent);
    };
    expectLent(*sprite, true);
    expectLent(*sprite->clone(), false);
    text->removeElement(element);
    text->formatText();
    expectLent(*sprite, false);
}

TEST_F(PartsTest, LabelsGetTheirOwnProgramBack) {
    Label *label = Label::createWithTTF("Go", "DejaVu Sans", 20);
    const RefPtr own = label->getGLProgramState();
    label->setGLProgramState(GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_GRAYSCALE));
    label->enableOutline(Color4B::BLACK, 2);
    label->setGLProgramState(own);
    Label *fresh = Label::createWithTTF("Go", "DejaVu Sans", 20);
    fresh->enableOutline(Color4B::BLACK, 2);
    EXPECT_EQ(label->getGLProgram(), fresh->getGLProgram());
    EXPECT_NE(label->getGLProgram(), own->getGLProgram());
}

} // namespace
} // namespace cocos2d::ui
