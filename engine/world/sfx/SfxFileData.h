#pragma once

#include "engine/loading/SharedObject.h"

#include <memory>

namespace kivo::world {

class FxGroupData;

// The records of one effect file, and of its companion whose name ends in "music": the resource of the type
// ResType::Sfx. It is loaded on any thread, and never changes afterwards. SfxDataMgr makes and deletes it.
class SfxFileData final : public SharedObject {
public:
    // Null for null, and for any other kind.
    static SfxFileData *Of(SharedObject *resource) {
        return resource && resource->GetResType() == ResType::Sfx ? static_cast<SfxFileData *>(resource) : nullptr;
    }

    // Null unless it is loaded.
    const FxGroupData *GetRoot() const { return GetLoadState() == LoadState::Loaded ? root_.get() : nullptr; }
    // It stays until the manager purges.
    void Release() override;

    int dyingEffects = 0; // main thread only

private:
    friend class SfxDataMgr;

    SfxFileData();
    ~SfxFileData() override;
    int32_t Load() override;
    void ReleaseData();

    std::unique_ptr<FxGroupData> root_;
    bool isStandIn_ = false; // for a file that was missing
};

} // namespace kivo::world
