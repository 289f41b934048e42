#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/sfx/SfxTypes.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class IModel;

// A running effect. SfxFactory turns a file into a group, which owns one sub-effect for each record and forwards nearly
// all calls to them. Times are in seconds. Main thread only.
class ISfxBase : public IVisibleObject {
public:
    virtual SfxType GetSfxType() const = 0;
    bool IsGroup() const { return GetSfxType() == SfxType::Group; }
    virtual int GetLevel() const = 0;       // quality level at which the group was created
    virtual int GetRecordLevel() const = 0; // lowest level at which this effect is created

    // --- Life cycle

    // A group can restart only while it is in a scene.
    virtual void Restart() = 0;
    virtual void Shutdown() = 0; // ends it immediately
    virtual SfxState GetState() const = 0;
    // Shutdown ends the effect immediately, any other state lets it die out. Ignored once it has ended.
    virtual void SetState(SfxState state) = 0;
    virtual float GetLifeSpan() const = 0;
    virtual bool IsEndless() const = 0;
    virtual bool IsLoop() const { return false; }
    virtual void SetLoop(bool) {}
    virtual void SetPlayRate(float rate) = 0;
    virtual float GetPlayRate() const = 0;
    // Also brings the state and the track to that time. SetCurTimeDirectly does not.
    virtual void SetCurTime(float time) = 0;
    virtual void SetCurTimeDirectly(float time) = 0;
    virtual double GetCurTime() const = 0;
    // Real time since the effect last began to die out; 0 if it never did.
    virtual float GetStopElapsed() const = 0;

    // --- Sub-effects, at any depth. Those with a node come first, then the control effects

    virtual int GetSubSfxCount() const { return 0; }
    virtual ISfxBase *GetSubSfx(int /*index*/) const { return nullptr; }
    virtual ISfxBase *GetSubSfxByName(const char *) const { return nullptr; }
    SfxState GetSubSfxState(int index) const {
        const ISfxBase *child = GetSubSfx(index);
        return child ? child->GetState() : SfxState::Inactive;
    }
    // Ends all sub-effects of the type. They stay off until the next restart.
    virtual void DisableSubSfxByType(SfxType) {}

    // --- Position

    // World-space box around everything below the effect's node, or just its position if nothing there has bounds.
    // `transform` is applied to the result unless it is null. False if the effect has no node.
    virtual bool GetWorldBounds(math3d::Vector3 &min, math3d::Vector3 &max, const math3d::Matrix *transform) const = 0;
    // The nearest model above the group in the scene graph, or null.
    virtual IModel *GetParentModel() const = 0;
    // While on, sub-effects whose record has `inheritPrsOnce` stay where they are instead of following the effect.
    virtual void FreezeTransform(bool on) = 0;

    // --- Appearance

    virtual void SetAlphaPercent(float share) = 0;
    virtual float GetAlphaPercent() const = 0;
    virtual void SetFogEnable(bool) {}
    virtual bool IsFogEnable() const { return false; }
    virtual void SetCanMergeRender(bool canMerge) = 0;
    // A 2D effect is drawn over the scene, and its units are pixels.
    virtual void Set2D(bool is2D) = 0;
    virtual bool Is2D() const = 0;

    // --- Only for some kinds

    // Emitters
    virtual int GetParticleMaxCount() const { return 0; }
    virtual void SetEmitterSpeed(const math3d::Vector3 &) {}
    virtual void SetSpritePercent(float) {}
    virtual float GetSpritePercent() const { return 1; }
    virtual void SetCollisionPlaneY(float) {}
    // Beams. A null model stands for GetParentModel().
    virtual void SetEndPos(const math3d::Vector3 &) {}
    virtual void GetEndPos(math3d::Vector3 &) const {}
    virtual void AttachEndPos(IModel *, int /*socket*/, bool /*resetsEndPos*/) {}
    virtual void AttachToBone(IModel *, int /*startBone*/, int /*endBone*/) {}
    virtual void DetachEndPos() {}
    // Camera shakes
    virtual void SetShakePercent(float) {}
    virtual void SetCustomShakeOffset(const math3d::Vector3 &) {}
    virtual void SetControlFlag(bool /*forbidsShakes*/) {}
    // Clusters
    virtual void SetClusterTarget(IModel *, int /*socket*/) {}
    // Sounds. Priority -1 keeps the sound's own.
    virtual void SetSoundPriority(int) {}
    virtual void SetVolume(float) {}
    virtual float GetVolume() const { return -1; }
    // Models. Sets one of two planes behind which the model is cut off. With `followsModel` the plane moves with the
    // model.
    virtual void SetPortal(int /*index*/, const math3d::Vector3 & /*normal*/, const math3d::Vector3 & /*point*/,
                           bool /*followsModel*/) {}

    // Adds an element with the effect's state to `parent`, and returns it.
    virtual utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const = 0;
};

// Null if the object is null or not an effect.
inline ISfxBase *AsSfx(ISpaceObject *object) {
    return object && object->GetTypeId() == TypeId::kSfx ? static_cast<ISfxBase *>(object) : nullptr;
}

} // namespace kivo::world
