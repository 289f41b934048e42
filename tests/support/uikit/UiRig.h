#pragma once

#include "engine/zidaruz/ZidarUZ.h"
#include "platform/Window.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/FakeGame.h"
#include "uikit/base/Director.h"
#include "uikit/file/FileUtils.h"
#include "uikit/node/Scene.h"

namespace kivo::tests {

// The UI as the client uses it, with the real renderer and device, and a scene that runs from the first frame. Link
// kivo_zidaruz and the libraries that RendererRig needs.
//
//     UiRig rig(64, 32);
//     rig.scene->addChild(...);
//     EXPECT_EQ(rig.ShowUi().Letters(2, 1), "r.");
class UiRig : public render::RendererRig {
public:
    // `section` is the element "zidaruz" of kivo.xml, `settings` are the attributes of its element "render".
    explicit UiRig(int32_t width = 64, int32_t height = 64, const std::string &section = {},
                   const std::string &settings = {})
        : RendererRig(width, height, settings) {
        game_.config.LoadFromMemory("<kivo>" + section + "</kivo>");
        game_.SetResolution({width, height, width, height});
        game::SetCurrent(&game_);
        renderer.SetBackgroundColor(0xff000000);
        ui.Init();
        game_.config = {}; // the game also releases its configuration after the start
        cocos2d::Director::getInstance()->runWithScene(scene = cocos2d::Scene::create());
    }
    ~UiRig() {
        ui.Prerelease();
        cocos2d::FileUtils::destroyInstance();
        game::SetCurrent(nullptr);
    }

    // Updates the UI and draws a frame. `before` and `after` can draw below and above the UI.
    Picture ShowUi(
        const std::function<void()> &before = [] {}, const std::function<void()> &after = [] {}) {
        ui.Update();
        return Show([&] {
            before();
            ui.PreRender();
            ui.Render();
            ui.PostRender();
            after();
        });
    }
    // Changes the resolution of the game, the window, and the renderer.
    void Resize(int32_t width, int32_t height) {
        game_.SetResolution({width, height, width, height});
        platform::ResizeWindow(GetWindow(), {width, height});
        if (renderer.SetRenderMode({width, height}) != 0) throw std::runtime_error("The mode is refused");
    }

    zidaruz::ZidarUZ &ui = zidaruz::ZidarUZ::Instance();
    cocos2d::Scene *scene = nullptr; // owned by the director

private:
    struct Game : FakeGame {
        utils::XmlDoc *GetConfig() const override { return config ? &config : nullptr; }
        mutable utils::XmlDoc config;
    } game_;
};

} // namespace kivo::tests
