#pragma once

#include <optional>
#include <string>

// Services of the user's desktop. Strings are UTF-8. Main thread only.

namespace platform {

// Sets the name by which the desktop groups the program's windows and remembers its volume. An environment variable may
// override it. Call before creating windows or playing sounds.
void SetProgramName(const std::string &name);

bool SetClipboardText(const std::string &text);
// Empty if the clipboard has no text, or an empty one.
std::optional<std::string> GetClipboardText();

// Opens a web page or a file in the user's default program. False if the system has no way to do that.
bool OpenUrl(const std::string &url);

// The user's folder for pictures. Creates it if it is missing. Empty if that fails.
std::string PicturesFolder();

// The folder in which a dialog for choosing a picture or video should start: the user's folder for them if it exists,
// otherwise the home folder.
enum class Media { Pictures, Videos };
std::string FindMediaFolder(Media media);

// International dialing code of the user's country, digits only. Empty if the system does not know it.
std::string CountryDiallingCode();

} // namespace platform
