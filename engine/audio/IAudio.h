#pragma once

namespace kivo::audio {

// Sounds and music. Published as "IAudio_1.16". Main thread only.
class IAudio {
public:
    // False: the game goes on without sound.
    virtual bool Init(int maxSounds) = 0;
    virtual bool IsInitialized() const = 0;
    // At least once a frame.
    virtual void Update() = 0;
    // Silent while the application stands in the background.
    virtual void SetAppActive(bool active) = 0;

protected:
    ~IAudio() = default;
};

} // namespace kivo::audio
