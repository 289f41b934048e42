#include "engine/zidaruz/ZidarUZ.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/States.h"
#include "engine/game/IGame.h"
#include "engine/render/ID3DDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Mistakes.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/zidaruz/CocosFileProxy.h"
#include "engine/zidaruz/CocosSpaceObject.h"
#include "engine/zidaruz/ZidarUzPostProcess.h"
#include "engine/zidaruz/hal/KivoCocosRenderer.h"
#include "engine/zidaruz/script/PythonEngine.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLViewImpl.h"
#include "uikit/base/Log.h"

namespace kivo::zidaruz {

using cocos2d::Director;
using common::g_interfaces;

namespace {

void ForwardLogLine(int level, const char *text) {
    constexpr int levelOfOtherLines = 20;
    if (ZidarUZ::Instance().IsShuttingDown()) return;
    if (level < cocos2d::kLogWarning) return common::LogPrint(levelOfOtherLines, "%s", text);
    const std::string line = python::GetScriptLocation() + text;
    if (level < cocos2d::kLogError)
        common::LogWarning("%s", line.c_str());
    else
        common::LogError("%s", line.c_str());
}

cocos2d::Size GetWindowSize() {
    const game::RenderSettings &display = g_interfaces.game->GetRenderSettings();
    return {float(display.clientWidth), float(display.clientHeight)};
}

class ZidarUZRenderStep final : public render::ICustomStep {
    void Render() override {
        // The kit sets all states that it knows. These are the others, which an earlier step may have changed.
        device::KivoDevice &device = *device::KivoDevice::Current();
        device.ApplyRenderState(fx::RS_FillMode, fx::FillTriangle);
        device.ApplyRenderState(fx::RS_ZOffsetScale, 0);
        device.ApplyRenderState(fx::RS_ZOffsetUnit, 0);
        if (Director *director = Director::findInstance()) director->doRender();
    }
};

} // namespace

ZidarUZ &ZidarUZ::Instance() {
    static ZidarUZ &ui = *new ZidarUZ;
    return ui;
}

// --- Start and end

bool ZidarUZ::Init() {
    if (!g_interfaces.d3dDevice || !g_interfaces.d3dDevice->GetDevice()) {
        common::LogWarning("No graphics device: the UI is disabled.");
        return true;
    }
    const utils::XmlDoc *config = g_interfaces.game->GetConfig();
    settings_ = config ? UiSettings::Read(*config) : UiSettings();
    isShuttingDown_ = isTouchHandled_ = isPressHandled_ = false;
    touchingButton_.reset();
    if (!std::exchange(renderStep_, std::make_shared<ZidarUZRenderStep>()))
        g_interfaces.d3dDevice->AddDeviceCallback(this);
    StartKit();
    return true;
}

void ZidarUZ::StartKit() {
    cocos2d::setLogHook(ForwardLogLine);
    CocosFileProxy::install();
    PythonEngine::Instance().Start();
    KivoCocosRenderer::install();
    settings_.Apply();
    const cocos2d::Rect frame(cocos2d::Vec2::ZERO, GetWindowSize());
    Director::getInstance()->setOpenGLView(cocos2d::GLViewImpl::createWithRect("ZidarUZ", frame));
    OnDeviceReset();
}

Director *ZidarUZ::GetDirector() {
    if (!renderStep_) return nullptr;
    if (!Director::getInstance()->getOpenGLView()) StartKit();
    return Director::getInstance();
}

void ZidarUZ::Prerelease() {
    isShuttingDown_ = true;
    if (std::exchange(renderStep_, nullptr)) g_interfaces.d3dDevice->RemoveDeviceCallback(this);
    scenesBefore_.DetachAll();
    scenesAfter_.DetachAll();
    PythonEngine::Instance().Stop();
    CocosSpaceObject::UnbindAll();
    ZidarUzPostProcess::instance().releaseAll();
    // Drain the pool first, because destroying its objects may still need the director.
    cocos2d::AutoreleasePool::getCurrent()->drain();
    if (Director *director = Director::findInstance()) director->purge();
    cocos2d::AutoreleasePool::getCurrent()->drain();
    KivoCocosRenderer::releaseAll();
}

// --- The frame

void ZidarUZ::Update() {
    if (Director *director = GetDirector()) {
        // Ignores the game speed, so that a menu also moves while the game is frozen.
        director->advanceTime(g_interfaces.game->GetFrameDelta() / 1000);
        director->updateLogic();
    }
    // The update may have ended the director. GetDirector starts the kit again, before the scripts run.
    if (const Director *director = GetDirector()) UpdateInputMethod(*director);
}

void ZidarUZ::PreRender() {
    const Director *director = GetDirector();
    const render::IRenderer *renderer = g_interfaces.renderer;
    const render::IRenderTarget *window = renderer ? renderer->GetRenderTarget(render::kBackBuffer) : nullptr;
    if (!director || !window) return;
    const auto [width, height] = window->GetSize();
    CocosSpaceObject::PlaceAll(director->getWinSize(), {float(width), float(height)});
}

void ZidarUZ::Render() {
    const Director *director = GetDirector();
    if (!director) return;
    const auto [width, height] = director->getOpenGLView()->getFrameSize();
    scenesBefore_.Render(width, height);
    if (g_interfaces.renderer) g_interfaces.renderer->AddCustomStep(renderStep_);
    scenesAfter_.Render(width, height);
    ZidarUzPostProcess::instance().apply();
}

bool ZidarUZ::IsDrawingDue() {
    const Director *director = Director::findInstance();
    return director && director->isDrawingDue();
}

void ZidarUZ::OnDeviceLost() {
    if (Director *director = Director::findInstance()) director->stopAnimation();
}

void ZidarUZ::OnDeviceReset() {
    const cocos2d::RefPtr director(GetDirector());
    if (!director) return;
    const cocos2d::RefPtr view(director->getOpenGLView());
    const cocos2d::Size design = view->getDesignResolutionSize(), frame = GetWindowSize();
    view->setFrameSize(frame.width, frame.height);
    view->setDesignResolutionSize(design.width, design.height, view->getResolutionPolicy());
    director->startAnimation();
}

} // namespace kivo::zidaruz
