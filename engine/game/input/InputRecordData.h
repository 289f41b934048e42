#pragma once

#include "engine/loading/IRecordData.h"

namespace kivo::game {

// What the player did, for those who read a recording: in a replay it has no effect but a line in the log.
class InputRecordData final : public common::IRecordData {
public:
    static constexpr uint32_t kKind = 1;
    static common::IRecordData *Create(common::IRecordUnserializer &in);

    enum class Type : uint32_t {
        KeyDown = 1,
        KeyUp,
        MouseDown,
        MouseUp,
        DoubleClick,
        MouseMove,
        MouseWheel,
        Char,
        MouseCross, // into the window or out of it
    };
    struct Event {
        Type type;
        uint32_t value = 0; // key, button or character; for a crossing whether the mouse is inside now
        uint16_t modifiers = 0;
        int16_t wheel = 0;
        int16_t x = 0; // in the client area
        int16_t y = 0;
    };
    // While the game records; else nothing happens.
    static void Record(const Event &event);

    explicit InputRecordData(const Event &event) : event_(event) {}
    void Release() override;
    bool Write(common::IRecordSerializer &out) override;
    void Apply(void *out) override;
    std::string ToString() const override;

private:
    const Event event_;
};

} // namespace kivo::game
