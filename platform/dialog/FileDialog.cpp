#include "platform/dialog/FileDialog.h"

#include <fnmatch.h>

#include <algorithm>
#include <sstream>
#include <strings.h>
#include <utility>

namespace platform::dialog {

namespace fs = std::filesystem;

static constexpr Size kSize{600, 440};

FileDialog::FileDialog()
    : folderLine_(dialog_.Add<ReadOnlyLine>(Units(8, 8, 284, 14))), entries_(dialog_.Add<List>(Units(8, 26, 284, 146))),
      name_(dialog_.Add<EditField>(Units(8, 177, 284, 15))), hint_(dialog_.Add<Label>(Units(9, 201, 185, 10), "")) {
    dialog_.onEnter = entries_.onDoubleClick = [this] { Choose(); };
    dialog_.onEscape = dialog_.onCloseRequest = [this] { End({}); };
    dialog_.Add<Button>(Units(198, 197, 45, 15), "Open", dialog_.onEnter);
    dialog_.Add<Button>(Units(247, 197, 45, 15), "Cancel", dialog_.onEscape);
    entries_.onSelect = [this](const std::string &line) { name_.SetText(line); };
}

void FileDialog::Open(const fs::path &folder, const FileFilter &filter, Callback callback, WindowHandle owner) {
    callback_ = std::move(callback);
    if (!Dialog::CanShow()) return End({});
    filter_ = filter;
    std::error_code ignored;
    ShowFolder(fs::is_directory(lastFolder_, ignored) ? lastFolder_ : folder);
    dialog_.Focus(name_);
    if (!dialog_.Open("Open", kSize, {}, owner)) End({});
}

bool FileDialog::Matches(const std::string &name) const {
    std::istringstream patterns(filter_.patterns);
    for (std::string pattern; std::getline(patterns, pattern, ';');)
        if (fnmatch(pattern.c_str(), name.c_str(), FNM_CASEFOLD) == 0) return true;
    return false;
}

// Folders come first, and end with a slash.
void FileDialog::ShowFolder(const fs::path &folder) {
    std::vector<std::string> lines;
    std::error_code error, ignored;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename();
        if (name.starts_with('.')) continue;
        if (entry->is_directory(ignored))
            lines.push_back(name + '/');
        else if (Matches(name))
            lines.push_back(name);
    }
    std::ranges::sort(lines, [](const std::string &a, const std::string &b) {
        return a.ends_with('/') != b.ends_with('/') ? a.ends_with('/') : strcasecmp(a.c_str(), b.c_str()) < 0;
    });
    if (folder.has_relative_path()) lines.insert(lines.begin(), "../");
    entries_.SetLines(std::move(lines));
    folderLine_.text = folder_ = folder;
    name_.SetText("");
    hint_.text = filter_.description;
}

void FileDialog::Choose() {
    std::error_code ignored;
    const fs::path path = (folder_ / name_.GetText()).lexically_normal();
    if (fs::is_regular_file(path, ignored)) return End(path.string());
    if (fs::is_directory(path, ignored))
        ShowFolder(path);
    else
        hint_.text = "File not found.";
    dialog_.Paint();
}

void FileDialog::End(std::optional<std::string> path) {
    dialog_.Close();
    if (path) lastFolder_ = fs::path(*path).parent_path();
    std::exchange(callback_, nullptr)(std::move(path));
}

} // namespace platform::dialog
