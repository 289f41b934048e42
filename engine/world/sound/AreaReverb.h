#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/sound/IAreaReverb.h"
#include "engine/world/space/SpaceObject.h"

namespace kivo::world {

class AreaReverb final : public SpaceObject<IAreaReverb> {
public:
    // Null if `object` is null or not a reverb.
    static AreaReverb *Of(ISpaceObject *object) {
        return object && object->GetTypeId() == TypeId::kReverb ? static_cast<AreaReverb *>(object) : nullptr;
    }

    // Off silences the reverb. Used while its scene is not the active one.
    void SetEnabled(bool enable);

    const char *GetTypeName() const override { return "Reverb"; }
    uint32_t GetTypeId() const override { return TypeId::kReverb; }
    void OnMoved() override;

    bool Load(const char *preset) override;
    const char *GetPresetName() const override { return preset_.c_str(); }
    audio::IReverb *GetReverb() const override { return reverb_.get(); }
    void SetRadius(float inner, float outer) override;
    void GetRadius(float &inner, float &outer) const override { inner = inner_, outer = outer_; }

private:
    friend class ReverbFactory;

    AreaReverb();
    ~AreaReverb() override;

    common::Held<audio::IReverb> reverb_;
    std::string preset_;
    float inner_ = 0, outer_ = 0;
};

class ReverbFactory final : public ObjectFactory {
public:
    static ReverbFactory &Instance();

    // Creates a reverb without a node. The caller owns it. Null if the preset does not exist, or if there is no sound.
    AreaReverb *CreateAreaReverb(const char *preset);
    void Shutdown() override {}

private:
    ReverbFactory() : ObjectFactory("Reverb", "Reverb") {}
};

} // namespace kivo::world
