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
fs::path ReadPicturesFolder(const fs::path &home) {
    constexpr std::string_view key = "XDG_PICTURES_DIR=\"";
    constexpr std::string_view homeName = "$HOME/";
    std::ifstream settings(FromEnvironment("XDG_CONFIG_HOME", home / ".config") / "user-dirs.dirs");
    for (std::string line; std::getline(settings, line);) {
        if (!line.starts_with(key)) continue;
        std::string folder = line.substr(key.size(), line.rfind('"') - key.size());
        return folder.starts_with(homeName) ? home / folder.substr(homeName.size()) : fs::path(folder);
    }
    return home / "Pictures";
}

// As a shell looks for it.
bool IsProgramInstalled(const char *name) {
    const char *value = std::getenv("PATH");
    std::istringstream folders(value ? value : "/bin:/usr/bin");
    for (std::string folder; std::getline(folders, folder, ':');)
        if (access((fs::path(folder) / name).c_str(), X_OK) == 0) return true;
    return false;
}

} // namespace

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

// SDL leaves it to this program, and does not learn whether there is one.
bool OpenUrl(const std::string &url) { return IsProgramInstalled("xdg-open") && SDL_OpenURL(url.c_str()) == 0; }

std::string PicturesFolder() {
    fs::path folder = ReadPicturesFolder(FromEnvironment("HOME", "/"));
    std::error_code error;
    fs::create_directories(folder, error);
    return error ? "" : folder.string();
}

std::string CountryDiallingCode() {
    locale_t locale = newlocale(LC_TELEPHONE_MASK, "", nullptr);
    if (!locale) return {};
    std::string code = nl_langinfo_l(_NL_TELEPHONE_INT_PREFIX, locale);
    freelocale(locale);
    return code;
}

} // namespace platform
