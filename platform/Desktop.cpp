#include "platform/Desktop.h"

#include "platform/WindowTable.h"

#include <SDL.h>
#include <langinfo.h>
#include <locale.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace platform {
namespace fs = std::filesystem;

namespace {

fs::path FromEnvironment(const char *name, const fs::path &otherwise) {
    const char *value = std::getenv(name);
    return value && *value ? fs::path(value) : otherwise;
}

// The desktop's own settings name the folder in the user's language: XDG_PICTURES_DIR="$HOME/Bilder"
fs::path ReadMediaFolder(const fs::path &home, Media media) {
    const bool isPictures = media == Media::Pictures;
    const std::string_view key = isPictures ? "XDG_PICTURES_DIR=\"" : "XDG_VIDEOS_DIR=\"";
    constexpr std::string_view homeName = "$HOME/";
    std::ifstream settings(FromEnvironment("XDG_CONFIG_HOME", home / ".config") / "user-dirs.dirs");
    for (std::string line; std::getline(settings, line);) {
        if (!line.starts_with(key)) continue;
        std::string folder = line.substr(key.size(), line.rfind('"') - key.size());
        return folder.starts_with(homeName) ? home / folder.substr(homeName.size()) : fs::path(folder);
    }
    return home / (isPictures ? "Pictures" : "Videos");
}

// Searches PATH, as a shell does.
bool IsProgramInstalled(const char *name) {
    const char *value = std::getenv("PATH");
    std::istringstream folders(value ? value : "/bin:/usr/bin");
    for (std::string folder; std::getline(folders, folder, ':');)
        if (access((fs::path(folder) / name).c_str(), X_OK) == 0) return true;
    return false;
}

} // namespace

void SetProgramName(const std::string &name) { SDL_SetHint(SDL_HINT_APP_NAME, name.c_str()); }

bool SetClipboardText(const std::string &text) {
    return detail::StartVideo() && SDL_SetClipboardText(text.c_str()) == 0;
}

std::optional<std::string> GetClipboardText() {
    if (!detail::StartVideo() || !SDL_HasClipboardText()) return std::nullopt;
    char *text = SDL_GetClipboardText();
    std::string copy = text ? text : "";
    SDL_free(text);
    return copy.empty() ? std::nullopt : std::optional(copy);
}

// SDL_OpenURL runs xdg-open, but does not notice if it is not installed.
bool OpenUrl(const std::string &url) { return IsProgramInstalled("xdg-open") && SDL_OpenURL(url.c_str()) == 0; }

std::string PicturesFolder() {
    const fs::path folder = ReadMediaFolder(FromEnvironment("HOME", "/"), Media::Pictures);
    std::error_code error;
    fs::create_directories(folder, error);
    return error ? "" : folder.string();
}

std::string FindMediaFolder(Media media) {
    const fs::path home = FromEnvironment("HOME", "/"), folder = ReadMediaFolder(home, media);
    std::error_code ignored;
    return fs::is_directory(folder, ignored) ? folder : home;
}

std::string CountryDiallingCode() {
    locale_t locale = newlocale(LC_TELEPHONE_MASK, "", nullptr);
    if (!locale) return {};
    std::string code = nl_langinfo_l(_NL_TELEPHONE_INT_PREFIX, locale);
    freelocale(locale);
    return code;
}

} // namespace platform
