#pragma once

#include "engine/loading/IRecordData.h"

#include <type_traits>

namespace kivo::common {

// Answers that come from outside the game's own logic. They are recorded as they are given, and a replay gives the same
// ones in the same order. Main thread only, but for the replies of the loader.

// A yes or no, or a number.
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
    int32_t id;   // of the recorded request
    int32_t code; // the load code: 1 not loaded, 0 loaded, negative after a failure
};

// What a loading task answered when it was asked for its progress. A replay keeps it with the recorder.
class AsyncReplyRecordData final : public IRecordData {
public:
    static constexpr uint32_t kKind = 0x201;
    static IRecordData *Create(IRecordUnserializer &in);

    // The key is the hash of the resource's name; tasks of different data types have keys of their own.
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

// The next recorded answer. A recording that has no more is an error in the log, and the answer false, 0 or {-1, 0}.
bool ReplayPopBool();
uint32_t ReplayPopDword();
AsyncReply ReplayPopAsyncReply(uint32_t dataType, uint32_t key);

// What a task that may be ahead of the recorded run, or behind it, has to answer: in a replay the recorded code, else
// its own, which a recording keeps.
int32_t ReplyAsRecorded(AsyncReply own, uint32_t dataType, uint32_t key);
// The same for all else that hangs on the clock or on other threads, such as how much of its work a frame does.
int32_t AnswerAsRecorded(int32_t own);

} // namespace kivo::common
