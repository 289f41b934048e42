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

// Lets the user choose a file that exists, while the program goes on taking messages. Main thread only.
class FileDialog {
public:
    // The file's whole path; nothing when the user has cancelled. The dialog is closed by then.
    using Answer = std::function<void(std::optional<std::string> path)>;

    FileDialog();
    // Where nobody could see it, it is cancelled at once. The answer comes once, unless this object ends before.
    // It stays in front of its owner, and begins where the last file was chosen, the first time in this folder.
    void Open(const std::filesystem::path &folder, const FileFilter &filter, Answer answer, WindowHandle owner = 0);
    bool IsOpen() const { return dialog_.IsOpen(); }

private:
    void ShowFolder(const std::filesystem::path &folder);
    bool Matches(const std::string &name) const;
    void Choose();
    void End(std::optional<std::string> path);

    Dialog dialog_;
    ReadOnlyLine &place_;
    List &entries_;
    EditField &name_;
    Label &hint_;
    std::filesystem::path folder_, lastFolder_; // that it shows; of the last file
    FileFilter filter_;
    Answer answer_;
};

} // namespace platform::dialog
