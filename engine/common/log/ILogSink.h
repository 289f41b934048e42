#pragma once

namespace kivo::common {

// Receives errors and warnings from the log, and commands from its remote console. Implemented by the game.
class ILogSink {
public:
    // Count the reports, and pass errors and warnings to the scripts. Thread-safe.
    virtual void PostError(const char *text) = 0;
    virtual void PostWarning(const char *text) = 0;
    virtual void PostDeprecated(const char *text) = 0;
    // Adds a line to the scripts' debug input. Main thread only.
    virtual void QueueScriptCommand(const char *text) = 0;

protected:
    ~ILogSink() = default;
};

} // namespace kivo::common
