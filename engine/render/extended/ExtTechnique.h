#pragma once

#include "engine/device/DeviceCaps.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/extended/IExtTechnique.h"

namespace kivo::render {

class EffectVariants;
class SceneContext;
struct ExtContext;

// Base class of the extended techniques, with the functions that the registry and the render steps call. Main thread
// only.
class ExtTechnique : public virtual IExtTechnique {
public:
    int32_t GetKind() const final { return kind_; }
    const char *GetName() const final { return name_; }
    const char *GetDescription() const final { return description_.c_str(); }
    bool CheckDeviceCaps() const final { return D3DDevice::Instance().CheckCaps(requirements_); }
    bool IsPlanarShadow() const override { return false; }
    IParamTable *GetParamTable() const final { return params_.get(); }

    // Called when the technique is first requested, and again for later requests until it succeeds.
    virtual bool Init() { return true; }
    // Called when the renderer ends, also if Init was never called. This implementation undoes LoadEffect.
    virtual void Release();
    // Called when everything queued so far has been drawn. With several views of a scene, that happens several times
    // per frame.
    virtual void OnViewsEnd() {}
    virtual void OnFrameEnd() {}
    virtual void OnDeviceLost() {}
    virtual bool OnDeviceReset() { return true; }

    // Draws the scene's objects of this kind, at the technique's position in the forward pipeline. Some techniques also
    // draw after post-processing.
    virtual void Render(SceneContext &) {}
    virtual void RenderAfterPostProcess(SceneContext &) {}
    // Called for an object that has values of its own.
    virtual bool SetObjectParams(ExtContext &, const IParamTable & /*extra*/) { return true; }
    // For techniques that store their objects themselves.
    virtual int32_t CountOwnObjects(const SceneContext &) const { return 0; }

protected:
    // `description` is in UTF-8.
    ExtTechnique(int32_t kind, const char *name, const char *description);
    ~ExtTechnique() override;

    // What most techniques do in Init: creates variants_, and params_ as a clone of their default values. Does nothing
    // if that is done already.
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
