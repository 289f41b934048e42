#pragma once

#include "engine/utils/ITimer.h"

#include <memory>

namespace kivo::utils {

class IChartMgr;
class IMemMonitor;
class IPerfGraph;
class XmlDoc;
struct CpuInfo;

// A named constant for Evaluate. An array of them ends with an entry whose name is null.
struct Variable {
    const char *name;
    double value;
};

// Clocks, stopwatches and small services for every module. Published as "IUtils_1.2".
class IUtils {
public:
    // Starts the profiling tools that the section "profiling" of kivo.xml enables. Call once, on the main thread.
    virtual void Init(const XmlDoc &config) = 0;

    // Milliseconds since the first call in this process. Never goes back.
    virtual double GetTimeMs() const = 0;

    virtual std::unique_ptr<ITimer> CreateTimer() const = 0;  // starts at the last whole millisecond
    virtual std::unique_ptr<ITimer> CreateTimer2() const = 0; // same as CreateTimer
    virtual std::unique_ptr<ITimer> CreateTimer3() const = 0; // starts at the exact time
    // Measures game time, which does not change within a frame. Needs the IFrameClock of the game.
    virtual std::unique_ptr<ITimer> CreateFrameTimer() const = 0;

    // An empty text document, for CreateRoot or Parse.
    virtual XmlDoc CreateXmlDoc() const = 0;

    virtual const CpuInfo &GetCpuInfo() const = 0;
    virtual int GetParentProcessId() const = 0; // 0 if unknown

    // The monitor is not started yet. Null unless kivo.xml enables memory monitoring. See ScopedMemMonitor.
    virtual std::unique_ptr<IMemMonitor> CreateMemMonitor(const char *name) const = 0;
    // Passes the state of the scripts' thread to the library of the memory profiler, or null when the game ends.
    virtual void NotifyMemoryProfiler(const void *scriptThread) = 0;

    // Call once per frame. Lets a remote profiling viewer connect, and runs its commands.
    virtual void PollDebugPort() const = 0;

    // Graphs that are drawn on top of the game. Null if there are none.
    virtual IPerfGraph *GetPerfGraph() const = 0;
    virtual IChartMgr *GetChartMgr() const = 0;

    // Returns the text after `key` and a space in a command line: for "-port" in "-portx 7 -port 80" this is "80". Null
    // if the key is missing.
    virtual const char *FindArgument(const char *key, const char *text) const = 0;

    // Evaluates arithmetic such as "a*2+1". If the expression is invalid, logs an error, leaves `out` unchanged, and
    // returns false.
    virtual bool Evaluate(const char *expression, const Variable *variables, double &out) const = 0;

protected:
    ~IUtils() = default;
};

} // namespace kivo::utils
