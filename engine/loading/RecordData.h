#pragma once

#include "engine/loading/IRecordData.h"

#include <type_traits>

namespace kivo::common {

// Values that do not depend only on the game's own logic. They are recorded when they are returned, and a replay
// returns the same values in the same order. Main thread only, except for the replies of the loader.

// A bool or a number.
template <class Value>
class ValueRecordData final : public IRecordData {
public:
    static constexpr uint32_t kKind = std::is_same_v<Value, bool> ? 0x600 : 0x601;
    static IRecordData *Create(IRecordUnserializer &in);

    explicit ValueRecordData(Value value) : value_(value) {}
    void Release() override { delete this; }
    bool Write(IRecordSerializer &out) override;
    void Apply(void *out) override;
    std::string ToString() const override;

private:
    const Value value_;
};
using BoolRecordData = ValueRecordData<bool>;
using DwordRecordData = ValueRecordData<uint32_t>;

struct AsyncReply {
    int32_t id;   // id of the recorded request
    int32_t code; // 1: not loaded yet, 0: loaded, negative: failed
};

// The progress that a loading task has returned. In a replay, the recorder stores it.
class AsyncReplyRecordData final : public IRecordData {
public:
    static constexpr uint32_t kKind = 0x201;
    static IRecordData *Create(IRecordUnserializer &in);

    // `key` is the hash of the resource name. Each data type has separate keys.
    AsyncReplyRecordData(AsyncReply reply, uint32_t dataType, uint32_t key)
        : reply_(reply), dataType_(dataType), key_(key) {}
    void Release() override { delete this; }
    bool Write(IRecordSerializer &out) override;
    void Apply(void *out) override;
    std::string ToString() const override;

    const AsyncReply &GetReply() const { return reply_; }

private:
    const AsyncReply reply_;
    const uint32_t dataType_;
    const uint32_t key_;
};

// Return the next recorded value. If there is none, log an error and return false, 0, or {-1, 0}.
bool ReplayPopBool();
uint32_t ReplayPopDword();
AsyncReply ReplayPopAsyncReply(uint32_t dataType, uint32_t key);

// For the progress of tasks, which may be faster or slower than in the recorded run. A replay returns the recorded
// code. Otherwise, returns the task's own code.
int32_t RecordOrReplayReply(AsyncReply own, uint32_t dataType, uint32_t key);
// The same for other values that depend on the clock or on other threads, such as the amount of work in a frame.
int32_t RecordOrReplay(int32_t own);

} // namespace kivo::common
