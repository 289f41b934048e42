#pragma once

#include "engine/loading/AsyncData.h"
#include "engine/loading/IRecordData.h"
#include "engine/loading/ResType.h"

namespace kivo::game {

// A request for a resource with a priority. It makes the task, while the game records as well as in a replay, where the
// tasks wait until the game asks for them in the same order.
class AsyncRequestRecordData final : public common::IRecordData {
public:
    static constexpr uint32_t kKind = 0x200;
    static common::IRecordData *Create(common::IRecordUnserializer &in);

    AsyncRequestRecordData(std::string path, ResType type, common::AsyncPriority priority);
    void Release() override { delete this; }
    bool Write(common::IRecordSerializer &out) override;
    // `out` is the place for the task (AsyncData *), null in a replay.
    void Apply(void *out) override;
    std::string ToString() const override;

    // The task of the next replayed request, null when there was no such resource. A recording that has no more is an
    // error in the log.
    static common::AsyncData *TakeReplayed();
    // Those that nobody has asked for.
    static void ReleaseReplayed();

private:
    AsyncRequestRecordData() = default;

    int32_t id_;
    std::string path_;
    ResType type_;
    common::AsyncPriority priority_;
};

} // namespace kivo::game
