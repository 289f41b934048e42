#pragma once

#include "engine/physics2d/IColSys2D.h"
#include "engine/physics2d/box/Shapes.h"

#include <map>

namespace kivo::physics2d {

class PhyObject2D;
class PhyScene2D;

// Owns the scenes and objects until their Release. Code that calls a script shares ownership during the call.
class PhySys2D final : public IColSys2D {
public:
    IPhyScene2D *CreateScene() override;
    IPhyObject2D *CreateCircle(float radius) override { return Create(MakeCircle(radius)); }
    IPhyObject2D *CreateBox(const Vector2 &halfSize) override { return Create(MakeBox(halfSize)); }
    IPhyObject2D *CreatePolygon(std::span<const Vector2> points) override { return Create(MakePolygon(points)); }

    void DestroyObject(const PhyObject2D &object);
    void RemoveScene(const PhyScene2D &scene);

private:
    IPhyObject2D *Create(ShapePtr shape);
    uint32_t NewId();

    std::vector<std::shared_ptr<PhyScene2D>> scenes_;
    std::map<uint32_t, std::shared_ptr<PhyObject2D>> objects_; // by id
    std::vector<uint32_t> freeIds_;
    uint32_t nextId_ = 0;
};

} // namespace kivo::physics2d
