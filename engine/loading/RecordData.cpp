/*
 * Passes values that may differ between runs through a recording. While recording,
 * RecordOrReplayReply returns the caller's own code and gives the recorder a copy; in a replay, it
 * returns the recorded code. Bool and dword records are queued here, one queue per type, and
 * replies are kept by the recorder. A replay must apply a record before the game requests its
 * value, because a request does not wait.
 */
#include "engine/loading/RecordData.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/log/LogPrint.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/loading/ITaskHost.h"

#include <deque>

namespace kivo::common {

namespace {

template <class Value>
constexpr const char *kRecordName = std::is_same_v<Value, bool> ? "BoolRecordData" : "DwordRecordData";
// The size of a bool depends on the platform, so a recording stores it as one byte.
template <class Value>
using WireForm = std::conditional_t<std::is_same_v<Value, bool>, uint8_t, Value>;

// Values that the replay has read, but the game has not requested yet.
template <class Value>
std::deque<Value> s_replayed;

template <class... Numbers>
bool WriteNumbers(IRecordSerializer &out, Numbers... numbers) {
    ByteWriter bytes;
    (bytes.Write<Numbers>(numbers), ...);
    return out.Write(bytes.Bytes().data(), bytes.Size());
}

template <class Value>
Value TakeReplayed() {
    if (s_replayed<Value>.empty()) {
        LogError("data[%s] miss in Replay.\n", kRecordName<Value>);
        return {};
    }
    Value value = s_replayed<Value>.front();
    s_replayed<Value>.pop_front();
    return value;
}

} // namespace

template <class Value>
IRecordData *ValueRecordData<Value>::Create(IRecordUnserializer &in) {
    uint8_t bytes[sizeof(WireForm<Value>)];
    if (!in.Read(bytes, sizeof bytes)) return nullptr;
    return new ValueRecordData(static_cast<Value>(LoadNumber<WireForm<Value>>(bytes)));
}

template <class Value>
bool ValueRecordData<Value>::Write(IRecordSerializer &out) {
    return WriteNumbers(out, WireForm<Value>(value_));
}

// Recording always passes `out` for the result, a replay does not.
template <class Value>
void ValueRecordData<Value>::Apply(void *out) {
    // Values leave in the order in which they arrive: after 5 and 7 are applied, ReplayPopDword
    // returns 5 first.
    if (!out && g_interfaces.taskHost && g_interfaces.taskHost->GetRecordMode() == game::RecordMode::Replaying)
        s_replayed<Value>.push_back(value_);
}

template <class Value>
std::string ValueRecordData<Value>::ToString() const {
    // The cast shows large numbers as negative, for example 0xFFFFFFFF as -1.
    return std::string(kRecordName<Value>) + ":value:" + std::to_string(static_cast<int32_t>(value_));
}

template class ValueRecordData<bool>;
template class ValueRecordData<uint32_t>;

IRecordData *AsyncReplyRecordData::Create(IRecordUnserializer &in) {
    uint8_t bytes[16];
    if (!in.Read(bytes, sizeof bytes)) return nullptr;
    // The offsets 0, 4, 8 and 12 must match the order of the numbers in Write.
    AsyncReply reply{LoadNumber<int32_t>(bytes), LoadNumber<int32_t>(bytes + 4)};
    return new AsyncReplyRecordData(reply, LoadNumber<uint32_t>(bytes + 8), LoadNumber<uint32_t>(bytes + 12));
}

bool AsyncReplyRecordData::Write(IRecordSerializer &out) {
    return WriteNumbers(out, reply_.id, reply_.code, dataType_, key_);
}

void AsyncReplyRecordData::Apply(void *out) {
    // Stores this object itself, not a copy, so it must stay alive until TakeReply has returned
    // it.
    if (!out) g_interfaces.eventRecorder->StoreReply(dataType_, key_, this);
}

std::string AsyncReplyRecordData::ToString() const {
    return "AsyncReplyRecordData:data type:" + std::to_string(static_cast<int32_t>(dataType_)) +
           " id:" + std::to_string(reply_.id) + " code:" + std::to_string(reply_.code);
}

bool ReplayPopBool() { return TakeReplayed<bool>(); }

uint32_t ReplayPopDword() { return TakeReplayed<uint32_t>(); }

AsyncReply ReplayPopAsyncReply(uint32_t dataType, uint32_t key) {
    auto *record = static_cast<AsyncReplyRecordData *>(g_interfaces.eventRecorder->TakeReply(dataType, key));
    if (!record) {
        LogError("data miss in AsyncReplyRecordData Replay.\n");
        // Code 0 means loaded, so AsyncRecordTask::GetProgress then waits for its own task if that
        // is unfinished.
        return {.id = -1, .code = 0};
    }
    AsyncReply reply = record->GetReply();
    record->Release();
    return reply;
}

int32_t RecordOrReplayReply(AsyncReply own, uint32_t dataType, uint32_t key) {
    if (game::GetActiveReplay()) return ReplayPopAsyncReply(dataType, key).code;
    // Passing the address of own keeps Apply from storing the reply during a recording.
    if (game::IEventRecorder *recorder = game::GetActiveRecorder())
        recorder->Record(AsyncReplyRecordData::kKind, new AsyncReplyRecordData(own, dataType, key), &own);
    return own.code;
}

int32_t RecordOrReplay(int32_t own) {
    // All callers share this type and key 0, so only the order of the calls tells their values
    // apart.
    constexpr uint32_t answerRecord = 8;
    return RecordOrReplayReply({.id = 0, .code = own}, answerRecord, 0);
}

} // namespace kivo::common
