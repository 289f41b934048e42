#pragma once

#include "engine/loading/SharedObject.h"

#include <memory>

namespace kivo::world {

class FxGroupData;

// The records of an effect file, and of its companion with "music" appended to the name. Loaded on any thread, and
// read-only afterwards. Created and deleted by SfxDataMgr.
class SfxFileData final : public SharedObject {
public:
    // Null if the resource is null or not an effect file.
    static SfxFileData *Of(SharedObject *resource) {
        return resource && resource->GetResType() == ResType::Sfx ? static_cast<SfxFileData *>(resource) : nullptr;
    }

    // Null unless it is loaded.
    const FxGroupData *GetRoot() const { return GetLoadState() == LoadState::Loaded ? root_.get() : nullptr; }
    // Only drops the reference. SfxDataMgr::Purge deletes the object.
    void Release() override;

    int shuttingDownEffects = 0; // main thread only

private:
    friend class SfxDataMgr;

    SfxFileData();
    ~SfxFileData() override;
    int32_t Load() override;
    void ReleaseData();

    std::unique_ptr<FxGroupData> root_;
    bool isPlaceholder_ = false; // the file was missing, and this is the replacement's data
};

} // namespace kivo::world
