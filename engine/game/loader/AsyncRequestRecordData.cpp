#include "engine/game/loader/AsyncRequestRecordData.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/loader/ResTask.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/SharedObject.h"

#include <deque>

namespace kivo::game {

using common::AsyncPriority;
using common::g_interfaces;

static std::deque<common::AsyncData *> s_replayed;

AsyncRequestRecordData::AsyncRequestRecordData(std::string path, ResType type, AsyncPriority priority)
    : path_(std::move(path)), type_(type), priority_(priority) {
    static int32_t count = 0;
    id_ = ++count;
}

// u32 id, u32 n, n bytes of path with its zero, u32 type, u32 priority.
bool AsyncRequestRecordData::Write(common::IRecordSerializer &out) {
    common::ByteWriter bytes;
    bytes.Write<int32_t>(id_);
    bytes.Write<uint32_t>(static_cast<uint32_t>(path_.size() + 1));
    bytes.WriteBytes(path_.c_str(), path_.size() + 1);
    bytes.Write<ResType>(type_);
    bytes.Write<AsyncPriority>(priority_);
    return out.Write(bytes.Bytes().data(), bytes.Size());
}

common::IRecordData *AsyncRequestRecordData::Create(common::IRecordUnserializer &in) {
    constexpr uint32_t longestPath = 0x8000;
    uint8_t head[8];
    if (!in.Read(head, sizeof head)) return nullptr;
    uint32_t length = common::LoadNumber<uint32_t>(head + 4);
    if (length == 0 || length > longestPath) return nullptr;
    std::string path(length, '\0');
    uint8_t tail[8];
    if (!in.Read(path.data(), length) || !in.Read(tail, sizeof tail)) return nullptr;
    path.resize(std::strlen(path.c_str()));
    auto priority = common::LoadNumber<AsyncPriority>(tail + 4);
    if (priority <= AsyncPriority::None || priority > AsyncPriority::Unset) return nullptr;

    auto *record = new AsyncRequestRecordData;
    record->id_ = common::LoadNumber<int32_t>(head);
    record->path_ = std::move(path);
    record->type_ = common::LoadNumber<ResType>(tail);
    record->priority_ = priority;
    return record;
}

void AsyncRequestRecordData::Apply(void *out) {
    common::AsyncData *task;
    if (g_interfaces.asyncLoader->LoadByType(path_.c_str(), type_, priority_, &task, false))
        static_cast<ResTask *>(task)->SetRecordId(id_);
    if (out)
        *static_cast<common::AsyncData **>(out) = task;
    else
        s_replayed.push_back(task);
}

std::string AsyncRequestRecordData::ToString() const {
    return "AsyncRequestRecordData: id:" + std::to_string(id_) + " filename:" + path_ +
           " type:" + std::to_string(int(type_)) + " priority:" + std::to_string(int(priority_));
}

common::AsyncData *AsyncRequestRecordData::TakeReplayed() {
    if (s_replayed.empty()) {
        common::LogError("data miss in AsyncRequestRecordData Replay.\n");
        return nullptr;
    }
    common::AsyncData *task = s_replayed.front();
    s_replayed.pop_front();
    return task;
}

void AsyncRequestRecordData::ReleaseReplayed() {
    for (common::AsyncData *task : s_replayed) {
        if (!task) continue;
        SharedObject *resource = task->GetResource();
        task->Release();
        resource->Release();
    }
    s_replayed.clear();
}

} // namespace kivo::game
