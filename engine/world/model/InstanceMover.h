#pragma once

#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/model/IModel.h"

namespace kivo::world {

// Moves the instances of models. Use one object for several models, because it keeps its buffers.
class InstanceMover {
public:
    // Moves each instance to the position `place(old position)`. The nodes that belong to the instances stay where they
    // are.
    template <class Place>
    void Move(IModel &model, Place place) {
        const int count = model.GetInstanceCount();
        records_.resize(size_t(count));
        nodes_.resize(size_t(count));
        for (int i = 0; i < count; ++i) {
            model.GetInstanceRecord(i, records_[size_t(i)]);
            records_[size_t(i)].world.SetRow(3, place(records_[size_t(i)].world.GetRow(3)));
            nodes_[size_t(i)] = model.GetCloneNode(uint32_t(i));
        }
        model.SetInstances(records_);
        for (int i = 0; i < count; ++i) model.SetCloneNode(uint32_t(i), nodes_[size_t(i)]);
    }

private:
    std::vector<render::InstanceRecord> records_;
    std::vector<ISpaceNode *> nodes_;
};

} // namespace kivo::world
