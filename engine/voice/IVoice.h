#pragma once

namespace kivo::voice {

using PlayStateCallback = void (*)(int state, int voice);

// Recorded voice messages. Published as "IVoice_1_0".
class IVoice {
public:
    virtual PlayStateCallback GetPlayStateCallback() const = 0; // null: nobody listens

protected:
    ~IVoice() = default;
};

} // namespace kivo::voice
