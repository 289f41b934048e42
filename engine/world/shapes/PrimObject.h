#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/objects/RegisteredObject.h"
#include "engine/world/objects/SimpleMgr.h"
#include "engine/world/shapes/IPrimObject.h"
#include "engine/world/shapes/OwnPrimitives.h"

namespace kivo::world {

class Scene;

class PrimObjectFactory final : public ObjectFactory {
public:
    static constexpr uint32_t kTypeId = TypeId::kPrimitives;
    static PrimObjectFactory &Instance();

    // Creates an object without a node. The caller owns it. With the default look, vertices with colors need no
    // technique: they show their colors, multiplied by the texture if there are texture coordinates. Null if the
    // renderer has no device.
    IPrimObject *CreatePrimObject(render::PrimitiveKind kind, uint32_t format, bool hasDefaultLook);

private:
    PrimObjectFactory() : ObjectFactory("Primitives") {}
};

class PrimObject final : public RegisteredObject<IPrimObject, PrimObjectFactory> {
public:
    PrimObject(PrimitivesPtr batch, bool hasDefaultLook);

    bool IsTransparent() override { return isTransparent_; }
    void Render(render::ISceneContext &, RenderPass) override { Draw(-1, -1); }

    bool Init(int32_t count, int32_t vertexCount, bool indexed) override;
    void SetTechnique(render::ITechnique *technique) override;
    void SetBlendDesc(const render::BlendDesc &desc) override;
    void CommitVerticesLater() override { hasChanged_ = true; }
    void Draw(int32_t first, int32_t count) override;

private:
    render::IPrimitives &Batch() const override { return *batch_; }
    void UpdateDefaultLook();

    const PrimitivesPtr batch_;
    const bool hasDefaultLook_;
    uint32_t lookFormat_ = 0; // vertex format of the current default look
    bool hasOwnTechnique_ = false;
    bool isTransparent_ = false;
    bool hasChanged_ = false;
};

class PrimObjectMgr final : public SimpleMgr {
public:
    static constexpr uint32_t kTypeId = TypeId::kPrimitives;
    explicit PrimObjectMgr(Scene &) : SimpleMgr("Primitives", kTypeId) {}

    // Call after the scene's passes.
    void DrawTopMost() { ForEachVisible(&IPrimObject::DrawIfTopMost); }
};

} // namespace kivo::world
