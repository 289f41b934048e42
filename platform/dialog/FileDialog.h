#pragma once

#include "platform/dialog/Dialog.h"
#include "platform/dialog/EditField.h"

#include <filesystem>
#include <optional>

namespace platform::dialog {

struct FileFilter {
    std::string description;
    std::string patterns; // "*.png;*.jpg", in any letter case
};

// Lets the user choose an existing file. Meanwhile, the program continues to take messages. Main thread only.
class FileDialog {
public:
    // Gets the file's full path, or nothing if the user has canceled. The dialog is already closed then.
    using Callback = std::function<void(std::optional<std::string> path)>;

    FileDialog();
    // Calls `callback` once, unless this object is destroyed before. Without a display, that happens immediately, as if
    // the user had canceled. The dialog stays in front of its owner. It starts in the folder of the last file that was
    // chosen, and the first time in `folder`.
    void Open(const std::filesystem::path &folder, const FileFilter &filter, Callback callback, WindowHandle owner = 0);
    bool IsOpen() const { return dialog_.IsOpen(); }

private:
    void ShowFolder(const std::filesystem::path &folder);
    bool Matches(const std::string &name) const;
    void Choose();
    void End(std::optional<std::string> path);

    Dialog dialog_;
    ReadOnlyLine &folderLine_;
    List &entries_;
    EditField &name_;
    Label &hint_;
    std::filesystem::path folder_, lastFolder_; // the one that is shown; that of the last file
    FileFilter filter_;
    Callback callback_;
};

} // namespace platform::dialog
