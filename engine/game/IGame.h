#pragma once

namespace kivo::game {

// The game: its frame, its events and what modules report to it. Published as "IGame_1.31".
class IGame {
public:
    virtual ~IGame() = default;

    // Count what the log reports and hand errors and warnings to the scripts. Any thread may call.
    virtual void PostError(const char *text) = 0;
    virtual void PostWarning(const char *text) = 0;
    virtual void PostDeprecated(const char *text) = 0;
};

} // namespace kivo::game
