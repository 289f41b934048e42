#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/objects/SimpleMgr.h"

#include <span>
#include <vector>

namespace kivo::render {
class IVertexFormat;
class IVertexPoolDynamic;
} // namespace kivo::render

namespace kivo::world {

class IDecalObject;
class Scene;
class VertexDecalObject;

// A scene's decals. Switches them on and off, and has the vertex buffer for the quads of a frame.
class DecalObjMgr final : public SimpleMgr {
public:
    static constexpr uint32_t kTypeId = TypeId::kDecal;
    static constexpr uint32_t kMaxVertexDecals = 5000; // in one view; the others are not drawn

    explicit DecalObjMgr(Scene &);
    ~DecalObjMgr() override;

    bool AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;

    void SetEnabled(bool on);
    bool IsEnabled() const { return isEnabled_; }
    // Call before the scene's passes. Hot path.
    void BuildVertexDecals(std::span<IDecalObject *const> inView);

private:
    common::Held<render::IVertexPoolDynamic> pool_; // created with the first quad
    render::IVertexFormat *format_ = nullptr;
    std::vector<VertexDecalObject *> built_; // decals with a quad in pool_
    bool isEnabled_ = true;
};

} // namespace kivo::world
