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

class DrawNotes;
class ObjectLights;

// A model in view that is drawn in a batch, or one of its instances.
struct Clone {
    IModel *model; // null once it has left the scene
    int32_t instance;
    SphereHandle sphere;
};

// Draws like models as instances of one of them. Hot: it keeps all its arrays from frame to frame.
class CloneRenderer {
public:
    // Of a model that is drawn in a batch.
    void Note(IModel &model, SphereHandle sphere, DrawNotes &notes);
    // Before a frame: true when the batches that the notes name mean nothing any more.
    bool ForgetOldBatches();
    // The instance records stay until the next call.
    void RenderClones(std::span<const Clone> clones, const DrawNotes &notes, render::ISceneContext &context,
                      ObjectLights &lights);
    // The same clones, for another view of this frame.
    void RenderAgain(std::span<const Clone> clones, render::ISceneContext &context, ObjectLights &lights);

private:
    static constexpr uint32_t kNoGroup = ~0u;

    struct BatchHash {
        size_t operator()(const InstanceBatch &batch) const;
    };
    // Where a batch's models go in this frame.
    struct BatchGroup {
        uint64_t frame = 0;
        uint32_t group = kNoGroup;
    };
    struct Group {
        uint32_t leader;     // among the clones
        bool isNoted = true; // all of it: it has entries, and else records
        uint32_t count = 0;
        uint32_t end = 0; // of those that it has so far
    };

    uint32_t GetNumber(const InstanceBatch &batch);
    void FormGroups(std::span<const Clone> clones, const DrawNotes &notes);
    void CollectInstances(std::span<const Clone> clones);
    void RenderGroup(const Group &group, std::span<const Clone> clones, render::ISceneContext &context,
                     ObjectLights &lights);

    std::unordered_map<InstanceBatch, uint32_t, BatchHash> numbers_;
    InstanceBatch lastBatch_; // that was asked for; neighbours mostly belong together
    uint32_t lastNumber_ = 0;
    size_t mostBatches_ = 0;
    std::vector<BatchGroup> batches_; // by their numbers
    uint64_t frame_ = 0;

    struct Member {
        uint32_t group;
        const render::InstanceEntry *entry; // null: it has not been noted
    };
    std::vector<Group> groups_;   // in the order in which their first members came
    std::vector<Member> members_; // for each clone
    std::vector<const render::InstanceEntry *> entries_;
    std::vector<render::InstanceRecord> records_;
    std::vector<std::vector<render::InstanceRecord>> ownRecords_; // of noted groups that are drawn one by one
    std::vector<render::IRenderContext *> captured_;
};

} // namespace kivo::world
