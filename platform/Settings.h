#pragma once

#include <optional>
#include <string>

// Settings that programs keep for their user between runs. A key ("Ostrel/Faultpost") is a folder in $XDG_CONFIG_HOME,
// or in ~/.config if that is not set. A value is a text file in it. Any thread.
namespace platform {

// Returns the text without a newline at the end, which an editor may have added. Empty if there is no such value.
std::optional<std::string> ReadSetting(const std::string &key, const std::string &name);
// Only the user can read the file. It is replaced in one step, so readers get either the old or the new text.
bool WriteSetting(const std::string &key, const std::string &name, const std::string &text);
bool DeleteSetting(const std::string &key, const std::string &name); // false if there was none
bool HasSettingKey(const std::string &key);

// The folder in which programs keep files for their user: $APPDATA, $XDG_DATA_HOME or ~/.local/share, the first that is
// set. Empty if there is none.
std::string AppDataFolder();

} // namespace platform
