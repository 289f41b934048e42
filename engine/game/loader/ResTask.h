#pragma once

#include "engine/loading/AsyncData.h"

namespace kivo::game {

class AsyncLoader;

// Loads one resource. Either its creator already has the resource and must keep it, or it gives a name. In the second
// case, the task finds the resource when it runs, and keeps a reference to it. If the creator releases the resource too
// early, the task fails.
class ResTask final : public common::AsyncData {
public:
    static ResTask *ForResource(AsyncLoader &loader, SharedObject &resource, common::AsyncPriority priority);
    static ResTask *ByName(AsyncLoader &loader, const char *name);
    // Called by the object pool.
    ResTask(AsyncLoader &loader, const common::SharedString &name, bool findsByName)
        : loader_(loader), name_(name), findsByName_(findsByName) {}

    // Recorded and replayed.
    int32_t GetProgress() override;
    void StartLoad() override;
    void Execute() override;
    bool IsFor(const void *object) const override { return object && object == resource_; }
    common::SharedString GetName() const override { return name_; }
    SharedObject *GetResource() override { return resource_; }

    void SetRecordId(int32_t id) { recordId_ = id; }

private:
    friend class AsyncLoader;

    static constexpr int32_t kNotRun = 0xFFFF;

    void Destroy() override;

    AsyncLoader &loader_;
    const common::SharedString name_;
    const bool findsByName_;
    std::atomic<SharedObject *> resource_ = nullptr; // guarded by the loader's lock if the creator owns the resource
    std::atomic<int32_t> progress_ = kNotRun;        // used while there is no resource
    int32_t recordId_ = 0;
};

} // namespace kivo::game
