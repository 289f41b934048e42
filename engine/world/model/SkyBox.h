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

// A model that its scene draws behind everything else. It has no node: its effect keeps it around the camera.
class SkyBox {
public:
    // For its first material; see ApplyParams.
    float rotationY = 0;
    float fogDensity = 0;

    SkyBox();
    ~SkyBox();

    // Once. False is logged.
    bool LoadMesh(const char *path);
    // In place of its first one, from the element that holds a <Material>.
    void LoadMaterial(const utils::XmlDoc &element);
    // Hands the two values to the parameters "RotationY" and "FogDensity".
    void ApplyParams();
    // Null, or empty, before it is loaded. The materials are its own.
    Model *GetModel() const { return model_.get(); }
    common::SharedString GetMeshFile() const;
    render::IMaterial *GetMaterial(uint32_t index) const;

    void UpdateLights(render::ILightUsage *lights);
    void Render(render::ISceneContext &context);

private:
    void PutBehindAll();

    common::Held<Model> model_;
};

} // namespace kivo::world
