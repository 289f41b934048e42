#pragma once

#include "engine/world/model/ModelOptions.h"
#include "engine/world/objects/ObjectFactory.h"

namespace kivo {
class SharedObject;
}

namespace kivo::world {

class Model;

// Returns false and logs an error if the mesh data is not loaded.
bool CheckLoaded(const SharedObject &meshData);

// Creates models, and deletes them some frames after their release. A new model has no node and belongs to the caller.
// Main thread only; mesh data can be loaded in the background.
class ModelFactory final : public ObjectFactory {
public:
    static ModelFactory &Instance();
    // Call these when the world starts and ends.
    static bool Start();
    static void Stop();

    // Returns null if `meshData` is null, not a mesh, or not loaded.
    Model *CreateModel(SharedObject *meshData, const ModelOptions &options = {});
    Model *CreateModelFromFile(const char *path, const ModelOptions &options = {});
    Model *CreateEmptyModel();

    // Called by Model::Release.
    void Destroy(Model &model);
    // Also deletes mesh data that is no longer used.
    bool DeleteReleased() override;
    // Call when the renderer's shadow maps have been switched on or off.
    void UpdateShadowReceivers();
    // Call when a scene has unloaded its content.
    void OnSceneUnload();

private:
    ModelFactory() : ObjectFactory("Model", "model") {}
    void ReportLeaks() override;

    int32_t serial_ = 0;
    std::vector<Model *> released_;
};

} // namespace kivo::world
