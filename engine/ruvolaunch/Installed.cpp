#include "engine/ruvolaunch/Installed.h"

#include "engine/common/ByteText.h"
#include "engine/common/WholeFile.h"
#include "engine/framework/EncodingConverter.h"
#include "engine/framework/Utf16.h"
#include "netbase/net/Url.h"
#include "platform/Files.h"
#include "platform/LazyFunction.h"
#include "platform/Library.h"
#include "platform/Worker.h"
#include "ruvoipc/Installation.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <mutex>

namespace kivo::ruvolaunch {

namespace {

// The library is loaded by the first fetch, because few games need it.
#define KIVO_NETBASE(name) constinit platform::LazyFunction<decltype(netbase::name)> name("netbase.dll", #name)
KIVO_NETBASE(netbase_url_fetch);
KIVO_NETBASE(netbase_val_clear);
KIVO_NETBASE(netbase_val_init);
#undef KIVO_NETBASE

constexpr char kStarter[] = "Onset";
constexpr int kFetchTimeMs = 15000;

struct RuvoLibVersionInfo {
    std::mutex mutex;
    bool isFetched = false;
    std::string text;
};

// Never destroyed, because a pre-start may still be fetching when the process ends.
RuvoLibVersionInfo &VersionInfo() {
    static auto &info = *new RuvoLibVersionInfo;
    return info;
}

int HandOver(const std::string &path, char *buffer, int size) {
    if (path.empty()) return -1;
    if (!buffer || size <= int(path.size())) return -2;
    std::memcpy(buffer, path.c_str(), path.size() + 1);
    return 0;
}

} // namespace

bool RuvoLibCheckInstallFolder(const std::string &folder, std::string &starterPath) {
    if (folder.empty()) return false;
    const std::string inside = folder.ends_with('/') ? folder : folder + '/';
    starterPath = inside + kStarter;
    return RuvoLibPathExists(starterPath) && RuvoLibPathExists(inside + "Ruvo") &&
           RuvoLibPathExists(inside + platform::LibraryFile("ruvoipc.dll"));
}

std::string FindInstallFolder() {
    const std::string folder = ruvoipc::ReadInstallLocation();
    std::string starter;
    return RuvoLibCheckInstallFolder(folder, starter) && RuvoLibPathExists(folder + "PatchRun") ? folder : "";
}

int RuvoLibGetInstallFolder(char *buffer, int size) { return HandOver(FindInstallFolder(), buffer, size); }

int RuvoLibGetStarterPath(char *buffer, int size, const char *hintFolder) {
    std::string starter;
    const bool isFound = (hintFolder && RuvoLibCheckInstallFolder(hintFolder, starter)) ||
                         RuvoLibCheckInstallFolder(ruvoipc::ReadInstallLocation(), starter);
    return isFound ? HandOver(starter, buffer, size) : -1;
}

bool RuvoLibStartUpdater(const std::string &path) {
    return platform::StartChild({RuvoLibFolderOf(path) + "RuvoUpdater"}).id != 0;
}

bool RuvoLibRunWithInstallType(const char *program, const char *installType) {
    if (!program || !RuvoLibPathExists(program)) return false;
    installType ? setenv("RuvoInstallType", installType, 1) : unsetenv("RuvoInstallType");
    platform::StartChild({program});
    return true;
}

bool RuvoLibIsUpdating(const std::string &path) {
    std::error_code error;
    const std::filesystem::path full = std::filesystem::absolute(path, error).lexically_normal();
    if (!full.has_filename()) return false;
    const std::u16string folder =
        RuvoLibToWide(0, ruvoipc::Comparable(full.string().substr(0, full.string().rfind('/'))));
    const std::string marker =
        platform::AppDataFolder() + "/Ruvo/Update/" + RuvoLibMd5Hex(folder.data(), 2 * folder.size()) + "/Updating";
    if (!RuvoLibFileExists(marker)) return false;
    // On this system, a file can be deleted while it is open. Only a lock shows that it is in use.
    if (const platform::FileLock lock(marker); lock) std::filesystem::remove(marker, error);
    return RuvoLibFileExists(marker);
}

bool RuvoLibFetchVersionInfo() {
    RuvoLibVersionInfo &info = VersionInfo();
    std::lock_guard lock(info.mutex);
    const std::string url = platform::ReadSetting(ruvoipc::kSettingsKey, "VersionUrl").value_or("");
    if (info.isFetched || url.empty()) return info.isFetched;
    netbase::Value body;
    netbase_val_init(&body, netbase::kString);
    int status = 0;
    netbase_url_fetch(url.c_str(), &body, "", kFetchTimeMs, &status);
    info.isFetched = status == 200;
    if (info.isFetched) info.text.assign(body.data.text, size_t(body.size));
    netbase_val_clear(&body);
    return info.isFetched;
}

std::string GetVersionText() {
    std::lock_guard lock(VersionInfo().mutex);
    return VersionInfo().text;
}

int RuvoLibPreStartRuvo(const std::string &path) {
    platform::StartDetached([path] {
        RuvoLibFetchVersionInfo();
        ruvoipc::PreStartClient(path);
    });
    return 0;
}

std::string RuvoLibFolderOf(const std::string &path) { return ruvoipc::FolderOrWhole(path); }

int CopyFile(const std::string &source, const std::string &target) {
    std::string bytes;
    if (!common::ReadWholeFile(source, bytes)) return ENOENT;
    return common::WriteWholeFile(target, bytes.data(), bytes.size()) ? 0 : EIO;
}

void RuvoLibCopyBesideFile(const std::string &fromFolder, const std::string &toFolder, const std::string &name) {
    const std::string file = "/" + platform::LibraryFile(name);
    CopyFile(fromFolder + file, toFolder + file);
}

bool RuvoLibPathExists(const std::string &path) { return platform::IsTaken(path.c_str()); }

bool RuvoLibFileExists(const std::string &path) {
    platform::FileStatus status;
    return platform::GetFileStatus(path, status) && !status.isFolder;
}

std::string RuvoLibMd5Hex(const void *bytes, size_t length) {
    return common::Md5Hex({static_cast<const char *>(bytes), length}, common::LetterCase::Upper);
}

std::u16string RuvoLibToWide(int codePage, std::string_view text) {
    using foundation::Encoding;
    std::string utf8(text);
    std::u16string wide;
    if (codePage != 936 || foundation::ConvertText(text, Encoding::Cp936, Encoding::Utf8, utf8))
        sys::Utf8ToUtf16(utf8, wide);
    return wide;
}

} // namespace kivo::ruvolaunch
