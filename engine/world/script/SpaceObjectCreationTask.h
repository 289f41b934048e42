#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/AsyncRecordTask.h"
#include "engine/loading/ResType.h"
#include "engine/loading/SharedObject.h"

namespace kivo::world {

class ISpaceObject;

struct CreationRequest {
    common::SharedString fileName;
    ResType kind = ResType::Unknown; // Unknown: depends on the file's name
    int sfxLevel = 4;
    int shaderLevel = 0;
};

// Creates a space object without blocking the main thread. The loader thread loads the resource, and then MakeObject
// creates the object from it.
class SpaceObjectCreationTask final : public common::AsyncRecordTask {
public:
    // Creates the object from a loaded resource, on the main thread. Null on failure.
    using Maker = ISpaceObject *(*)(SharedObject &resource, const CreationRequest &request);
    static void SetMaker(ResType kind, Maker maker);

    explicit SpaceObjectCreationTask(CreationRequest request);

    // Call when the task has run. The caller owns the object, which has a node. Null on failure.
    ISpaceObject *MakeObject();

    void Execute() override;
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return request_.fileName; }

private:
    CreationRequest request_;
    Maker maker_ = nullptr;
    common::Held<SharedObject> resource_; // belongs to the loader thread until progress_ says that the task has run
};

} // namespace kivo::world
