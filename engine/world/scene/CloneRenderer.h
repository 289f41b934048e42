#pragma once

#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/model/IModel.h"

#include <span>
#include <vector>

namespace kivo::render {
class ISceneContext;
}

namespace kivo::world {

class ObjectLights;

// A model in view that is drawn in a batch, or one of its instances.
struct Clone {
    IModel *model; // null once it has left the scene
    int32_t instance;
};

// Draws like models as instances of one of them. Hot: it keeps all its arrays from frame to frame.
class CloneRenderer {
public:
    // The instance records stay until the next call.
    void RenderClones(std::span<const Clone> clones, render::ISceneContext &context, ObjectLights &lights);
    // The same clones, for another view of this frame.
    void RenderAgain(std::span<const Clone> clones, render::ISceneContext &context, ObjectLights &lights);

private:
    static constexpr uint32_t kNoGroup = ~0u;

    struct Group {
        InstanceBatch batch;
        uint32_t leader; // among the clones
        uint32_t count = 0;
        uint32_t end = 0; // of the records that it has so far
    };

    void FormGroups(std::span<const Clone> clones);
    uint32_t FindGroup(const InstanceBatch &batch, uint32_t clone);
    void WriteRecords(std::span<const Clone> clones);
    void RenderGroup(const Group &group, const Clone &leader, render::ISceneContext &context, ObjectLights &lights);

    std::vector<Group> groups_;     // in the order in which their first members came
    std::vector<uint32_t> groupOf_; // for each clone
    std::vector<uint32_t> table_;   // groups by the hash of their batch, with open addressing
    std::vector<render::InstanceRecord> records_;
    std::vector<render::IRenderContext *> captured_;
};

} // namespace kivo::world
