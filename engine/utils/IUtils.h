#pragma once

#include "engine/utils/ITimer.h"

#include <memory>

namespace kivo::utils {

class IChartMgr;
class IMemMonitor;
class IPerfGraph;
class XmlDoc;
struct CpuInfo;

// A name for Evaluate and what it stands for. A list of them ends with a null name.
struct Variable {
    const char *name;
    double value;
};

// Clocks, stopwatches and small services for every module. Published as "IUtils_1.2".
class IUtils {
public:
    // Switches on what the section "profiling" of kivo.xml asks for. Once, on the main thread.
    virtual void Init(const XmlDoc &config) = 0;

    // Milliseconds since the program began to ask; never goes back.
    virtual double GetTimeMs() const = 0;

    virtual std::unique_ptr<ITimer> CreateTimer() const = 0;  // begins at a whole millisecond
    virtual std::unique_ptr<ITimer> CreateTimer2() const = 0; // the same
    virtual std::unique_ptr<ITimer> CreateTimer3() const = 0; // exact
    // Runs by the clock of the game's frames, and stands still while they do. Needs the game.
    virtual std::unique_ptr<ITimer> CreateFrameTimer() const = 0;

    // An empty text document, for CreateRoot or Parse.
    virtual XmlDoc CreateXmlDoc() const = 0;

    virtual const CpuInfo &GetCpuInfo() const = 0;
    virtual int GetParentProcessId() const = 0; // 0 when the system does not tell

    // Not yet started; null unless kivo.xml switches memory monitoring on. See ScopedMemMonitor.
    virtual std::unique_ptr<IMemMonitor> CreateMemMonitor(const char *name) const = 0;
    // For the library that the memory profiler uses: the record of the scripts' thread, and null when the game ends.
    virtual void NotifyMemoryProfiler(const void *scriptThread) = 0;

    // Once a frame: lets a remote viewer of the measurements connect and does what it says.
    virtual void PollDebugPort() const = 0;

    // What is drawn over the game's picture; null where there is none.
    virtual IPerfGraph *GetPerfGraph() const = 0;
    virtual IChartMgr *GetChartMgr() const = 0;

    // The value that follows `key` in a command line: "80" for "-port" in "-portx 7 -port 80". Null without the key.
    virtual const char *FindArgument(const char *key, const char *text) const = 0;

    // Arithmetic ("a*2+1"). False, with an error in the log and `out` as it was, when the text is none.
    virtual bool Evaluate(const char *expression, const Variable *variables, double &out) const = 0;

protected:
    ~IUtils() = default;
};

} // namespace kivo::utils
