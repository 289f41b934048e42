#pragma once

namespace kivo::world2d {

// The 2D world. Published as "IWorld2d_0.2". Main thread only.
class IWorld2D {
public:
    virtual bool Init() = 0;
    virtual void Update() = 0;

protected:
    ~IWorld2D() = default;
};

} // namespace kivo::world2d
