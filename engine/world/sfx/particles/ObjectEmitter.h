#pragma once

#include "engine/world/sfx/particles/Emitter.h"
#include "engine/world/space/ObjectWatch.h"

namespace kivo::world {

// The base of the emitters whose particles are objects of the scene, which draw themselves. Each slot keeps its object
// from one particle to the next. They hang below the emitter's node, and take nothing of its placement.
class ObjectEmitter : public Emitter {
public:
    // Of a slot. Null when it has none, or a script has destroyed it.
    IVisibleObject *GetObject(uint32_t slot) const { return slots_[slot].object.Get(); }

protected:
    // What the kinds' records have alike.
    struct Birth {
        math3d::Vector3 spinAxis;
        bool takesEmitterRotation;
        float leastSize, mostSize;
    };

    using Emitter::Emitter;

    // After the base's InitFromData. An object of size 1 reaches so far.
    void InitSlots(const Birth &birth, float radius);
    uint32_t GetSlotCount() const { return slots_ ? uint32_t(GetParticleMaxCount()) : 0; }
    // False as for AddHidden.
    bool Fill(uint32_t slot, IVisibleObject *object);
    // Gives a new particle its size and its first orientation: those of the pattern, if there is one.
    void Shape(uint32_t index, const Transform *pattern = nullptr);
    // Shows the particle's object where the particle is. Hot.
    void Place(uint32_t index);
    // Its particle has died.
    virtual void Retire(IVisibleObject &object);

    void OnShown(bool visible) override;
    void OnParticleDead(uint32_t index) override;
    void ClearParticles() override;

private:
    struct Slot {
        ObjectWatch<IVisibleObject> object;
        math3d::Matrix3 orientation;
    };

    math3d::Matrix3 DrawOrientation(float rotation, const Transform *pattern) const;

    std::unique_ptr<Slot[]> slots_;
    Birth birth_ = {};
};

} // namespace kivo::world
