#pragma once

#include "engine/loading/IRecordData.h"

namespace kivo::game {

// How a recorded run went. Value: uint32_t, the frames drawn since the last logic frame; float, the milliseconds since
// the last frame of either kind.
template <class Value>
class RenderRecordData final : public common::IRecordData {
public:
    static const uint32_t kKind;
    static common::IRecordData *Create(common::IRecordUnserializer &in);
    // While the game records; else nothing happens.
    static void Record(Value value);

    explicit RenderRecordData(Value value) : value_(value) {}
    void Release() override { delete this; }
    bool Write(common::IRecordSerializer &out) override;
    void Apply(void *out) override;
    std::string ToString() const override;

private:
    const Value value_;
};

using RenderFrameRecordData = RenderRecordData<uint32_t>;
using RenderTimeRecordData = RenderRecordData<float>;
template <>
inline constexpr uint32_t RenderFrameRecordData::kKind = 0x500;
template <>
inline constexpr uint32_t RenderTimeRecordData::kKind = 0x501;

// The times that the replayed run has recorded up to the end of the next logic frame's: one for each frame that is
// still to be drawn before that, and its own.
size_t CountReplayedTimes();
// The first of them. When there is none that is an error in the log, and 0.
float TakeReplayedTime();

} // namespace kivo::game
