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

// A scene's decals: their switch, and the one buffer into which the quads of a frame go.
class DecalObjMgr final : public SimpleMgr {
public:
    static constexpr uint32_t kTypeId = TypeId::kDecal;
    static constexpr uint32_t kMostVertexDecals = 5000; // in one view; the others are not drawn

    explicit DecalObjMgr(Scene &);
    ~DecalObjMgr() override;

    bool AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;

    void SetEnabled(bool on);
    bool IsEnabled() const { return isEnabled_; }
    // Before the scene's passes. Hot.
    void BuildVertexDecals(std::span<IDecalObject *const> inView);

private:
    common::Held<render::IVertexPoolDynamic> pool_; // from the first quad on
    render::IVertexFormat *format_ = nullptr;
    std::vector<VertexDecalObject *> built_; // those that have something in it
    bool isEnabled_ = true;
};

} // namespace kivo::world
