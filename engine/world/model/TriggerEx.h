#pragma once

#include "engine/world/anim/AnimTypes.h"
#include "engine/world/space/ISpaceNode.h"

#include <memory>
#include <string>

namespace kivo::world {

class ISfxBase;
class Model;

// An effect or a sound that a script wants whenever an animation passes an event.
struct TriggerRequest {
    // Scripts use these bits. Without one of the three stop flags, the effect ends immediately when the animation
    // changes.
    static constexpr uint32_t kEffect = 1, kSound = 2;
    static constexpr uint32_t kPlayOnce = 4;
    static constexpr uint32_t kFadeOutStop = 8, kSmoothStop = 0x10, kAutoStop = 0x20;
    static constexpr uint32_t kDoNotAttach = 0x40; // the effect starts at the socket, and does not follow

    std::string path; // of an effect's file, or of a sound event
    AnimIndex anim = kNoAnim;
    uint32_t eventHash = 0;
    uint16_t socket = ModelBinding::kNone;
    uint32_t flags = kEffect;
    uint32_t inheritFlags = Inherit::kPlacement; // which parts of the socket's transform the effect takes
};

// A TriggerRequest on one model, with the effect that it has started. The caller must have a GraphOperation open.
class TriggerEx final : ISpaceNode::IListener {
public:
    struct Free {
        void operator()(TriggerEx *trigger) const;
    };
    using Pointer = std::unique_ptr<TriggerEx, Free>;
    // Allocates from a pool, and starts to load the effect.
    static Pointer Create(TriggerRequest order, Model &owner);

    TriggerEx(TriggerRequest order, Model &owner);
    ~TriggerEx() { DropEffect(); }

    void Fire();
    // Call every frame. Fades the effect out if it has to, and drops it when it has ended.
    void KeepAlive();
    // Call when the animation has changed or stopped.
    void StopOnSwitch();
    // Ends the effect, and puts it into the SfxCache.
    void DropEffect();
    bool IsSpent() const { return !isArmed && !effect_; }

    TriggerRequest order;
    bool isArmed = true; // if false, it only waits for its effect to end

private:
    bool Follows() const;
    bool CreateEffect();
    void PlaceEffect();
    // Null if there is none, or if a script has attached it elsewhere.
    ISfxBase *GetEffect();
    void DetachEffect();

    void OnDetachObject(ISpaceNode &, ISpaceObject &) override { DetachEffect(); }
    void OnNodeRelease(ISpaceNode &) override { DetachEffect(); }

    Model &owner_;
    const int effectLevel_;
    ISfxBase *effect_ = nullptr;
    const ISpaceNode *effectParent_ = nullptr; // only compared, never dereferenced
    float fadeTime_ = -1;                      // milliseconds since the fade began; negative without one
};

} // namespace kivo::world
