#pragma once

#include "engine/zidaruz/ZidarUZ.h"
#include "platform/Window.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/FakeGame.h"
#include "uikit/base/Director.h"
#include "uikit/file/FileUtils.h"
#include "uikit/node/Scene.h"

namespace kivo::tests {

// The UI as the client has it, on the real renderer and device, with a scene that runs from the first frame on. Link
// kivo_zidaruz and what RendererRig asks for.
//
//     UiRig rig(64, 32);
//     rig.scene->addChild(...);
//     EXPECT_EQ(rig.ShowUi().Letters(2, 1), "r.");
class UiRig : public render::RendererRig {
public:
    // `section` is kivo.xml's element "zidaruz", `settings` are the attributes of its "render".
    explicit UiRig(int32_t width = 64, int32_t height = 64, const std::string &section = {},
                   const std::string &settings = {})
        : RendererRig(width, height, settings) {
        game_.config.LoadFromMemory("<kivo>" + section + "</kivo>");
        game_.SetResolution({width, height, width, height});
        game::SetCurrent(&game_);
        renderer.SetBackgroundColor(0xff000000);
        ui.Init();
        game_.config = {}; // as the game lets go of it
        cocos2d::Director::getInstance()->runWithScene(scene = cocos2d::Scene::create());
    }
    ~UiRig() {
        ui.Prerelease();
        cocos2d::FileUtils::destroyInstance();
        game::SetCurrent(nullptr);
    }

    // A tick and a frame. `before` and `after` queue what the game draws round the UI.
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
    // The whole road of a change of the mode.
    void Resize(int32_t width, int32_t height) {
        game_.SetResolution({width, height, width, height});
        platform::ResizeWindow(GetWindow(), {width, height});
        if (renderer.SetRenderMode({width, height}) != 0) throw std::runtime_error("The mode is refused");
    }

    zidaruz::ZidarUZ &ui = zidaruz::ZidarUZ::Instance();
    cocos2d::Scene *scene = nullptr; // the director holds it

private:
    struct Game : FakeGame {
        utils::XmlDoc *GetConfig() const override { return config ? &config : nullptr; }
        mutable utils::XmlDoc config;
    } game_;
};

} // namespace kivo::tests
