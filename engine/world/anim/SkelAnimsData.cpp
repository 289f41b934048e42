#include "engine/world/anim/SkelAnimsData.h"

#include "engine/common/IFrameClock.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/game/ResourceFiles.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/world/WorldState.h"
#include "engine/world/anim/GisLoader.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"

namespace kivo::world {

using common::g_interfaces;

namespace {

constexpr double kIdleTime = 10000;
constexpr uint16_t kMaxAnimsAlwaysKept = 3;
constexpr int kTraceLevel = -20;

std::atomic<uint32_t> g_nextSerial = 0;

void ReleaseKeys(SkelAnimation &anim) {
    if (!anim.format.version) return;
    anim.keys.reset();
    anim.cacheMode = AnimCacheMode::None;
}

} // namespace

SkelAnimsData::SkelAnimsData() : SharedObject(ResType::SkeletalAnim), serial_(g_nextSerial++) {}
SkelAnimsData::~SkelAnimsData() = default;

void SkelAnimsData::Release() {
    if (DecRef() == 0) SkelAnimsDataMgr::Instance().Destroy(*this);
}

int32_t SkelAnimsData::Load() {
    const game::FilePtr file = g_interfaces.resFileSystem->Open(GetName().View());
    if (!file) {
        common::LogWarning("Skeletal animation file %s is not found!", GetName().c_str());
        return -1;
    }
    if (!file_.Read(game::GetBytes(*file), GetName().c_str()) || !ReadExtraFile()) return -1;
    memorySize_ = uint32_t(file->GetSize());

    events_ = decltype(events_)(GetAnimCount());
    for (uint16_t i = 0; i < GetAnimCount(); ++i) {
        std::optional<AnimTriggerContainer> &own = file_.events[i];
        events_[i] =
            &eventLists_.emplace_back(own ? std::move(*own) : AnimTriggerContainer::CreateDefault(GetAnim(i).length));
        if (file_.hasSeparateAnims) memorySize_ += GetAnim(i).dataSize;
    }
    file_.events = {};
    return 0;
}

bool SkelAnimsData::ReadExtraFile() {
    const std::string path = framework::WithExtension(GetName().View(), ".ags");
    if (!g_interfaces.resFileSystem->Exists(path)) return true;
    const utils::XmlDoc document = game::LoadXmlDocument(path);
    if (!document) {
        common::LogError("ags file %s open failed, maybe file format is error ,for example the animation name has some "
                         "space words!",
                         path.c_str());
        return false;
    }
    extras_.Read(document, file_);
    // Entries that are not always read: those that only some elements have, and those of event triggers, which the
    // models read.
    static constexpr std::string_view kNotNeeded[] = {
        ".SpeedRate", ".TransitTimeLength", ".IsAnimSegment", ".Time", ".TimeRatio", ".GroupName",
        // triggers of events
        ".Spark", ".SocketName", ".SocketEndName", ".Socket", ".Object", ".ObjectFileID", ".AnimChangedRespond",
        ".AnimStoppedRespond", ".AnimStoppedInhertNoSpace", ".Smooth", ".CreateNew", ".Param", ".BoneIndex", ".KeyIdx",
        ".Morph"};
    xml::LogDiagnostics("Ags file", path.c_str(), document, kNotNeeded);
    common::LogPrint(kTraceLevel, "Skeletal extra file %s loaded.", path.c_str());
    return true;
}

const TransInfo *SkelAnimsData::FindBindPose(uint32_t boneHash) const {
    const auto found = std::ranges::find(file_.boneHashes, boneHash);
    return found == file_.boneHashes.end() ? nullptr : &file_.bindPoses[size_t(found - file_.boneHashes.begin())];
}

void SkelAnimsData::AddAnimCue(uint16_t anim, float time, std::string_view name) {
    std::lock_guard lock(eventListsMutex_);
    const AnimTriggerContainer &old = GetAnimEvents(anim);
    const AnimEvent *known = old.FindEvent(TruncateAnimName(name));
    if (known && known->time == time) return;
    AnimTriggerContainer &changed = eventLists_.emplace_back(old);
    if (known)
        changed.MoveEvent(size_t(known - old.events.data()), time);
    else
        changed.SetEventAtTime(time, name);
    events_[anim] = &changed;
}

void SkelAnimsData::EnsureAnimResident(uint16_t index, bool async) {
    if (index >= GetAnimCount()) return;
    SkelAnimation &anim = file_.anims[index];
    const bool isLazy = g_worldSettings.asyncAnimationLoading;
    if (!anim.keys && !(async && anim.isRequested)) [[unlikely]] {
        GisRecord record = {GetName().c_str(), serial_, index, file_.hasSeparateAnims ? anim.name : "", anim.format};
        anim.isRequested = true;
        if (async && isLazy)
            GisLoader::Instance().Enqueue(std::move(record));
        else if (GisLoader::LoadGis(record))
            InstallAnimKeys(index, std::move(record.result));
    }
    if (!isLazy || GetAnimCount() <= kMaxAnimsAlwaysKept) return;
    anim.lastUseTime = g_interfaces.frameClock->GetFrameClock();
    EvictIdleAnims(anim.lastUseTime);
}

void SkelAnimsData::EvictIdleAnims(double now) {
    if (lastEvictCheck_ < 0) lastEvictCheck_ = now;
    if (now - lastEvictCheck_ < kIdleTime) return;
    lastEvictCheck_ = now;
    for (SkelAnimation &anim : std::span(file_.anims).subspan(1))
        if (anim.cacheMode == AnimCacheMode::None && now - anim.lastUseTime >= kIdleTime) ReleaseKeys(anim);
}

void SkelAnimsData::SetCacheMode(uint16_t anim, AnimCacheMode mode) {
    if (anim >= GetAnimCount() || mode < AnimCacheMode::None || mode > AnimCacheMode::UntilUsed) return;
    file_.anims[anim].cacheMode = mode;
    if (mode != AnimCacheMode::None) EnsureAnimResident(anim, false);
}

void SkelAnimsData::ResetAnimResidency(uint16_t anim) {
    AnimCacheMode &mode = file_.anims[anim].cacheMode;
    if (g_worldSettings.asyncAnimationLoading && mode == AnimCacheMode::UntilUsed) mode = AnimCacheMode::None;
}

void SkelAnimsData::ReleaseAnimKeys() {
    for (size_t i = 1; i < file_.anims.size(); ++i) ReleaseKeys(file_.anims[i]);
}

void SkelAnimsData::InstallAnimKeys(uint16_t index, LoadedKeys loaded) {
    SkelAnimation &anim = file_.anims[index];
    anim.isRequested = false;
    if (anim.keys) return;
    anim.keyTimes = std::move(loaded.times);
    anim.keys = std::move(loaded.keys);
}

} // namespace kivo::world
