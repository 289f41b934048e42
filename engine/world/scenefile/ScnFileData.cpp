/*
 * Loads a scene file with its settings as a resource and hands its content to a single caller; the
 * manager sets the normalized name first, because Load opens the file by it.
 */
#include "engine/world/scenefile/ScnFileData.h"

#include "engine/common/Hash.h"
#include "engine/game/ResourceFiles.h"

namespace kivo::world {

int32_t ScnFileData::Load() { return file_.Load(GetName().c_str(), {.withSettings = true}) ? 0 : -1; }

SceneUnserializer *ScnFileData::Take() {
    const bool isReady = GetLoadState() == LoadState::Loaded && file_.HasContent();
    // An early call does not use up the content, because isTaken_ changes only if isReady holds.
    return isReady && !std::exchange(isTaken_, true) ? &file_ : nullptr;
}

ScnFileDataMgr &ScnFileDataMgr::Instance() {
    static ScnFileDataMgr manager;
    return manager;
}

SharedObject *ScnFileDataMgr::Create(const char *name, bool loadNow) {
    if (!name) return nullptr;
    common::Held<ScnFileData> data = common::Hold(new ScnFileData);
    data->SetName(game::NormalizeResourcePath(name).c_str());
    data->SetNameKey(common::HashString(data->GetName().c_str()));
    return !loadNow || data->EnsureLoaded() ? data.release() : nullptr;
}

} // namespace kivo::world
