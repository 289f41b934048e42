// What scripts draw before and after the UI. Covers cases that the games in tests/game/ui_* cannot check.

#include "engine/kvimage/PixelFormats.h"
#include "engine/world/IPyWorld.h"
#include "engine/world/World.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/WorldModule.h"
#include "engine/zidaruz/ZidarUzPostProcess.h"
#include "engine/zidaruz/hal/KivoCocosTexture2D.h"
#include "engine/zidaruz/script/ScriptModule.h"
#include "tests/support/Script.h"
#include "tests/support/uikit/UiRig.h"
#include "tests/support/world/Square.h"
#include "uikit/sprite/Sprite.h"

namespace kivo::zidaruz {
namespace {

using namespace tests;
using testing::HasSubstr;

const bool g_usesScripts = UseInterpreter([] {
    world::CreateWorldModule();
    CreateScriptModule(&world::GetPyWorld());
});

struct Scripts : testing::Test {
    Scripts() {
        common::g_interfaces.world = &world;
        world.Init(30);
    }
    ~Scripts() override {
        world.Shutdown();
        common::g_interfaces.world = nullptr;
        EXPECT_EQ(rig.GetWarnings(), "");
    }

    // Creates a scene with this global name. A square of this color fills its view.
    void AddWorldScene(const std::string &name, uint32_t color) {
        ASSERT_EQ(Execute("import world; s = " + name + " = world.scene(); s.create_camera(True).set_perspect(90, 1)"),
                  "");
        world::IScene &scene = python::ReadValue<world::IScene>(PyDict_GetItemString(Globals(), "s"));
        Place(scene, new Square(color), {0, 0, 0.5f});
        ASSERT_EQ(Execute("s.active_camera.z_range = 0.1, 10; s.update(); del s"), "");
    }

    UiRig rig{64, 32};
    world::World &world = world::World::Instance();
};

TEST_F(Scripts, AttachWorldScenesBelowAndAboveTheUi) {
    AddWorldScene("under", 0xff0000ff);
    AddWorldScene("over", 0xff00ff00);
    ASSERT_EQ(Execute(R"(
from zidaruz import cc, render_step
cc.Director.getInstance().updateLogic()
cc.Director.getInstance().getRunningScene().addChild(cc.LayerColor.create(cc.Color4B(255, 0, 0, 255), 64, 16))
render_step.attach_render_step0(under)
render_step.attach_render_step(over, (0.5, 0.25, 0.75, 1)))"),
              "");
    EXPECT_EQ(rig.ShowUi().Letters(4, 4), "bbbb bbgb rrgr rrgr");
    Execute("render_step.attach_render_step(over)");
    EXPECT_EQ(rig.ShowUi().Letters(2, 2), "gg gg");
    Execute("render_step.detach_last_render_step(); render_step.detach_all_render_steps0()");
    EXPECT_EQ(rig.ShowUi().Letters(4, 4), ".... ..g. rrgr rrgr");
    Execute("del under, over");
    EXPECT_EQ(rig.ShowUi().Letters(4, 4), ".... .... rrrr rrrr");
}

TEST_F(Scripts, FiltersAffectOnlyTheirTarget) {
    rig.folder.Write("swap.kfx", R"(technique Swap { pass {
        VertexShader = "swap.vs" vs_3_0 main; PixelShader = "swap.ps" ps_3_0 main; } })");
    rig.folder.Write("swap_gl.vs", "attribute vec3 position; void main() { gl_Position = vec4(position, 1.0); }");
    rig.folder.Write("swap_gl.ps",
                     "uniform sampler2D Tex0; void main() { gl_FragColor = texture2D(Tex0, vec2(0.5)).bgra; }");
    const render::TexturePtr texture =
        rig.renderer.CreateTextureByFormat(32, 32, image::PF_A8R8G8B8, render::TextureUsage::RenderTarget);
    const render::TargetId target = rig.renderer.CreateTextureTargetWithDepth(texture.get());
    rig.renderer.GetRenderTarget(target)->SetClearColor(0xffff0000);

    // The left half of the window shows the content of the target from the previous frame.
    auto *shared = cocos2d::makeAutoreleased<cocos2d::Texture2D>();
    shared->initWithHalTexture(std::make_shared<KivoCocosTexture2D>(texture->GetDeviceTexture()));
    cocos2d::Sprite *sprite = cocos2d::Sprite::createWithTexture(shared);
    sprite->setPosition(16, 16);
    rig.scene->addChild(sprite);
    auto show = [&] {
        rig.ShowUi([&] { rig.renderer.AddRenderStep(render::StepType::UI, target, nullptr); });
        return rig.ShowUi().Letters(2, 1);
    };

    ZidarUzPostProcess &filters = ZidarUzPostProcess::instance();
    ASSERT_TRUE(filters.addFilter(target, "swap.fx::Swap"));
    filters.removeTarget(render::kBackBuffer);
    EXPECT_EQ(show(), "b.");
    filters.removeTarget(target);
    EXPECT_EQ(show(), "r.");
    rig.renderer.ReleaseRenderTarget(target);
}

TEST_F(Scripts, AReleasedSpaceObjectIsRemovedFromItsNode) {
    ASSERT_EQ(Execute("import world, zidaruz; s = world.scene(); pin = zidaruz.cc_space_object(); s.add_object(pin)"),
              "");
    python::Instance<world::PySpaceObject>::Of(PyDict_GetItemString(Globals(), "pin")).Get()->Release();
    EXPECT_THAT(rig.GetWarnings(), HasSubstr("SpaceNode was not destroy when releasing cc space object!"));
    rig.log.Clear();
    EXPECT_EQ(Evaluate("pin.valid"), "False");
    rig.ShowUi();
    Execute("del s, pin");
}

} // namespace
} // namespace kivo::zidaruz
