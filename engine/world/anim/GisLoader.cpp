/*
 * Reads animation keys on a worker thread and hands them over on the main thread. A request goes
 * from Enqueue through pending_ to Work, which loads its keys and moves it into done_.
 * ApplyCompleted then gives the keys to their owner, so it must be called regularly.
 */
#include "engine/world/anim/GisLoader.h"

#include "engine/common/ByteReader.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/world/anim/SkelAnimsData.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"

namespace kivo::world {

// Never deleted, so no destructor ends the thread at exit; Stop does that.
GisLoader &GisLoader::Instance() {
    static auto &loader = *new GisLoader;
    return loader;
}

bool GisLoader::LoadGis(GisRecord &record) {
    const std::string path = record.separateName.empty()
                                 ? record.ownerName
                                 : GisFile::GetSeparatePath(record.ownerName, record.separateName);
    // A format with version 0 fails without opening a file.
    const game::FilePtr file = record.format.version ? common::g_interfaces.resFileSystem->Open(path) : nullptr;
    if (file) {
        common::ByteReader reader(game::GetBytes(*file));
        reader.Seek(record.format.offset);
        record.result = SkelAnimation::ReadBoneTracks(reader, record.format);
    }
    if (!record.result.keys) common::LogError("load [%s] failed", record.ownerName.c_str());
    return record.result.keys != nullptr;
}

void GisLoader::Enqueue(GisRecord record) {
    if (!worker_.IsStarted()) worker_.Start([this](std::stop_token stop) { Work(stop); });
    pending_.Push(std::move(record));
}

void GisLoader::Work(std::stop_token stop) {
    while (std::optional<GisRecord> record = pending_.TakeNewest(stop))
        if (LoadGis(*record)) done_.Push(std::move(*record));
}

void GisLoader::ApplyCompleted() {
    // A result is dropped if its owner can no longer be found by both name and id.
    for (GisRecord &record : done_.TakeAll())
        if (const auto owner = SkelAnimsDataMgr::Instance().Find(record.ownerName, record.ownerId))
            owner->InstallAnimKeys(record.animIndex, std::move(record.result));
}

void GisLoader::Stop() {
    // The thread must end first, or it could still add a result after done_ has been emptied.
    worker_ = {};
    pending_.TakeAll();
    done_.TakeAll();
}

} // namespace kivo::world
