#include "engine/game/record/RenderRecordData.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Format.h"
#include "engine/loading/IEventRecorder.h"

#include <cstdio>
#include <deque>

namespace kivo::game {

template <class Value>
common::IRecordData *RenderRecordData<Value>::Create(common::IRecordUnserializer &in) {
    uint8_t bytes[sizeof(Value)];
    return in.Read(bytes, sizeof bytes) ? new RenderRecordData(common::LoadNumber<Value>(bytes)) : nullptr;
}

template <class Value>
void RenderRecordData<Value>::Record(Value value) {
    if (IEventRecorder *recorder = GetActiveRecorder()) recorder->Record(kKind, new RenderRecordData(value), &value);
}

template <class Value>
bool RenderRecordData<Value>::Write(common::IRecordSerializer &out) {
    uint8_t bytes[sizeof(Value)];
    common::StoreNumber(bytes, value_);
    return out.Write(bytes, sizeof bytes);
}

template <>
void RenderFrameRecordData::Apply(void *) {}

// Only filled in a replay. While the game records, Apply gets a pointer for the result.
static std::deque<float> s_replayedTimes;
template <>
void RenderTimeRecordData::Apply(void *out) {
    if (!out) s_replayedTimes.push_back(value_);
}

size_t CountReplayedTimes() { return s_replayedTimes.size(); }

float TakeReplayedTime() {
    if (s_replayedTimes.empty()) {
        common::LogError("data[RenderTimeRecord] miss in RenderFrameRec Replay.\n");
        return 0;
    }
    const float time = s_replayedTimes.front();
    s_replayedTimes.pop_front();
    return time;
}

template <>
std::string RenderFrameRecordData::ToString() const {
    return "RenderFrameRecordData: " + std::to_string(int32_t(value_));
}

template <>
std::string RenderTimeRecordData::ToString() const {
    return sys::Format("RenderTimeRecordData: %.2f", double(value_));
}

template class RenderRecordData<uint32_t>;
template class RenderRecordData<float>;

} // namespace kivo::game
