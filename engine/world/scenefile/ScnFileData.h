#pragma once

#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/SharedObject.h"
#include "engine/world/scenefile/SceneUnserializer.h"

namespace kivo::world {

// The resource of the type ResType::Scene. It is not shared, and goes into one scene, once; what it names stays loaded
// for as long as it lives.
class ScnFileData final : public SharedObject {
public:
    // Null for null, and for any other kind.
    static ScnFileData *Of(SharedObject *resource) { return dynamic_cast<ScnFileData *>(resource); }

    ScnFileData() : SharedObject(ResType::Scene) {}

    // Null unless it has been loaded and has content, and from the second call on. Main thread.
    SceneUnserializer *Take();

private:
    int32_t Load() override;

    SceneUnserializer file_;
    bool isTaken_ = false;
};

class ScnFileDataMgr final : public game::IResFactory {
public:
    static ScnFileDataMgr &Instance();

    // Always a new one.
    SharedObject *Create(const char *name, bool loadNow) override;
};

} // namespace kivo::world
