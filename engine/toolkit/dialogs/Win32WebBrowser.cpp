#include "engine/toolkit/dialogs/Win32WebBrowser.h"

#include "engine/common/log/LogPrint.h"
#include "platform/Files.h"
#include "platform/WindowFrame.h"
#include "platform/dialog/Dialog.h"

#include <cstring>
#include <filesystem>

namespace kivo::toolkit {

static void LogExitCode(int exitCode) {
    if (exitCode == Win32WebBrowser::kNoLibrary)
        common::LogWarning("Cannot show web pages: install %s (package libwebkit2gtk-4.1-0).",
                           Win32WebBrowser::kLibrary);
    else if (exitCode)
        common::LogWarning("The web page window exited with code %d.", exitCode);
}

Win32WebBrowser::Win32WebBrowser()
    : program_(std::filesystem::path(platform::ProgramPath()).replace_filename(kProgram)) {}

void Win32WebBrowser::Open(const std::string &url) {
    if (!parent_ || IsOpen() || !platform::dialog::Dialog::CanShow()) return;
    // The frame of the new window will be as thick as that of the game.
    const platform::Rect area = platform::GetClientRect(parent_), frame = platform::GetFrameExtents(parent_);
    std::vector<std::string> arguments{program_, url};
    for (const int number : {area.left, area.top, area.right - area.left - frame.left - frame.right,
                             area.bottom - area.top - frame.top - frame.bottom})
        arguments.push_back(std::to_string(number));
    if (const int error = page_.emplace(arguments, LogExitCode).GetStartError())
        common::LogWarning("Cannot start %s: %s", program_.c_str(), std::strerror(error));
}

} // namespace kivo::toolkit
