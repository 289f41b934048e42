#pragma once

#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/SharedObject.h"
#include "engine/world/scenefile/SceneUnserializer.h"

namespace kivo::world {

// The resource of type ResType::Scene. It is not shared, and can be added to one scene, once. The resources that it
// names stay loaded as long as it exists.
class ScnFileData final : public SharedObject {
public:
    // Returns null if `resource` is null or not a scene file.
    static ScnFileData *Of(SharedObject *resource) { return dynamic_cast<ScnFileData *>(resource); }

    ScnFileData() : SharedObject(ResType::Scene) {}

    // Returns null if the file is not loaded or has no content, and from the second call on. Main thread only.
    SceneUnserializer *Take();

private:
    int32_t Load() override;

    SceneUnserializer file_;
    bool isTaken_ = false;
};

class ScnFileDataMgr final : public game::IResFactory {
public:
    static ScnFileDataMgr &Instance();

    // Always creates a new object.
    SharedObject *Create(const char *name, bool loadNow) override;
};

} // namespace kivo::world
