#pragma once

namespace kivo::common {

// Who hears of the log's reports and takes what its remote console sends: the game.
class ILogSink {
public:
    // Count what the log reports and hand errors and warnings to the scripts. Any thread may call.
    virtual void PostError(const char *text) = 0;
    virtual void PostWarning(const char *text) = 0;
    virtual void PostDeprecated(const char *text) = 0;
    // A line for the scripts' debug input. Main thread.
    virtual void QueueScriptCommand(const char *text) = 0;

protected:
    ~ILogSink() = default;
};

} // namespace kivo::common
