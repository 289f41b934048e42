/*
 * Implements the engine's general services: timers, profiling, XML documents, argument lookup and
 * formulas. Init reads the "profiling" part of the configuration and switches on the memory tools
 * first, then the performance system. Most of the other methods just hand out or forward to shared
 * instances that live elsewhere. The only state kept here is whether memory monitors are wanted,
 * so CreateMemMonitor gives none before Init has run.
 */
#include "engine/utils/Utils.h"

#include "engine/common/IFrameClock.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/utils/CpuInfo.h"
#include "engine/utils/profiling/ChartMgr.h"
#include "engine/utils/profiling/MemMonitor.h"
#include "engine/utils/profiling/MemProfiler.h"
#include "engine/utils/profiling/PerfGraph.h"
#include "engine/utils/profiling/PerfSocketSender.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "engine/utils/xml/TinyXmlDoc.h"
#include "engine/utils/xml/XmlFields.h"
#include "platform/Process.h"

#include <muParser.h>

#include <cmath>
#include <cstring>

namespace kivo::utils {

namespace {

// Clocks for Timer. Now is the time in milliseconds, Begin the start time of a new timer.
struct WholeClock {
    static double Now() { return sys::GetTimeMs(); }
    // Only the start is rounded down, not the elapsed time: a timer begun at 1000.7 starts from
    // 1000 and reads 0.7 at once.
    static double Begin() { return std::floor(Now()); }
};
struct ExactClock {
    static double Now() { return sys::GetTimeMs(); }
    static double Begin() { return Now(); }
};
struct FrameClock {
    // The global frame clock must be set before such a timer is created, because the constructor
    // already reads it.
    static double Now() { return common::g_interfaces.frameClock->GetFrameClock(); }
    static double Begin() { return Now(); }
};

// Runs from its creation. The clock is a template argument, so a new kind of timer needs only
// another pair of Now and Begin.
template <class Clock>
class Timer final : public ITimer {
public:
    void Reset() override { start_ = Clock::Begin(); }
    double GetElapsed() const override { return Clock::Now() - start_; }

private:
    double start_ = Clock::Begin();
};

} // namespace

Utils &Utils::Instance() {
    static Utils utils;
    return utils;
}

void Utils::Init(const XmlDoc &config) {
    const XmlDoc settings = config.FindChild("profiling");
    InitMemory(settings);
    InitPerfSystem(settings);
}

void Utils::InitMemory(const XmlDoc &settings) {
    // Read before the early return, because monitors work without the profiler.
    monitorsMemory_ = xml::Bool(settings, "MemoryMonitor");
    const int profiler = xml::Int(settings, "MemoryProfiler");
    if (profiler == 0) return;
    MemProfiler::Instance().Enable(profiler, xml::Bool(settings, "ObjectMemory"));
    PerfSystem::Instance().GetReports().ReadSettings();
}

// Returns null unless "MemoryMonitor" is on, so callers must check the result.
std::unique_ptr<IMemMonitor> Utils::CreateMemMonitor(const char *name) const {
    return monitorsMemory_ ? std::make_unique<MemMonitor>(name) : nullptr;
}

void Utils::NotifyMemoryProfiler(const void *scriptThread) { MemProfiler::Instance().Notify(scriptThread); }

void Utils::InitPerfSystem(const XmlDoc &settings) {
    PerfSystem &perfSystem = PerfSystem::Instance();
    const bool marksEvents = xml::Bool(settings, "XPerfEvent");
    const uint32_t reportInterval = xml::UInt(settings, "TimingOutput"), port = xml::UInt(settings, "DebugPort");
    // Read all settings, even if the result is already known: a setting that is never read is reported as a
    // misspelling.
    const bool isWanted = xml::Bool(settings, "PerfSystem", true), isTuned = xml::UInt(settings, "VTuneStart") != 0;
    // Any one of these settings is enough. With "PerfSystem" off and "DebugPort" at 9000 the
    // system still runs, because the sender started below is handed this system.
    perfSystem.SetEnabled(isWanted || isTuned || marksEvents || reportInterval || port);
    if (marksEvents) perfSystem.StartMarks("Scenario.Native.dll");
    perfSystem.SetReportInterval(reportInterval);
    // Port 0 means that no sender is started.
    if (port) PerfSocketSender::Instance().Start(perfSystem, uint16_t(port));
}

void Utils::PollDebugPort() const { PerfSocketSender::Instance().Poll(); }

double Utils::GetTimeMs() const { return sys::GetTimeMs(); }
std::unique_ptr<ITimer> Utils::CreateTimer() const { return std::make_unique<Timer<WholeClock>>(); }
std::unique_ptr<ITimer> Utils::CreateTimer2() const { return CreateTimer(); }
// Unlike CreateTimer, keeps the fraction of the start time, so a new timer starts at 0.
std::unique_ptr<ITimer> Utils::CreateTimer3() const { return std::make_unique<Timer<ExactClock>>(); }
std::unique_ptr<ITimer> Utils::CreateFrameTimer() const { return std::make_unique<Timer<FrameClock>>(); }
// Begins as a text document. XmlDoc::LoadFromMemory replaces the handle if the loaded bytes turn
// out to be binary.
XmlDoc Utils::CreateXmlDoc() const { return XmlDoc(TinyXmlDoc::Make()); }
const CpuInfo &Utils::GetCpuInfo() const { return CpuInfo::Get(); }
int Utils::GetParentProcessId() const { return platform::ParentProcessId(); }

IPerfGraph *Utils::GetPerfGraph() const { return &PerfGraph::Instance(); }
IChartMgr *Utils::GetChartMgr() const { return &ChartMgr::Instance(); }

// Returns a pointer into `text`, just after the key and one space. The result runs to the end of
// `text`, not to the next argument. In "-mapfile a -map b c", the key "-map" skips the first
// match, which is followed by "f", and gives "b c". A key at the very end gives an empty string, a
// missing one null.
const char *Utils::FindArgument(const char *key, const char *text) const {
    // An empty key would match everywhere without moving `text` forward, and the loop might not
    // end.
    if (!key || !*key || !text) return nullptr;
    const size_t length = std::strlen(key);
    while ((text = std::strstr(text, key))) {
        text += length;
        if (*text == ' ') return text + 1;
        if (!*text) return text;
    }
    return nullptr;
}

// `variables` may be null, otherwise an entry with a null name must end the array. With a = 3, "a
// * 2" gives 6. The parser is new for each call, so constants do not carry over to the next.
bool Utils::Evaluate(const char *expression, const Variable *variables, double &out) const {
    try {
        mu::Parser parser;
        for (; variables && variables->name; ++variables) parser.DefineConst(variables->name, variables->value);
        parser.SetExpr(expression);
        // If this throws, `out` keeps its old value.
        out = parser.Eval();
        return true;
    } catch (const mu::Parser::exception_type &error) {
        // Errors in variable names end up here too, since DefineConst throws the same type.
        common::LogError("Failed to eval %s.", error.GetMsg().c_str());
        return false;
    }
}

} // namespace kivo::utils
