#pragma once

#include "engine/loading/IRecordData.h"

namespace kivo::game {

// The timing of a recorded game. If Value is uint32_t, it is the number of frames drawn since the last logic frame. If
// it is float, it is the time in milliseconds since the last frame of either kind.
template <class Value>
class RenderRecordData final : public common::IRecordData {
public:
    static const uint32_t kKind;
    static common::IRecordData *Create(common::IRecordUnserializer &in);
    // Does nothing unless the game is recording.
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

// Returns the number of recorded times up to the next logic frame: one for each frame that has to be drawn before it,
// and one for itself.
size_t CountReplayedTimes();
// Removes and returns the first of these times. If there is none, logs an error and returns 0.
float TakeReplayedTime();

} // namespace kivo::game
