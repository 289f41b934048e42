#pragma once

#include "engine/loading/AsyncData.h"
#include "engine/loading/IRecordData.h"
#include "engine/loading/ResType.h"

namespace kivo::game {

// A recorded request for a resource with a priority. Apply creates the task, both while the game records and in a
// replay. In a replay, the tasks wait until the game asks for them in the same order.
class AsyncRequestRecordData final : public common::IRecordData {
public:
    static constexpr uint32_t kKind = 0x200;
    static common::IRecordData *Create(common::IRecordUnserializer &in);

    AsyncRequestRecordData(std::string path, ResType type, common::AsyncPriority priority);
    void Release() override { delete this; }
    bool Write(common::IRecordSerializer &out) override;
    // `out` points to the variable for the task (AsyncData *). It is null in a replay.
    void Apply(void *out) override;
    std::string ToString() const override;

    // Returns the task of the next replayed request, or null if there was no such resource. Logs an error if the
    // recording has no more requests.
    static common::AsyncData *TakeReplayed();
    // Releases the tasks that the game has not asked for.
    static void ReleaseReplayed();

private:
    AsyncRequestRecordData() = default;

    int32_t id_;
    std::string path_;
    ResType type_;
    common::AsyncPriority priority_;
};

} // namespace kivo::game
