#pragma once

#include "engine/world/model/ModelOptions.h"
#include "engine/world/objects/ObjectFactory.h"

namespace kivo {
class SharedObject;
}

namespace kivo::world {

class Model;

// False, with an error line, unless the mesh data has been loaded.
bool CheckLoaded(const SharedObject &meshData);

// Makes models, and deletes them some frames after their release. A new one has no node, and the caller owns it. Main
// thread only: a loader task brings the mesh data.
class ModelFactory final : public ObjectFactory {
public:
    static ModelFactory &Instance();
    // With the world.
    static bool Start();
    static void Stop();

    // Null for null, for another kind of resource and for one that is not loaded.
    Model *CreateModel(SharedObject *meshData, const ModelOptions &options = {});
    Model *CreateModelFromFile(const char *path, const ModelOptions &options = {});
    Model *CreateEmptyModel();

    // For a model's Release.
    void Destroy(Model &model);
    // Also the mesh data that nobody holds any more.
    bool DeleteReleased() override;
    // The renderer's shadow maps have been switched.
    void UpdateShadowReceivers();
    // A scene has let go of its content.
    void OnSceneUnload();

private:
    ModelFactory() : ObjectFactory("Model", "model") {}
    void ReportLeaks() override;

    int32_t serial_ = 0;
    std::vector<Model *> released_;
};

} // namespace kivo::world
