/*
 * Joins a renderer's light, which exists for the object's whole life, with a shadow map that is
 * created on demand. Setters store what the renderer does not keep, such as priority, fade and
 * unlit groups, and pass on the rest. The scene's callbacks set scene_, from which registered_
 * follows.
 */
#pragma once

#include "engine/world/objects/ILight.h"
#include "engine/world/objects/Transitions.h"
#include "engine/world/space/ISceneListener.h"
#include "engine/world/space/VisibleObject.h"

#include <memory>

namespace kivo::world {

class ShadowMapDependency;

class Light final : public VisibleObject<ILight>, public ISceneListener {
public:
    // The cast is unchecked, so the caller must know that the object is a light, for example
    // because it comes from a LightMgr.
    static Light &Of(ISpaceObject &light) { return static_cast<Light &>(light); }

    // To fade the color, change the transition and then call CommitDiffuse.
    ColorTransition &GetDiffuseTransition() { return diffuse_; }
    void CommitDiffuse() { light_->SetDiffuse(diffuse_.current); }
    // Switches the shadow map on or off, depending on the light's usage. Does nothing outside a scene.
    void UpdateShadowState();

    const char *GetTypeName() const override { return "Light"; }
    uint32_t GetTypeId() const override { return TypeId::kLight; }
    void OnAttach(ISpaceNode &node) override;
    void OnEnterScene(IScene &scene) override;
    void OnLeaveScene(IScene &scene) override;
    void OnMoved() override;
    void OnSceneMoved(const math3d::Vector3 &offset) override;

    render::ILightBase &GetRenderLight() const override { return *light_; }
    void SetDirection(const math3d::Vector3 &direction) override;
    void GetWorldDir(math3d::Vector3 &out) const override;
    void SetUsage(int32_t flags) override;
    void SetGlobal(bool global) override;
    void SetRange(float range) override;
    void SetPriority(int32_t priority) override { priority_ = priority; }
    int32_t GetPriority() const override { return priority_; }
    int32_t GetEffectivePriority() const override;
    void SetDiffuse(const math3d::Color &color) override;
    // During a fade this is the final color, not the one that is shown.
    const math3d::Color &GetDiffuse() const override { return diffuse_.target; }
    void SetLightInfo(const LightInfo &info) override;
    void GetLightInfo(LightInfo &info) const override;

    void SetShadowMapEnable(bool on) override;
    void SetDeferedShadowEnable(bool on) override;
    bool IsDeferedShadowEnable() const override { return deferredShadow_; }
    // Only stores the value, while SetDeferedShadowEnable also updates the shadow state.
    void SetDeferedLitEnable(bool on) override { deferredLit_ = on; }
    bool IsDeferedLitEnable() const override { return deferredLit_; }
    bool SetLispsmEnable(bool on) override;
    bool GetLispsmEnable(bool &on) const override;
    bool SetLispsmRate(float rate) override;
    bool GetLispsmRate(float &rate) const override;
    void SetBakeBindRealtime(bool on) override { bakeBindRealtime_ = on; }
    bool GetBakeBindRealtime() const override { return bakeBindRealtime_; }

    // Replaces the whole mask and needs no scene. SetGroupLit changes one group and has to look it
    // up in the scene.
    void SetUnlitGroups(const GroupMask &groups) override { unlitGroups_ = groups; }
    const GroupMask &GetUnlitGroups() const override { return unlitGroups_; }
    bool SetGroupLit(const char *group, bool lit) override;

private:
    // The constructor is private, so that lights come from CreateLight, which also adds them to
    // the factory's list.
    friend class LightFactory;

    explicit Light(std::unique_ptr<render::ILightBase> light);
    // Defined in Light.cpp, where ShadowMapDependency is complete, as unique_ptr needs that to
    // delete it.
    ~Light() override;

    void UpdateBounds();
    void UpdateRegistration();
    void WarnOfOtherSuns() const;

    std::unique_ptr<render::ILightBase> light_;
    // Declared after light_, so it is destroyed before the light it was created for.
    std::unique_ptr<ShadowMapDependency> shadow_;
    IScene *scene_ = nullptr;      // between OnEnterScene and OnLeaveScene
    // Kept apart from scene_, so that UpdateRegistration can still reach the old scene after
    // scene_ has changed.
    IScene *registered_ = nullptr; // where the shadow map is registered
    ColorTransition diffuse_;
    GroupMask unlitGroups_;
    int32_t priority_ = 0;
    float lispsmRate_ = 1; // these two are applied when there is a shadow map
    bool lispsmEnable_ = false;
    bool deferredLit_ = true;
    bool deferredShadow_ = false;
    bool bakeBindRealtime_ = true;
};

} // namespace kivo::world
