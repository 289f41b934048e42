#include "engine/game/crash/ExceptDumper.h"

#include "engine/common/CrashHandover.h"
#include "engine/common/ExceptHandlers.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IClient.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "engine/framework/Thread.h"
#include "engine/game/IGame.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/python/IPython.h"
#include "engine/toolkit/KivoWindow.h"
#include "platform/Debug.h"
#include "platform/Descriptor.h"
#include "platform/Files.h"
#include "platform/Message.h"
#include "platform/MessageBox.h"
#include "platform/Minidump.h"
#include "platform/NamedEvent.h"
#include "platform/Process.h"
#include "platform/Signals.h"

#include <atomic>
#include <cstdio>

namespace kivo::game {

using common::g_interfaces;
using framework::JoinPath;
using Field = CrashHandover::Field;

namespace {

constexpr char kInterfaceName[] = "IExceptDumper_1.0";
constexpr char kReporterName[] = "faultpost";
constexpr int32_t kStackOverflow = int32_t(0xC00000FD); // known to the readers of crash reports
constexpr size_t kMaxPathLength = 4096;
constexpr size_t kMaxMessageLength = 1024;

// The newest lines of the log, each with its line end, in one text.
class RecentText {
public:
    RecentText() {
        constexpr int lineCount = 20;
        size_ = 0;
        if (g_interfaces.log) g_interfaces.log->GetRecentLines(lineCount, Append, nullptr);
    }
    std::string_view View() const { return {text_, size_}; }

private:
    static void Append(std::string_view line, void *) {
        if (size_ + line.size() >= sizeof text_) return;
        size_ += line.copy(text_ + size_, line.size());
        text_[size_++] = '\n';
    }

