#pragma once

#include "engine/device/DeviceCaps.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/extended/IExtTechnique.h"

namespace kivo::render {

class EffectVariants;
class SceneContext;
struct ExtContext;

// An extended technique as the registry and the render steps see it. Main thread.
class ExtTechnique : public virtual IExtTechnique {
public:
    int32_t GetKind() const final { return kind_; }
    const char *GetName() const final { return name_; }
    const char *GetDescription() const final { return description_.c_str(); }
    bool CheckDeviceCaps() const final { return D3DDevice::Instance().CheckCaps(requirements_); }
    bool IsPlanarShadow() const override { return false; }
    IParamTable *GetParamTable() const final { return params_.get(); }

    // At its first request, and at each later one until it succeeds.
    virtual bool Init() { return true; }
    // When the renderer ends, initialised or not. This one undoes LoadEffect.
    virtual void Release();
    // What has been queued so far is drawn; a frame with several views of a scene has several such ends.
    virtual void OnViewsEnd() {}
    virtual void OnFrameEnd() {}
    virtual void OnDeviceLost() {}
    virtual bool OnDeviceReset() { return true; }

    // Draws the scene's objects of its kind, at its place in the forward pipeline; some have a second one behind the
    // post-processing.
    virtual void Render(SceneContext &) {}
    virtual void RenderAfterPostProcess(SceneContext &) {}
    // An object comes with values of its own.
    virtual bool SetObjectParams(ExtContext &, const IParamTable & /*extra*/) { return true; }
    // For a technique that keeps its objects itself.
    virtual int32_t CountOwnObjects(const SceneContext &) const { return 0; }

protected:
    // The description is given in UTF-8.
    ExtTechnique(int32_t kind, const char *name, const char *description);
    ~ExtTechnique() override;

    // What most do in Init: the variants, and a clone of their defaults as the technique's table. Once until Release.
    bool LoadEffect(std::string_view effectPath, std::string_view techniqueName);

    device::CapsRequirement requirements_;
    ParamTablePtr params_;
    std::unique_ptr<EffectVariants> variants_;

private:
    const int32_t kind_;
    const char *const name_;
    std::string description_;
};

} // namespace kivo::render
