#include "faultpost/ReportCollector.h"

#include "engine/common/ByteText.h"
#include "engine/common/WholeFile.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "faultpost/Attachments.h"
#include "faultpost/Handover.h"
#include "platform/AddressSpace.h"
#include "platform/CommandLine.h"
#include "platform/Files.h"
#include "platform/ScreenCopy.h"
#include "platform/Settings.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <system_error>

namespace kivo::faultpost {

namespace {

namespace fs = std::filesystem;

constexpr uint32_t kSilentException = 0x60000002;
constexpr uint32_t kModuleTableStream = 0x10001, kLogStream = 0x10002;
constexpr char kScreenshot[] = "crash_snap_shot.bmp";
constexpr char kMemoryReport[] = "crash_mem_info.log";

std::string Hex(unsigned value, int digits) {
    char text[16];
    std::snprintf(text, sizeof text, "%0*x", digits, value);
    return text;
}

// If a client is still writing the log, copies it instead of moving it. Never overwrites a log that is in use. If it
// fails, returns false and changes nothing.
bool MoveLog(const std::string &from, const std::string &to) {
    std::error_code error;
    if (fs::equivalent(from, to, error)) return true;
    if (platform::IsInUse(to)) return false;
    if (!platform::IsInUse(from) && std::rename(from.c_str(), to.c_str()) == 0) return true;
    return fs::copy_file(from, to, fs::copy_options::overwrite_existing, error);
}

std::string GetKind(const framework::Path &path) {
    const std::string extension = path.GetExtension();
    return extension.empty() ? "unknown" : extension.substr(1);
}

std::string GetSiblingPath(const framework::Path &path, const std::string &name) {
    return framework::JoinFolder(path.GetParent(), name).ToString();
}

} // namespace

std::string GetSetting(const char *name) { return platform::ReadSetting("Ostrel/Faultpost", name).value_or(""); }

std::string ReportInfo::ExtractUid() const {
    constexpr std::string_view key = "uid:";
    const size_t start = info.find(key), end = info.find(',', start);
    return end == info.npos ? "" : info.substr(start + key.size(), end - start - key.size());
}

// --- collecting

bool ReportCollector::CollectFromHandover() {
    const std::optional<Handover> handover = Handover::Fetch();
    if (!handover || !ReadCommandLine(handover->commandLine) || !WriteMinidump(*handover)) return false;
    isSilent_ = handover->exceptionCode == kSilentException;
    isFullDump_ = handover->dumpType == platform::WithFullMemory;
    if (!handover->logFile.empty()) report_.attachments.push_back(handover->logFile);
    if (report_.project != kMainEdition) return true;

    RenameLogAfterDump();
    AttachConfigFiles();
    const platform::ScreenPicture picture = platform::CopyWindowOfProcess(handover->client.process);
    if (!picture.pixels.empty()) AttachNewFile(kScreenshot, MakeBitmapFile(picture));
    AttachNewFile(kMemoryReport, MakeMemoryReport(platform::ReadAddressSpace(handover->client.process)));
    return true;
}

bool ReportCollector::ReadCommandLine(const std::string &line) {
    if (line.empty()) {
        const std::string key = GetSetting("AppKey");
        report_ = {GetSetting("UploadUrl"), kHdEdition,
                   "project:w58,appkey:" + (key.empty() ? "5f0e2b9c7d41a836e0fb2c57d9a3146e" : key) +
                       ",uid:0,os_type:windesktop,error_type:WINDOWS_NATIVE_ERROR,client_v:0.0"};
        return true;
    }
    const std::vector<std::string> words = platform::SplitCommandLine(line);
    if (words.size() != 3) return false;
    report_ = {words[0], words[1], words[2]};
    return true;
}

bool ReportCollector::WriteMinidump(const Handover &handover) {
    using platform::DumpResult;
    const platform::MinidumpStream streams[] = {{kModuleTableStream, handover.moduleTable},
                                                {kLogStream, handover.recentLines}};
    const DumpResult result =
        platform::WriteMinidumpOf(handover.client, handover.dumpFile.c_str(), handover.dumpType, streams);
    const std::string error = Hex(unsigned(result.error), 8);
    const std::string statuses[] = {"OK", "ERROR! OpenProcess failed " + error, "ERROR! dump file create failed",
                                    "ERROR! write dump error " + error};
    dumpStatus_ = statuses[result.outcome];
    if (result.outcome == DumpResult::NoProcess || result.outcome == DumpResult::NoFile) {
        std::fprintf(stderr, "faultpost: %s\n", dumpStatus_.c_str());
        return false;
    }
    report_.attachments.push_back(handover.dumpFile);
    return true;
}

void ReportCollector::RenameLogAfterDump() {
    sys::Sleep(1000); // other threads of the client may still write to the log
    if (report_.attachments.size() != 2) return;
    std::string &log = report_.attachments[1];
    const std::string dump = framework::Path(report_.attachments[0]).GetFileName();
    const std::string name = GetSiblingPath(log, framework::WithExtension(dump, '.' + GetKind(log)));
    if (MoveLog(log, name)) log = name;
}

void ReportCollector::AttachConfigFiles() {
    const framework::Path dumps = framework::Path(report_.attachments[0]).GetParent();
    for (const char *name : {"config.ini", "benchmark.ini"})
        if (const std::string path = GetSiblingPath(dumps, name); platform::IsTaken(path.c_str()))
            report_.attachments.push_back(path);
}

// Creates the file next to the dump.
void ReportCollector::AttachNewFile(const char *name, const std::string &content) {
    const std::string path = GetSiblingPath(report_.attachments[0], name);
    if (common::WriteWholeFile(path, content.data(), content.size())) report_.attachments.push_back(path);
}

void ReportCollector::CollectFromArguments(const Arguments &arguments) {
    report_ = {.address = arguments.address,
               .project = arguments.project,
               .info =
                   "vrn:0,dump_indentify:" + (arguments.identifier.empty() ? "startgate_error" : arguments.identifier),
               .attachments = sys::SplitPieces(arguments.attachments, "|"),
               .isFromArguments = true};
}

void ReportCollector::AppendUserDescription(const std::string &text) {
    std::string description = text + '\n' + dumpStatus_;
    std::ranges::replace_if(
        description, [](char letter) { return letter == ':' || letter == ','; }, ' ');
    report_.info += (report_.info.empty() ? "user_desc:" : ",user_desc:") + description;
}

// --- sending

void ReportCollector::StartUpload() {
    state_ = State::Sending;
    const bool isStarted =
        upload_.Start([this](std::stop_token stop) { state_ = Upload(stop) ? State::Arrived : State::Failed; });
    if (!isStarted) state_ = State::Failed;
}

bool ReportCollector::Upload(std::stop_token stop) {
    if (isFullDump_) return false;
    notifier_.SetProgress("[sending_report]");
    const bool arrived = SendReport(stop);
    const bool isMainEdition = report_.project == kMainEdition;
    if (isMainEdition && !report_.isFromArguments) SendCrashLogQuery(stop);
    notifier_.SetProgress(arrived ? "[status_success]" : "[status_failed]");
    for (const std::string &path : report_.attachments)
        if (arrived && isMainEdition && (path.ends_with(kScreenshot) || path.ends_with(kMemoryReport)))
            std::remove(path.c_str());
    return arrived;
}

bool ReportCollector::SendReport(std::stop_token stop) {
    if (report_.address.empty()) {
        notifier_.SetProgress("No URL specified for sending error report over HTTP; skipping.");
        return false;
    }
    notifier_.SetProgress("Sending error report over HTTP...");
    notifier_.SetProgress("Preparing HTTP request data...");
    HttpFormRequest request{report_.address, {{"encode", "utf8"}}};
    for (const std::string &path : report_.attachments)
        request.files.emplace(
            "file" + std::to_string(request.files.size() + 1),
            HttpFormRequest::File{path, framework::Path(path).GetFileName(), "application/" + GetKind(path)});
    if (report_.project == kHdEdition)
        FillProjectFields(request);
    else
        request.texts.insert({{"game", report_.project}, {"basicinfo", report_.info}});
    return sender_.Send(request, notifier_, stop);
}

void ReportCollector::FillProjectFields(HttpFormRequest &request) {
    for (const std::string &item : sys::SplitPieces(report_.info, ","))
        if (const auto pair = sys::SplitPieces(item, ":"); pair.size() == 2 && pair[0] != "encode")
            request.texts[pair[0]] = pair[1];
    if (report_.attachments.size() < 2) return;
    // The service expects the log under this name, even if the file cannot be renamed.
    std::string &log = report_.attachments[1];
    if (const std::string name = GetSiblingPath(log, "log.txt"); MoveLog(log, name)) log = name;
    request.files["file2"] = {log, "log.txt", "application/txt"};
}

void ReportCollector::SendCrashLogQuery(std::stop_token stop) {
    const std::string address = GetSetting("QueryUrl");
    if (address.empty()) return;
    notifier_.SetProgress("Preparing HTTP request data...");
    sender_.Send({address + common::EncodeBlanks(report_.ExtractUid())}, notifier_, stop);
}

} // namespace kivo::faultpost
