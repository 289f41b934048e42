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

} // namespace platform
