#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/sfx/ControlSfxBase.h"
#include "engine/world/space/ObjectWatch.h"

#include <unordered_map>

namespace kivo::world {

// The base of the effects that change the look of the model that they hang under, and of what that carries. Whatever
// they have claimed is given back once: when the effect stops or loses its model, or when the object leaves the scene.
class ModelCtrlSfx : public ControlSfxBase {
public:
    void DetachTargets() override { host_.Drop(); }
    void ReleaseResources() override { DetachTargets(); }
    // The model that it has changed in its last frame, until it lets go of that.
    const Model *GetHost() const { return host_.Get(); }

protected:
    using ControlSfxBase::ControlSfxBase;

    void OnStateChanged(SfxState old) override;
    // The model that it hangs under, or null. Hot.
    Model *FindHost();
    // Before the object is changed. True when it has not been claimed yet. Hot.
    bool Claim(ISpaceObject &object);
    // Takes back what was done to it.
    virtual void Restore(ISpaceObject &object) = 0;
    // For that: the effects' layer of a model's materials.
    void ResetLayer(Model &model);

private:
    // What a script has set on a material itself, and the group of materials forgets when it applies its layers.
    struct OwnLook {
        int32_t material;
        render::TransparentMode mode;
        uint8_t alpha;
    };
    struct Claimed {
        explicit Claimed(ModelCtrlSfx &effect) : object([&effect](ISpaceObject &lost) { effect.Restore(lost); }) {}

        ObjectWatch<ISpaceObject> object;
        std::vector<OwnLook> ownLooks;
    };

    static std::vector<OwnLook> FindOwnLooks(render::IMaterialGroup &materials);
    static void SetOwnLooks(render::IMaterialGroup &materials, std::span<const OwnLook> looks);
    void RestoreAll();

    std::unordered_map<const ISpaceObject *, Claimed> claims_; // the key is never followed
    ObjectWatch<Model> host_{[this](Model &) { RestoreAll(); }};
};

} // namespace kivo::world
