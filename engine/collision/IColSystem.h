#pragma once

namespace kivo::collision {

// Collision and 3D physics. Published as "ICollision_1_9". Main thread only.
class IColSystem {
public:
    // Physics may run on a thread of its own between two frames: it is started when a frame has been drawn and
    // waited for before the next one thinks. Off, the scenes step it themselves.
    virtual bool IsPhysicsThreadEnabled() const = 0;
    virtual void StartSimulation(float seconds) = 0;
    virtual void WaitSimulation() = 0;

protected:
    ~IColSystem() = default;
};

} // namespace kivo::collision
