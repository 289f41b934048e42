#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/extended/ExtTechnique.h"
#include "engine/render/extended/IWaterTechnique.h"
#include <vector>

namespace kivo::render {

class SceneWater;

// A texture over the vertices' colours, blended by their alpha.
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

    TechniquePtr technique_; // from the first surface on
};

// Ripples, reflects, and with "RefractionEnabled" bends what lies below. Its table counts for the surfaces that are
// made afterwards.
class AdvancedWaterTechnique final : public ExtTechnique, public IWaterTechnique {
public:
    static AdvancedWaterTechnique &Instance();

    bool Init() override;
    void Release() override;
    // Before the view: the pictures that its water will need, if this frame has any.
    void Render(SceneContext &scene) override;
    void OnViewsEnd() override;
    // The window's size may be another now.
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
