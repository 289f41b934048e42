#pragma once

#include "engine/loading/IRecordData.h"

namespace kivo::game {

// The player's input, for people who read a recording. In a replay it is only logged.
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
        MouseCross, // mouse enters or leaves the window
    };
    struct Event {
        Type type;
        uint32_t value = 0; // key, button, or character; for MouseCross: 1 if the mouse is inside
        uint16_t modifiers = 0;
        int16_t wheel = 0;
        int16_t x = 0; // in the client area
        int16_t y = 0;
    };
    // Does nothing unless the game is recording.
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
