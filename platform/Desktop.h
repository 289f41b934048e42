#pragma once

#include <optional>
#include <string>

// What the user's desktop does for its programs. Texts are UTF-8. Main thread only.

namespace platform {

// By which the desktop puts the program's windows together and keeps its volume; the environment may say otherwise.
// To be told before there are windows and sounds.
void SetProgramName(const std::string &name);

bool SetClipboardText(const std::string &text);
// Nothing when the clipboard holds no text or an empty one.
std::optional<std::string> GetClipboardText();

// Shows the page, or the file, in the program that the user has for it. False on a machine that has no way to do so.
bool OpenUrl(const std::string &url);

// Where the user keeps pictures; made when it is missing. Empty when that fails.
std::string PicturesFolder();

// Where a dialog begins that lets the user choose one: their folder, if it is there, else his home.
enum class Media { Pictures, Videos };
std::string FindMediaFolder(Media media);

// International dialling code of the user's country, digits only. Empty when the system does not know it.
std::string CountryDiallingCode();

} // namespace platform
