#include "engine/zidaruz/script/ScriptModule.h"

#include "engine/script/Errors.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/world/script/PyScene.h"
#include "engine/zidaruz/ZidarUZ.h"
#include "engine/zidaruz/ZidarUzPostProcess.h"
#include "engine/zidaruz/script/KitModules.h"
#include "engine/zidaruz/script/PyCocosSpaceObject.h"
#include "engine/zidaruz/script/PythonEngine.h"
#include "uikit/base/KitSettings.h"
#include "uikit/sprite/MergedSpriteFrameMgr.h"
#include "uikit/sprite/SpriteFrame.h"

namespace kivo::zidaruz {

using namespace python;

namespace {

// --- zidaruz

std::array<float, 4> GetMergedSpriteFrame(const char *path) {
    const cocos2d::SpriteFrame *frame =
        PythonEngine::IsRunning() ? cocos2d::MergedSpriteFrameMgr::getInstance()->getSpriteFrame(path) : nullptr;
    const cocos2d::Rect rect = frame ? frame->getRect() : cocos2d::Rect::ZERO;
    return {rect.origin.x, rect.origin.y, rect.size.width, rect.size.height};
}

Ref AddPostUiProcess(const char *name) {
    if (!PythonEngine::IsRunning()) Raise(PyExc_RuntimeError, "The UI is not running");
    const render::MaterialPtr material =
        render::Hold(ZidarUzPostProcess::instance().addFilter(render::kBackBuffer, name));
    if (!material) Raise(PyExc_RuntimeError, "Failed to add the post UI process %s", name);
    return MakeValue(*material);
}

constexpr PyMethodDef kFunctions[] = {
    Function<GetMergedSpriteFrame>("get_merged_sprite_frame", "sprite frame, that merged"),
    Function<AddPostUiProcess>("add_post_ui_process", "process, that post cocos-ui"),
    Function<[] { ZidarUzPostProcess::instance().clearAll(); }>("clear_post_ui_process",
                                                                "clear process, that post cocos-ui"),
    Function<[](bool on) { cocos2d::g_kitSettings.labelUndoPrepare = on; }>("enable_label_undo_prepare",
                                                                            "EnableLabelUndoPrepare"),
    Function<[](float ratio) { cocos2d::g_kitSettings.ttfLetterCacheRatio = ratio; }>("set_ttf_letter_cache_ratio",
                                                                                      "SetTtfLetterCacheRatio"),
};

// --- zidaruz.render_step

world::IScene *ReadScene(PyObject *value) {
    world::IScene *scene = Instance<world::PyScene>::Check(value) ? Instance<world::PyScene>::Of(value).Get() : nullptr;
    if (!scene) Raise(PyExc_TypeError, "Invalid Scene!");
    return scene;
}

int AttachRenderStep(Arguments arguments) {
    PyObject *scene;
    FrameRect rect;
    arguments.Parse("O|(ffff)", &scene, &rect.left, &rect.top, &rect.right, &rect.bottom);
    return ZidarUZ::Instance().AttachRenderStep(ReadScene(scene), rect);
}

int AttachRenderStep0(PyObject *scene) { return ZidarUZ::Instance().AttachRenderStep0(ReadScene(scene)); }

template <auto operation>
void Detach(Arguments) {
    (ZidarUZ::Instance().*operation)();
}

constexpr PyMethodDef kRenderStepFunctions[] = {
    Function<AttachRenderStep>("attach_render_step",
                               "attach_render_step(scene, rect = (0, 0, 1, 1)) -> int\n"
                               "Draws the objects of a scene over the UI in every frame, without its background. The "
                               "rectangle is (left, top, right, bottom), from 0 to 1 of the window. Returns the index "
                               "of the step, or -1. There can be several. Keep a reference to the scene."),
    Function<Detach<&ZidarUZ::DetachLastRenderStep>>("detach_last_render_step", "detach_last_render_step()\n"
                                                                                "Removes the last scene over the UI."),
    Function<Detach<&ZidarUZ::DetachAllRenderSteps>>("detach_all_render_steps", "detach_all_render_steps()\n"
                                                                                "Removes all scenes over the UI."),
    Function<AttachRenderStep0>("attach_render_step0", "attach_render_step0(scene) -> int\n"
                                                       "Draws the objects of a scene under the UI in every frame, over "
                                                       "the whole window. Otherwise like attach_render_step."),
    Function<Detach<&ZidarUZ::DetachAllRenderSteps0>>("detach_all_render_steps0", "detach_all_render_steps0()\n"
                                                                                  "Removes all scenes under the UI."),
};

PyObject *Require(PyObject *module) {
    if (!module) RaisePending();
    return module;
}

} // namespace

bool CreateScriptModule(const world::IPyWorld *worldTypes) {
    try {
        PyObject *module =
            Require(CreateModule({.name = "zidaruz", .doc = "Cocos2dx UI System", .functions = kFunctions}));
        CreateKitModules(module);
        PyObject *steps =
            Require(CreateModule({.name = "render_step",
                                  .doc = "Module render_step includes func like attach_render_step and so "
                                         "on just same as movieplay.movie.attach_render_step",
                                  .functions = kRenderStepFunctions}));
        Checked(PyObject_SetAttrString(module, "render_step", steps));
        AddCocosSpaceObjectType(module, worldTypes);
        return true;
    } catch (...) {
        SetCaughtError();
        CheckScriptError();
        return false;
    }
}

} // namespace kivo::zidaruz
