#pragma once

#include "engine/loading/IRecordData.h"

namespace kivo::game {

// How fast a recorded run went, for those who read the recording: a replay has a pace of its own.
// Value: uint32_t, the frames drawn since the last logic frame; float, the milliseconds since the last frame.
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
    void Apply(void *) override {}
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

} // namespace kivo::game
