#pragma once

#include "faultpost/HttpFormSender.h"
#include "faultpost/ProgressNotifier.h"
#include "platform/Worker.h"

#include <atomic>
#include <string>
#include <vector>

namespace kivo::faultpost {

struct Handover;

inline constexpr char kMainEdition[] = "tamo";
inline constexpr char kHdEdition[] = "W58";

// A value of the sender's own settings; empty when it is not set.
std::string GetSetting(const char *name);

struct ReportInfo {
    // What stands behind "uid:", up to a comma; nothing without one.
    std::string ExtractUid() const;

    std::string address;
    std::string project;
    std::string info; // "key:value,key:value"
    std::vector<std::string> attachments;
    bool isFromArguments = false;
};

// One report: gathered on the main thread, then sent by a thread of its own while the dialog looks on.
class ReportCollector {
public:
    struct Arguments {
        std::string attachments; // parted by '|'
        std::string address;
        std::string project;
        std::string identifier;
    };

    explicit ReportCollector(HttpFormSender::Patience patience = {}) : sender_{patience} {}

    // While the client waits. False when the crash could not be kept: the client then has to see to it.
    bool CollectFromHandover();
    void CollectFromArguments(const Arguments &arguments);
    // With how the dump went behind it.
    void AppendUserDescription(const std::string &text);

    void StartUpload();
    bool IsDone() const { return state_ >= State::Failed; }
    bool HasArrived() const { return state_ == State::Arrived; }

    // Nobody is to be bothered with it.
    bool IsSilent() const { return isSilent_; }
    const ReportInfo &GetReport() const { return report_; }
    ProgressNotifier &Notifier() { return notifier_; }

private:
    enum class State { Collecting, Sending, Failed, Arrived };

    bool ReadCommandLine(const std::string &line);
    bool WriteMinidump(const Handover &handover);
    void RenameLogAfterDump();
    void AttachConfigFiles();
    void AttachNew(const char *name, const std::string &content);

    bool Upload(std::stop_token stop);
    bool SendReport(std::stop_token stop);
    void FillProjectFields(HttpFormRequest &request);
    void SendCrashLogQuery(std::stop_token stop);

    ReportInfo report_;
    std::string dumpStatus_;
    bool isSilent_ = false;
    bool isFullDump_ = false;
    std::atomic<State> state_ = State::Collecting;
    ProgressNotifier notifier_;
    HttpFormSender sender_;
    platform::Worker upload_; // last: it is told to stop, and waited for, before the rest goes
};

} // namespace kivo::faultpost
