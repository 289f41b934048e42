#include "platform/Settings.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <unistd.h>

namespace platform {

namespace fs = std::filesystem;

// Empty if the user has no home folder.
static fs::path FolderOf(const std::string &key) {
    if (const char *own = std::getenv("XDG_CONFIG_HOME"); own && *own) return fs::path(own) / key;
    const char *home = std::getenv("HOME");
    return home && *home ? fs::path(home) / ".config" / key : fs::path();
}

std::optional<std::string> ReadSetting(const std::string &key, const std::string &name) {
    const fs::path folder = FolderOf(key);
    std::error_code error;
    if (folder.empty() || !fs::is_regular_file(folder / name, error)) return std::nullopt;
    std::ifstream file(folder / name, std::ios::binary);
    if (!file) return std::nullopt;
    std::string text(std::istreambuf_iterator<char>(file), {});
    if (text.ends_with('\n')) text.pop_back();
    return text;
}

bool WriteSetting(const std::string &key, const std::string &name, const std::string &text) {
    const fs::path folder = FolderOf(key);
    if (folder.empty()) return false;
    std::error_code error;
    fs::create_directories(folder, error);
    std::string temporary = folder / (name + ".XXXXXX");
    const int file = mkstemp(temporary.data());
    if (file < 0) return false;
    const std::string content = text.ends_with('\n') ? text + '\n' : text; // ReadSetting removes the last one
    const bool isWritten = write(file, content.data(), content.size()) == ssize_t(content.size());
    if (close(file) == 0 && isWritten && rename(temporary.c_str(), (folder / name).c_str()) == 0) return true;
    unlink(temporary.c_str());
    return false;
}

bool DeleteSetting(const std::string &key, const std::string &name) {
    const fs::path folder = FolderOf(key);
    return !folder.empty() && unlink((folder / name).c_str()) == 0;
}

bool HasSettingKey(const std::string &key) {
    std::error_code error;
    return fs::is_directory(FolderOf(key), error);
}

std::string AppDataFolder() {
    for (auto [variable, below] : {std::pair("APPDATA", ""), {"XDG_DATA_HOME", ""}, {"HOME", "/.local/share"}})
        if (const char *folder = std::getenv(variable); folder && *folder) return std::string(folder) + below;
    return {};
}

} // namespace platform
