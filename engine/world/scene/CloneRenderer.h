#pragma once

#include "engine/render/pipeline/InstanceEntry.h"
#include "engine/world/model/IModel.h"
#include "engine/world/space/SphereHandle.h"

#include <span>
#include <unordered_map>
#include <vector>

namespace kivo::render {
class ISceneContext;
}

namespace kivo::world {

class DrawCache;
class ObjectLights;

// A model in view that is drawn in a batch, or one of its instances.
struct Clone {
    IModel *model; // null once it has left the scene
    int32_t instance;
    SphereHandle sphere;
};

// Draws equal models as instances of one of them. Hot path: it keeps all its arrays from frame to frame.
class CloneRenderer {
public:
    // Caches a model that is drawn in a batch.
    void CacheInstance(IModel &model, SphereHandle sphere, DrawCache &cache);
    // Call before a frame. If this returns true, the batches in the cache are not valid any more.
    bool ReleaseOldBatches();
    // The instance records are valid until the next call.
    void RenderClones(std::span<const Clone> clones, const DrawCache &cache, render::ISceneContext &context,
                      ObjectLights &lights);
    // Draws the same clones for another view of this frame.
    void RenderAgain(std::span<const Clone> clones, render::ISceneContext &context, ObjectLights &lights);

private:
    static constexpr uint32_t kNoGroup = ~0u;

    struct BatchHash {
        size_t operator()(const InstanceBatch &batch) const;
    };
    // The group of a batch in the current frame.
    struct BatchGroup {
        uint64_t frame = 0;
        uint32_t group = kNoGroup;
    };
    struct Group {
        uint32_t leader;      // index of its first clone
        bool isCached = true; // all members are cached, so it has entries instead of records
        uint32_t count = 0;
        uint32_t end = 0; // end of what has been collected so far
    };

    uint32_t GetNumber(const InstanceBatch &batch);
    void FormGroups(std::span<const Clone> clones, const DrawCache &cache);
    void CollectInstances(std::span<const Clone> clones);
    void RenderGroup(const Group &group, std::span<const Clone> clones, render::ISceneContext &context,
                     ObjectLights &lights);

    std::unordered_map<InstanceBatch, uint32_t, BatchHash> numbers_;
    InstanceBatch lastBatch_; // last one requested; neighbors usually belong together
    uint32_t lastNumber_ = 0;
    size_t maxBatches_ = 0;
    std::vector<BatchGroup> batches_; // by their numbers
    uint64_t frame_ = 0;

    struct Member {
        uint32_t group;
        const render::InstanceEntry *entry; // null if the clone is not cached
    };
    std::vector<Group> groups_;   // in the order of their first members
    std::vector<Member> members_; // for each clone
    std::vector<const render::InstanceEntry *> entries_;
    std::vector<render::InstanceRecord> records_;
    std::vector<std::vector<render::InstanceRecord>> ownRecords_; // for cached groups whose draws cannot use entries
    std::vector<render::IRenderContext *> captured_;
};

} // namespace kivo::world
