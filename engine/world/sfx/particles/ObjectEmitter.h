#pragma once

#include "engine/world/sfx/particles/Emitter.h"
#include "engine/world/space/ObjectWatch.h"

namespace kivo::world {

// Base class of emitters whose particles are scene objects that draw themselves. Each slot keeps its object and reuses
// it for later particles. The objects are children of the emitter's node, but do not inherit its transform.
class ObjectEmitter : public Emitter {
public:
    // The object in a slot. Null if there is none, or if a script has destroyed it.
    IVisibleObject *GetObject(uint32_t slot) const { return slots_[slot].object.Get(); }

protected:
    // Settings that the records of all subclasses have in common.
    struct Birth {
        math3d::Vector3 spinAxis;
        bool takesEmitterRotation;
        float minSize, maxSize;
    };

    using Emitter::Emitter;

    // Call after the base's InitFromData. `radius` is that of an object of size 1.
    void InitSlots(const Birth &birth, float radius);
    uint32_t GetSlotCount() const { return slots_ ? uint32_t(GetParticleMaxCount()) : 0; }
    // Puts an object into a slot. Returns the result of AddHidden.
    bool Fill(uint32_t slot, IVisibleObject *object);
    // Chooses the size and orientation of a new particle, based on `pattern` if there is one.
    void Shape(uint32_t index, const Transform *pattern = nullptr);
    // Moves the particle's object to the particle and shows it. Hot path.
    void Place(uint32_t index);
    // Called when the object's particle has died.
    virtual void Retire(IVisibleObject &object);

    void OnShown(bool visible) override;
    void OnParticleDead(uint32_t index) override;
    void ClearParticles() override;

private:
    struct Slot {
        ObjectWatch<IVisibleObject> object;
        math3d::Matrix3 orientation;
    };

    math3d::Matrix3 RandomOrientation(float rotation, const Transform *pattern) const;

    std::unique_ptr<Slot[]> slots_;
    Birth birth_ = {};
};

} // namespace kivo::world
