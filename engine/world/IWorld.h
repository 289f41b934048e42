#pragma once

namespace kivo::world {

// The 3D world. Published as "IWorld_1.51". Times are milliseconds. Main thread only.
class IWorld {
public:
    virtual bool Init(int frameRate) = 0;
    // The length of a frame, told whenever it changes.
    virtual void SetFrameTime(float milliseconds) = 0;
    virtual void Update(float milliseconds) = 0;
    virtual void Render(float milliseconds) = 0;
    // Called while the loader thread stands still.
    virtual void ClearGarbage() = 0;

protected:
    ~IWorld() = default;
};

} // namespace kivo::world
