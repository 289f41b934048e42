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

// Draws equal models as instances of one of them. Hot path: it keeps all its arrays from frame to frame.
class CloneRenderer {
public:
    // Adds a note for a model that is drawn in a batch.
    void Note(IModel &model, SphereHandle sphere, DrawNotes &notes);
    // Call before a frame. If this returns true, the batches in the notes are not valid any more.
    bool ForgetOldBatches();
    // The instance records are valid until the next call.
    void RenderClones(std::span<const Clone> clones, const DrawNotes &notes, render::ISceneContext &context,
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
        uint32_t leader;         // index of its first clone
        bool hasAllNotes = true; // all members have notes, so it has entries instead of records
        uint32_t count = 0;
        uint32_t end = 0; // end of what has been collected so far
    };

    uint32_t GetNumber(const InstanceBatch &batch);
    void FormGroups(std::span<const Clone> clones, const DrawNotes &notes);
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
        const render::InstanceEntry *entry; // null if the clone has no note
    };
    std::vector<Group> groups_;   // in the order of their first members
    std::vector<Member> members_; // for each clone
    std::vector<const render::InstanceEntry *> entries_;
    std::vector<render::InstanceRecord> records_;
    std::vector<std::vector<render::InstanceRecord>> ownRecords_; // for noted groups whose draws cannot use entries
    std::vector<render::IRenderContext *> captured_;
};

} // namespace kivo::world
