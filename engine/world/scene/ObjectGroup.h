#pragma once

#include "engine/world/model/IModel.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/space/Opacity.h"

#include <optional>
#include <string>

namespace kivo::world {

class ObjectGroups;

class ObjectGroup final : public IObjectGroup {
public:
    ObjectGroup(ObjectGroups &all, const char *name, uint32_t index) : all_(all), name_(name), index_(index) {}

    void Release() override;
    const char *GetName() const override { return name_.c_str(); }
    GroupMask GetMask() const override { return GroupMask::Of(index_); }
    bool AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;
    void Clear() override;
    int GetCount() const override { return objects_.GetCount(); }
    void ForEach(IObjectQuery &query) override;
    void SetProperty(int index, uint8_t value) override;
    uint8_t GetProperty(int index) const override { return HasProperty(index) ? *visibility_ : 0; }
    bool HasProperty(int index) const override { return index == kVisibility && visibility_; }

    // True if the group has no members, and no settings for future members. A new group can replace it.
    bool IsUnused() const { return GetCount() == 0 && !visibility_ && GetOpacity() == 1; }

    // The functions below only affect members that are models.

    template <class Visit>
    void ForEachModel(Visit visit) {
        objects_.ForEach([&](ISpaceObject &object) {
            if (IModel *model = AsModel(&object)) visit(*model);
        });
    }

    // Like IVisibleObject::SetOpacity, for all members, including those that are added later.
    void SetOpacity(const void *by, float share);
    float GetOpacity() const { return opacity_.GetProduct(); }
    // For a single member, until it leaves the group.
    void SetMemberOpacity(IModel &model, float share) const { model.SetOpacity(&objects_, share); }
    float GetMemberOpacity(const IModel &model) const { return model.GetFading().Get(&objects_); }

private:
    void ApplyVisibility(ISpaceObject &object) const;

    ObjectGroups &all_;
    std::string name_;
    uint32_t index_;
    std::optional<uint8_t> visibility_;
    Opacity opacity_;
    OrderedSet<ISpaceObject> objects_;
};

} // namespace kivo::world
