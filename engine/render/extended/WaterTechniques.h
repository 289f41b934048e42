#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/extended/ExtTechnique.h"
#include "engine/render/extended/IWaterTechnique.h"
#include <vector>

namespace kivo::render {

class SceneWater;

// Draws a texture over the vertex colors, blended by their alpha.
class SimpleWaterTechnique final : public ExtTechnique, public IWaterTechnique {
public:
    static SimpleWaterTechnique &Instance();

    void Release() override { technique_.reset(); }
    std::unique_ptr<IRenderContext> CreateWaterMaterial() override;
    void PrepareDraw(IRenderContext &water, ISceneContext &scene) override;
    ISceneContext *GetReflectionContext(const ISceneContext &) override { return nullptr; }
    ISceneContext *GetRefractionContext(const ISceneContext &) override { return nullptr; }

private:
    SimpleWaterTechnique() : ExtTechnique(ext::SimpleWater, "<SimpleWater>", "简单水") {}

    TechniquePtr technique_; // created for the first surface
};

// Water with ripples and reflections. With "RefractionEnabled" it also distorts what is below it. Changes of its
// parameter table affect only surfaces that are created later.
class AdvancedWaterTechnique final : public ExtTechnique, public IWaterTechnique {
public:
    static AdvancedWaterTechnique &Instance();

    bool Init() override;
    void Release() override;
    // Call before the view. Draws the reflection and the refraction, if the scene has water in this frame.
    void Render(SceneContext &scene) override;
    void OnViewsEnd() override;
    // Creates new textures, because the window's size may have changed.
    bool OnDeviceReset() override;
    int32_t CountOwnObjects(const SceneContext &scene) const override;

    std::unique_ptr<IRenderContext> CreateWaterMaterial() override;
    void PrepareDraw(IRenderContext &water, ISceneContext &scene) override;
    ISceneContext *GetReflectionContext(const ISceneContext &scene) override;
    ISceneContext *GetRefractionContext(const ISceneContext &scene) override;

private:
    AdvancedWaterTechnique();
    ~AdvancedWaterTechnique() override;

    void UpdateRefractionMode();
    void CopyBumpParams(IParamTable &values) const;
    SceneWater *Find(const ISceneContext &scene) const;
    SceneWater &GetSceneWater(SceneContext &scene);

    TechniquePtr technique_;
    TexturePtr normalMap1_, normalMap2_, details_;
    bool refracts_ = false;
    std::vector<std::unique_ptr<SceneWater>> scenes_;
};

} // namespace kivo::render
