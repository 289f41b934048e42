#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/sfx/SfxTypes.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class IModel;

// A running effect. What SfxFactory makes of a file is a group, which owns one sub-effect for each record below the
// root and passes nearly everything on to them. Times are seconds. Main thread only.
class ISfxBase : public IVisibleObject {
public:
    virtual SfxType GetSfxType() const = 0;
    bool IsGroup() const { return GetSfxType() == SfxType::Group; }
    virtual int GetLevel() const = 0;       // at which the group was made
    virtual int GetRecordLevel() const = 0; // the lowest at which this one is made

    // --- Its life

    // A group only in a scene.
    virtual void Restart() = 0;
    virtual void Shutdown() = 0; // at once
    virtual SfxState GetState() const = 0;
    // Shutdown ends it at once; any other state lets it die out. Nothing once it has ended.
    virtual void SetState(SfxState state) = 0;
    virtual float GetLifeSpan() const = 0;
    virtual bool IsEndless() const = 0;
    virtual bool IsLoop() const { return false; }
    virtual void SetLoop(bool) {}
    virtual void SetPlayRate(float rate) = 0;
    virtual float GetPlayRate() const = 0;
    // Also takes its state and its track there.
    virtual void SetCurTime(float time) = 0;
    virtual void SetCurTimeDirectly(float time) = 0;
    virtual double GetCurTime() const = 0;
    // Since it last began to die out, by the real clock; 0 if it never has.
    virtual float GetStopElapsed() const = 0;

    // --- Its sub-effects, of any depth: first those with a node of their own, then the control effects

    virtual int GetSubSfxCount() const { return 0; }
    virtual ISfxBase *GetSubSfx(int /*index*/) const { return nullptr; }
    virtual ISfxBase *GetSubSfxByName(const char *) const { return nullptr; }
    SfxState GetSubSfxState(int index) const {
        const ISfxBase *child = GetSubSfx(index);
        return child ? child->GetState() : SfxState::Inactive;
    }
    // Until the next restart.
    virtual void DisableSubSfxByType(SfxType) {}

    // --- Its place

    // The world box of all below its node that has bounds, or else its position; taken through the matrix, if there is
    // one. False without a node.
    virtual bool GetWorldBounds(math3d::Vector3 &min, math3d::Vector3 &max, const math3d::Matrix *transform) const = 0;
    // The nearest one that its group hangs under.
    virtual IModel *GetParentModel() const = 0;
    // On: the sub-effects whose records ask for it stay where they are now. Off: they follow again.
    virtual void FreezeTransform(bool on) = 0;

    // --- Its look

    virtual void SetAlphaPercent(float share) = 0;
    virtual float GetAlphaPercent() const = 0;
    virtual void SetFogEnable(bool) {}
    virtual bool IsFogEnable() const { return false; }
    virtual void SetCanMergeRender(bool canMerge) = 0;
    // It is drawn over the scene, in pixels.
    virtual void Set2D(bool is2D) = 0;
    virtual bool Is2D() const = 0;

    // --- For some kinds only

    // Emitters
    virtual int GetParticleMaxCount() const { return 0; }
    virtual void SetEmitterSpeed(const math3d::Vector3 &) {}
    virtual void SetSpritePercent(float) {}
    virtual float GetSpritePercent() const { return 1; }
    virtual void SetCollisionPlaneY(float) {}
    // Beams. A null model is the one that the effect hangs under.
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
    // Sounds. A priority of -1 is the sound's own.
    virtual void SetSoundPriority(int) {}
    virtual void SetVolume(float) {}
    virtual float GetVolume() const { return -1; }
    // Models: one of two planes behind which the model vanishes. With the flag it is carried by the model.
    virtual void SetPortal(int /*index*/, const math3d::Vector3 & /*normal*/, const math3d::Vector3 & /*point*/,
                           bool /*followsModel*/) {}

    // Adds an element that tells its state, and gives it.
    virtual utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const = 0;
};

// Null for null, and for any other kind.
inline ISfxBase *AsSfx(ISpaceObject *object) {
    return object && object->GetTypeId() == TypeId::kSfx ? static_cast<ISfxBase *>(object) : nullptr;
}

} // namespace kivo::world
