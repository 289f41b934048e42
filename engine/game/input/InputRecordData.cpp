#include "engine/game/input/InputRecordData.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/loading/IEventRecorder.h"

#include <cstdio>

namespace kivo::game {

using common::ByteReader;
using common::ByteWriter;
using common::LogLevel;
using common::LogPrint;

static common::ObjectPool<InputRecordData> s_pool;

// type, value, modifiers, wheel, an unused number, x, y
static constexpr size_t kSize = 20;

common::IRecordData *InputRecordData::Create(common::IRecordUnserializer &in) {
    uint8_t bytes[kSize];
    if (!in.Read(bytes, sizeof bytes)) return nullptr;
    ByteReader reader(bytes);
    Event event{.type = Type(reader.Read<uint32_t>()), .value = reader.Read<uint32_t>()};
    event.modifiers = reader.Read<uint16_t>();
    event.wheel = reader.Read<int16_t>();
    reader.Skip(sizeof(uint32_t));
    event.x = reader.Read<int16_t>();
    event.y = reader.Read<int16_t>();
    return s_pool.Alloc(event);
}

void InputRecordData::Record(const Event &event) {
    IEventRecorder *recorder = GetActiveRecorder();
    InputRecordData *record = recorder ? s_pool.Alloc(event) : nullptr;
    if (record) recorder->Record(kKind, record, nullptr);
}

void InputRecordData::Release() { s_pool.Free(this); }

bool InputRecordData::Write(common::IRecordSerializer &out) {
    ByteWriter bytes;
    bytes.Write<uint32_t>(uint32_t(event_.type));
    bytes.Write<uint32_t>(event_.value);
    bytes.Write<uint16_t>(event_.modifiers);
    bytes.Write<int16_t>(event_.wheel);
    bytes.Write<uint32_t>(0);
    bytes.Write<int16_t>(event_.x);
    bytes.Write<int16_t>(event_.y);
    return out.Write(bytes.Bytes().data(), bytes.Size());
}

static std::string Describe(const InputRecordData::Event &event) {
    using enum InputRecordData::Type;
    const std::string value = std::to_string(int32_t(event.value));
    switch (event.type) {
    case KeyDown:
        return "Key Down: " + value;
    case KeyUp:
        return "Key Up: " + value;
    case MouseDown:
        return "Mouse Down: " + value;
    case MouseUp:
        return "Mouse Up: " + value;
    case DoubleClick:
        return "Double Click:";
    case MouseMove:
        return "Mouse Move: (" + std::to_string(event.x) + ", " + std::to_string(event.y) + ")";
    case MouseWheel:
        return "Mouse Wheel: " + std::to_string(event.wheel) + ", " + std::to_string(event.modifiers);
    case Char:
        return "Char: " + value;
    case MouseCross:
        return event.value ? "Mouse Enter" : "Mouse Leave";
    }
    return "Unknown";
}

void InputRecordData::Apply(void *) {
    LogPrint(LogLevel::Trace, "Input DELAY, type:%d", int(event_.type));
    LogPrint(LogLevel::Trace, "%s", Describe(event_).c_str());
}

std::string InputRecordData::ToString() const { return "InputRecordData: " + Describe(event_); }

} // namespace kivo::game
