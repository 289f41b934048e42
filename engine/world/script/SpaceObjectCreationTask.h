#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/AsyncRecordTask.h"
#include "engine/loading/ResType.h"
#include "engine/loading/SharedObject.h"

namespace kivo::world {

class ISpaceObject;

struct CreationRequest {
    common::SharedString fileName;
    ResType kind = ResType::Unknown; // by the file's name
    int sfxLevel = 4;
    int shaderLevel = 0;
};

// Makes a space object without keeping the main thread waiting: the loader thread loads the resource, and whoever takes
// the result makes the object of it.
class SpaceObjectCreationTask final : public common::AsyncRecordTask {
public:
    // On the main thread, of a resource that is loaded. Null when there can be no object.
    using Maker = ISpaceObject *(*)(SharedObject &resource, const CreationRequest &request);
    static void SetMaker(ResType kind, Maker maker);

    explicit SpaceObjectCreationTask(CreationRequest request);

    // When the task has run. The caller owns the object, which has a node; null when there is none.
    ISpaceObject *MakeObject();

    void Execute() override;
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return request_.fileName; }

private:
    CreationRequest request_;
    Maker maker_ = nullptr;
    common::Held<SharedObject> resource_; // the loader's until the progress says that it has run
};

} // namespace kivo::world
