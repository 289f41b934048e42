#pragma once

namespace kivo::audio {

// Turns a piece of music on or off for one user. The music plays as long as at least one user has turned it on. Main
// thread only.
class ICueMusic {
public:
    // Also turns the music off for this user.
    virtual void Release() = 0;
    virtual void SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;
    virtual const char *GetName() const = 0;

protected:
    virtual ~ICueMusic() = default;
};

} // namespace kivo::audio
