#pragma once

#include "engine/common/SharedString.h"
#include "engine/common/memory/Held.h"

namespace kivo::render {
class ILightUsage;
class IMaterial;
class ISceneContext;
} // namespace kivo::render

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class Model;

// A model that the scene draws behind everything else. It has no node: its shader keeps it around the camera.
class SkyBox {
public:
    // For its first material; see ApplyParams.
    float rotationY = 0;
    float fogDensity = 0;

    SkyBox();
    ~SkyBox();

    // Can only be called once. Returns false and logs an error if it fails.
    bool LoadMesh(const char *path);
    // Replaces the first material. `element` is the one that contains <Material>.
    void LoadMaterial(const utils::XmlDoc &element);
    // Sets the shader parameters "RotationY" and "FogDensity" to the two values above.
    void ApplyParams();
    // These return null or an empty string until the mesh is loaded. The materials are not shared with other models.
    Model *GetModel() const { return model_.get(); }
    common::SharedString GetMeshFile() const;
    render::IMaterial *GetMaterial(uint32_t index) const;

    void UpdateLights(render::ILightUsage *lights);
    void Render(render::ISceneContext &context);

private:
    void DrawInBackground();

    common::Held<Model> model_;
};

} // namespace kivo::world
