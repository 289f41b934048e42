#pragma once

#include <optional>
#include <string>

// What programs keep for their user between runs. A key ("Ostrel/Faultpost") is a folder under $XDG_CONFIG_HOME, else
// ~/.config; a value is a file in it that holds just its text. Any thread.
namespace platform {

// Without the line end that an editor may have added. Nothing when there is no such value.
std::optional<std::string> ReadSetting(const std::string &key, const std::string &name);
// Readable by the user alone. A reader sees the old text or the new one.
bool WriteSetting(const std::string &key, const std::string &name, const std::string &text);
bool DeleteSetting(const std::string &key, const std::string &name); // false when there was none
bool HasSettingKey(const std::string &key);

// Where programs keep files for their user: $APPDATA, else $XDG_DATA_HOME, else ~/.local/share. Empty without any.
std::string AppDataFolder();

} // namespace platform
