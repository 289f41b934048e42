#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/sfx/ControlSfxBase.h"
#include "engine/world/space/ObjectWatch.h"

#include <unordered_map>

namespace kivo::world {

// Base class of effects that change the look of the model above them, and of everything that model carries. Each object
// is restored once: when the effect stops or loses its model, or when the object leaves the scene.
class ModelCtrlSfx : public ControlSfxBase {
public:
    void DetachTargets() override { host_.Drop(); }
    void ReleaseResources() override { DetachTargets(); }
    // The model that was changed in the last update, or null once the effect has let go of it.
    const Model *GetHost() const { return host_.Get(); }

protected:
    using ControlSfxBase::ControlSfxBase;

    void OnStateChanged(SfxState old) override;
    // Finds the model above the effect and keeps it as the host. Null if there is none. Hot path.
    Model *FindHost();
    // Call before changing an object, so that it is restored later. True the first time. Hot path.
    bool Claim(ISpaceObject &object);
    // Undoes what the effect did to the object.
    virtual void Restore(ISpaceObject &object) = 0;
    // For use in Restore: resets the effect layer of the model's materials.
    void ResetLayer(Model &model);

private:
    // Values that a script has set on a material directly. They would be lost when the material group applies its
    // layers.
    struct MaterialOverride {
        int32_t material;
        render::TransparentMode mode;
        uint8_t alpha;
    };
    struct Claimed {
        explicit Claimed(ModelCtrlSfx &effect) : object([&effect](ISpaceObject &lost) { effect.Restore(lost); }) {}

        ObjectWatch<ISpaceObject> object;
        std::vector<MaterialOverride> materialOverrides;
    };

    static std::vector<MaterialOverride> FindMaterialOverrides(render::IMaterialGroup &materials);
    static void SetMaterialOverrides(render::IMaterialGroup &materials, std::span<const MaterialOverride> looks);
    void RestoreAll();

    std::unordered_map<const ISpaceObject *, Claimed> claims_; // keys are only compared, never dereferenced
    ObjectWatch<Model> host_{[this](Model &) { RestoreAll(); }};
};

} // namespace kivo::world
