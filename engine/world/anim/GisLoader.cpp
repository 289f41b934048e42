#include "engine/world/anim/GisLoader.h"

#include "engine/common/ByteReader.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/world/anim/SkelAnimsData.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"

namespace kivo::world {

GisLoader &GisLoader::Instance() {
    static auto &loader = *new GisLoader;
    return loader;
}

bool GisLoader::LoadGis(GisRecord &record) {
    const std::string path = record.separateName.empty()
                                 ? record.ownerName
                                 : GisFile::GetSeparatePath(record.ownerName, record.separateName);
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
    if (!worker_.joinable()) worker_ = std::jthread([this](std::stop_token stop) { Work(stop); });
    std::lock_guard lock(mutex_);
    pending_.push_back(std::move(record));
    wake_.notify_one();
}

void GisLoader::Work(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    while (wake_.wait(lock, stop, [&] { return !pending_.empty(); }) && !stop.stop_requested()) {
        GisRecord record = std::move(pending_.back());
        pending_.pop_back();
        lock.unlock();
        const bool isRead = LoadGis(record);
        lock.lock();
        if (isRead) done_.push_back(std::move(record));
    }
}

void GisLoader::ApplyCompleted() {
    if (!worker_.joinable()) return;
    std::unique_lock lock(mutex_);
    std::vector<GisRecord> done = std::exchange(done_, {});
    lock.unlock();
    for (GisRecord &record : done)
        if (const auto owner = SkelAnimsDataMgr::Instance().Find(record.ownerName, record.ownerId))
            owner->InstallAnimKeys(record.animIndex, std::move(record.result));
}

void GisLoader::Stop() {
    worker_ = {};
    pending_.clear();
    done_.clear();
}

} // namespace kivo::world