    static inline size_t size_;
    static inline char text_[40 * 4096]; // as much as a log keeps; too much for the stack of a signal handler
};

// If another client has crashed at the same time, it owns the block until its reporter has written the dump.
bool WaitForBlock(CrashHandover &handover) {
    constexpr int timeout = 300;
    constexpr uint32_t pauseMs = 10;
    for (int i = 0; i < timeout; ++i) {
        if (handover.Create()) return true;
        sys::Sleep(pauseMs);
    }
    return false;
}

// Chooses a name like "kivo-20240131-235959-0.dmp". The last digit distinguishes crashes within one second. If all ten
// names are taken, the last one is overwritten. Creates the file immediately, because another client may crash at the
// same moment.
void ChooseDumpPath(char (&path)[kMaxPathLength], const char *folder) {
    sys::LocalTime now;
    sys::GetLocalTimeInCrash(now);
    for (int i = 0; i < 10; ++i) {
        std::snprintf(path, sizeof path, "%s/kivo-%04d%02d%02d-%02d%02d%02d-%d.dmp", folder, now.year, now.month,
                      now.day, now.hour, now.minute, now.second, i);
        if (platform::MakeFile(path) || !platform::IsTaken(path)) return;
    }
}

void FormatMessage(std::span<char> message, const char *text, const char *dumpPath,
                   const platform::ExceptionPointers &pointers) {
    if (text) {
        std::snprintf(message.data(), message.size(), "%s", text);
        return;
    }
    std::snprintf(message.data(), message.size(),
                  "非常遗憾的通知您，程序内部发生了不可挽回的错误。\nDumpFile : %s\nException Code: %X, at address %p",
                  dumpPath, unsigned(platform::GetExceptionCode(pointers)),
                  reinterpret_cast<void *>(platform::GetExceptionAddress(pointers)));
}

// Only the first crash is saved. If another thread crashes as well, it waits for the end of the process. If this code
// itself crashes, it ends the process.
void EnterOnce() {
    static std::atomic<uint32_t> failedThread = 0;
    uint32_t first = 0;
    if (failedThread.compare_exchange_strong(first, sys::CurrentThreadId())) return;
    if (first == sys::CurrentThreadId()) platform::EndProcess(0);
    for (;;) sys::Sleep(1000);
}

// Finishes the recording and shows the message. If the heap is locked or damaged, this may hang or crash, and the
// process ends here. The dump has already been written.
void FinishAndShowMessage(const char *message, bool showMessage) {
    constexpr unsigned timeoutSeconds = 3;
    constexpr size_t beyondThreadCaches = 1 << 16;
    platform::EndProcessAfter(timeoutSeconds);
    std::string text;
    text.reserve(beyondThreadCaches);
    text = message;
    if (g_interfaces.game) g_interfaces.game->FinishRecord();
    platform::EndProcessAfter(0);
    platform::ExitOnTerminationSignal();
    if (showMessage) platform::ShowMessageBox(0, text, "异常错误");
}

} // namespace

// Never destroyed, because the process may even crash while it ends.
ExceptDumper &ExceptDumper::Instance() {
    static ExceptDumper &dumper = *new ExceptDumper;
    return dumper;
}

ExceptDumper::ExceptDumper() {
    framework::Path programFolder = framework::GetExecutableDir();
    dumpLibrary_ = JoinPath(programFolder, "dbghelp.dll").ToString();
    reporters_[0] = JoinPath(programFolder, kReporterName).ToString();
    reporters_[1] = JoinPath(JoinPath(programFolder, "bin"), kReporterName).ToString();
    eventName_ = CrashHandover::kEventName + std::to_string(platform::CurrentProcessId());
    Configure({});
}

void ExceptDumper::Configure(const DumpSettings &settings) {
    settings_ = settings;
    const framework::Path folder(settings.folder), here = framework::GetCurrentDir();
    workingFolder_ = here.ToString();
    dumpFolder_ = (folder.IsAbsolute() ? folder : framework::JoinFolder(here, folder)).ToString();
    sys::LocalTime now;
    sys::GetLocalTime(now); // reads the time zone in advance
}

void ExceptDumper::InstallFilter() {
    common::ExceptHandlers &handlers = common::ExceptHandlers::Instance();
    handlers.SetDumper(this);
    handlers.InstallThreadHandlers();
    InterfaceMgr::Instance().Register(kInterfaceName, static_cast<IExceptDumper *>(this));
}

void ExceptDumper::RemoveFilter() {
    common::ExceptHandlers &handlers = common::ExceptHandlers::Instance();
    handlers.RemoveThreadHandlers();
    handlers.RestoreProcessHandlers();
    // Otherwise modules that start later would bind it again.
    handlers.SetDumper(nullptr);
    InterfaceMgr::Instance().Register(kInterfaceName, nullptr);
}

bool ExceptDumper::IsDisabled() const { return settings_.type < 0 || platform::IsDebuggerAttached(); }

void ExceptDumper::HandleException(const CrashRecord &record, const char *text) {
    if (IsDisabled()) return platform::Break();
    if (record.kind == CrashKind::InitError && !reportStartupErrors_) {
        platform::ExitOnTerminationSignal();
        const toolkit::KivoWindow *window = g_interfaces.client ? g_interfaces.client->GetMainWindow() : nullptr;
        if (!platform::IsQuitPending())
            platform::ShowMessageBox(window ? window->GetNativeHandle() : 0, text ? text : "", "Start-up error");
        platform::EndProcess(0);
    }
    EnterOnce();
    char message[kMaxMessageLength];
    if (!record.exceptionPointers || record.kind == CrashKind::IllegalInstruction) {
        SaveCrashAndExit(record, text, message);
    } else if (platform::IsStackOverflow(*record.exceptionPointers)) {
        SaveCrash({CrashKind::Unhandled, record.exceptionPointers, kStackOverflow}, text, message);
        platform::EndProcess(0);
    } else {
        SaveCrash(record, text, message);
    }
}

void ExceptDumper::SaveCrashAndExit(const CrashRecord &record, const char *text, std::span<char> message) {
    struct Crash {
        ExceptDumper *dumper;
        CrashRecord record;
        const char *text;
        std::span<char> message;
        bool isReported = false;
    } crash = {this, record, text, message};
    auto keep = [](const platform::ExceptionPointers &pointers, void *context) {
        auto &crash = *static_cast<Crash *>(context);
        if (!crash.record.exceptionPointers) crash.record.exceptionPointers = &pointers;
        crash.isReported = crash.dumper->SaveCrash(crash.record, crash.text, crash.message);
    };
    platform::DescribeCaller(keep, &crash);
    FinishAndShowMessage(message.data(), settings_.showDialog && !crash.isReported);
    platform::EndProcess(0);
}

bool ExceptDumper::SaveCrash(const CrashRecord &record, const char *text, std::span<char> message) {
    if (g_interfaces.log) g_interfaces.log->EnterCrash();
    platform::UseReservedDescriptors();
    char dumpPath[kMaxPathLength];
    const bool hasFolder = platform::MakeWritableFolder(dumpFolder_.c_str());
    ChooseDumpPath(dumpPath, (hasFolder ? dumpFolder_ : workingFolder_).c_str());
    FormatMessage(message, text, dumpPath, *record.exceptionPointers);
    common::LogError("%s", message.data());

    CrashHandover handover; // must exist until the reporter is done
    const bool isReported = settings_.showDialog && WriteHandover(handover, record, dumpPath) && LaunchReporter();
    if (!isReported) WriteMiniDump(record, dumpPath);
    if (g_interfaces.python) g_interfaces.python->DumpScriptStack(); // last, because the interpreter may be damaged
    return isReported;
}

bool ExceptDumper::WriteHandover(CrashHandover &handover, const CrashRecord &record, const char *dumpPath) const {
    const platform::ExceptionPointers *pointers = platform::CopyToLowMemory(*record.exceptionPointers);
    if (!pointers || !WaitForBlock(handover)) return false;
    handover.Set(Field::DumpType, uint32_t(settings_.type));
    handover.Set(Field::ProcessId, uint32_t(platform::CurrentProcessId()));
    handover.Set(Field::ThreadId, sys::CurrentThreadId());
    handover.Set(Field::ExceptionPointers, uint32_t(reinterpret_cast<uintptr_t>(pointers)));
    handover.Set(Field::Kind, uint32_t(record.kind));
    handover.Set(Field::ExceptionCode, uint32_t(record.exceptionCode));
    handover.Set(Field::FloatingPointCode, uint32_t(record.floatingPointCode));
    handover.Append(Field::DumpLibrary, dumpLibrary_);
    handover.Append(Field::DumpFile, dumpPath);
    if (g_interfaces.log) {
        handover.Append(Field::LogFile, settings_.logFile);
        handover.Append(Field::RecentLines, RecentText().View());
    }
    if (g_interfaces.game) handover.Append(Field::PlayerInfo, g_interfaces.game->GetPlayerInfo());
    return true;
}

bool ExceptDumper::LaunchReporter() const {
    platform::NamedEvent taken;
    if (!taken.Create(eventName_)) return false;
    platform::HelperResult result;
    const char *program = nullptr;
    for (const std::string &path : reporters_) {
        program = path.c_str();
        const char *const arguments[] = {program, CrashHandover::kBlockName, eventName_.c_str(), nullptr};
        result = platform::RunHelper(arguments, taken);
        if (result.startError != platform::kNoSuchFile) break;
    }
    if (result.startError) {
        common::LogWarning("Open %s faild, with code %d", program, result.startError);
    } else if (!result.isDone) {
        common::LogWarning("%s terminated with exception.", kReporterName);
    }
    return result.isDone;
}

void ExceptDumper::WriteMiniDump(const CrashRecord &record, const char *dumpPath) const {
    // Every dump begins with the memory ranges of the modules. Modules that are linked into the program have none.
    const platform::MinidumpStream streams[] = {{0x10001, {}}, {0x10002, RecentText().View()}};
    int error = platform::WriteMinidump(dumpPath, uint32_t(settings_.type), *record.exceptionPointers, streams);
    if (error && !platform::IsTaken(dumpPath))
        common::LogError("dump file create failed");
    else if (error)
        common::LogError("write dump error %08x", unsigned(error));
}

} // namespace kivo::game
