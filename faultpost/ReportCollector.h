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

// Returns a value from the sender's settings, or an empty text if it is not set.
std::string GetSetting(const char *name);

struct ReportInfo {
    // Returns the value of "uid:", which ends at the next comma. Returns an empty text if there is none.
    std::string ExtractUid() const;

    std::string address;
    std::string project;
    std::string info; // "key:value,key:value"
    std::vector<std::string> attachments;
    bool isFromArguments = false;
};

// A crash report. Its data is collected on the main thread, and sent on another thread while the dialog is open.
class ReportCollector {
public:
    struct Arguments {
        std::string attachments; // separated by '|'
        std::string address;
        std::string project;
        std::string identifier; // of the kind of error; empty: "startgate_error"
    };

    explicit ReportCollector(HttpFormSender::Timeouts timeouts = {}) : sender_{timeouts} {}

    // Call while the client is still waiting. Returns false if no dump could be written; the client then has to do this
    // itself.
    bool CollectFromHandover();
    void CollectFromArguments(const Arguments &arguments);
    // Also appends the result of writing the dump.
    void AppendUserDescription(const std::string &text);

    void StartUpload();
    bool IsDone() const { return state_ >= State::Failed; }
    bool HasArrived() const { return state_ == State::Arrived; }

    // Returns whether the report must be sent without a dialog.
    bool IsSilent() const { return isSilent_; }
    const ReportInfo &GetReport() const { return report_; }
    ProgressNotifier &Notifier() { return notifier_; }

private:
    enum class State { Collecting, Sending, Failed, Arrived };

    bool ReadCommandLine(const std::string &line);
    bool WriteMinidump(const Handover &handover);
    void RenameLogAfterDump();
    void AttachConfigFiles();
    // Writes a file next to the first attachment, and attaches it.
    void AttachNewFile(const char *name, const std::string &content);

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
    platform::Worker upload_; // must be the last member, so that the thread is stopped before the others are deleted
};

} // namespace kivo::faultpost
