#pragma once

#include "engine/world/anim/AnimTypes.h"
#include "engine/world/space/ISpaceNode.h"

#include <memory>
#include <string>

namespace kivo::world {

class ISfxBase;
class Model;

// What a script wants played whenever an animation passes an event.
struct TriggerOrder {
    // Scripts know the numbers. Without one of the three ways to stop, a change of animation ends the effect at once.
    static constexpr uint32_t kEffect = 1, kSound = 2;
    static constexpr uint32_t kPlayOnce = 4;
    static constexpr uint32_t kFadeOutStop = 8, kSmoothStop = 0x10, kAutoStop = 0x20;
    static constexpr uint32_t kDoNotAttach = 0x40; // the effect starts at the socket, and does not follow

    std::string path; // of an effect's file, or of a sound event
    AnimIndex anim = kNoAnim;
    uint32_t eventHash = 0;
    uint16_t socket = ModelBinding::kNone;
    uint32_t flags = kEffect;
    uint32_t inheritFlags = Inherit::kPlacement; // what of the socket's placement the effect takes
};

// Such an order on one model, with the effect that it has started. The caller has a GraphOperation open.
class TriggerEx final : ISpaceNode::IListener {
public:
    struct Free {
        void operator()(TriggerEx *trigger) const;
    };
    using Pointer = std::unique_ptr<TriggerEx, Free>;
    // From a pool. It asks for its effect ahead.
    static Pointer Create(TriggerOrder order, Model &owner);

    TriggerEx(TriggerOrder order, Model &owner);
    ~TriggerEx() { DropEffect(); }

    void Fire();
    // Once a frame: fades its effect, and drops one that has ended.
    void KeepAlive();
    // The animation has changed or stopped.
    void StopOnSwitch();
    // Into the SfxCache.
    void DropEffect();
    bool IsSpent() const { return !isArmed && !effect_; }

    TriggerOrder order;
    bool isArmed = true; // else it only waits for its effect to end

private:
    bool Follows() const;
    bool CreateEffect();
    void PlaceEffect();
    // Null when it has none, also when a script has taken it elsewhere.
    ISfxBase *GetEffect();
    void Forget();

    void OnDetachObject(ISpaceNode &, ISpaceObject &) override { Forget(); }
    void OnNodeRelease(ISpaceNode &) override { Forget(); }

    Model &owner_;
    const int effectLevel_;
    ISfxBase *effect_ = nullptr;
    const ISpaceNode *effectParent_ = nullptr; // never followed
    float fadeTime_ = -1;                      // milliseconds since the fade began; negative without one
};

} // namespace kivo::world
