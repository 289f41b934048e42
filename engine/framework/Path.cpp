/*
 * Splits, joins and resolves paths as text, and scans folders on disk. WalkPath turns a path into
 * a stack of elements, and the functions that make paths absolute or relative work on these
 * stacks; from the disk they only need the current folder. The folder scans share SortedNames, so
 * their order does not depend on the file system. File system errors are collected in error codes
 * and become an empty path, false, 0 or -1.
 */
#include "engine/framework/Path.h"

#include "engine/framework/Text.h"
#include "platform/Files.h"

#include <algorithm>
#include <filesystem>

namespace kivo::framework {
namespace fs = std::filesystem;
namespace {

using Elements = std::vector<std::string_view>;

// Without a separator, npos + 1 wraps around to 0, so the whole text is the file name.
size_t FileNameStart(std::string_view path) { return path.find_last_of("/\\") + 1; }

// Returns the end of the path if it has no extension.
size_t ExtensionStart(std::string_view path) {
    // The search includes separators, so that a dot in a folder name does not count: in "a.b/c" it
    // finds the '/' first.
    const size_t dot = path.find_last_of("./\\");
    return dot != path.npos && path[dot] == '.' ? dot : path.size();
}

bool IsExtension(const std::string &text) {
    bool isStep = text == "." || text == ".." || text.starts_with("./") || text.starts_with("../");
    return text.starts_with('.') && !isStep;
}

std::string Join(const Elements &elements) {
    std::string text;
    for (std::string_view element : elements) {
        if (!text.empty()) text += '/';
        text += element;
    }
    return text;
}

std::vector<std::string> SortedNames(const Path &folder, std::error_code &error) {
    std::vector<std::string> names;
    // On an error the iterator becomes the end, so the loop stops. The names read until then are
    // returned, and `error` tells the caller.
    fs::directory_iterator entry(folder.Empty() ? "." : folder.ToString(), error);
    for (; entry != fs::directory_iterator(); entry.increment(error))
        names.push_back(entry->path().filename().string());
    std::ranges::sort(names);
    return names;
}

// After a mismatch, lets the last '*' take one more character and tries again from there. For
// "abcb" and "*b", the first 'b' matches but 'c' is left over, so the search goes on at 'c' and
// ends with the second 'b'.
bool MatchesPattern(std::string_view name, std::string_view pattern) {
    // Otherwise a name without a dot would not match.
    if (pattern == "*.*") return true;
    size_t inName = 0, inPattern = 0;
    size_t star = pattern.npos, starName = 0; // where to continue if the text after the last '*' does not match
    while (inName < name.size()) {
        if (inPattern < pattern.size() && pattern[inPattern] == '*') {
            star = inPattern++;
            starName = inName;
        } else if (inPattern < pattern.size() &&
                   (pattern[inPattern] == '?' || sys::ToUpper(pattern[inPattern]) == sys::ToUpper(name[inName]))) {
            ++inPattern;
            ++inName;
        } else if (star != pattern.npos) {
            inPattern = star + 1;
            inName = ++starName;
        } else {
            return false;
        }
    }
    // The name is used up, so the rest of the pattern may only contain '*'.
    return pattern.find_first_not_of('*', inPattern) == pattern.npos;
}

} // namespace

std::string ToMachinePath(std::string path) {
    std::ranges::replace(path, '\\', '/');
    return path;
}

std::string ToEnginePath(std::string path) {
    std::ranges::replace(path, '/', '\\');
    return path;
}

std::string FolderOf(std::string_view path) { return std::string(path.substr(0, FileNameStart(path))); }
std::string FileNameOf(std::string_view path) { return std::string(path.substr(FileNameStart(path))); }
std::string ExtensionOf(std::string_view path) { return std::string(path.substr(ExtensionStart(path))); }
std::string WithoutExtension(std::string_view path) { return std::string(path.substr(0, ExtensionStart(path))); }
std::string WithExtension(std::string_view path, std::string_view extension) {
    return WithoutExtension(path) + std::string(extension);
}

// The elements point into the text of `path`, so that text must outlive them. The vector may
// already contain a base folder; ".." then removes its elements, too.
bool WalkPath(std::string_view path, std::vector<std::string_view> &elements) {
    while (!path.empty()) {
        const std::string_view element = path.substr(0, path.find_first_of("/\\"));
        path.remove_prefix(std::min(path.size(), element.size() + 1));
        if (element == "..") {
            if (elements.empty()) return false;
            elements.pop_back();
        } else if (!element.empty() && element != ".") {
            elements.push_back(element);
        }
    }
    return true;
}

Path::Path(std::string text) : text_(ToMachinePath(std::move(text))) {
    if (text_.size() > 1 && text_.ends_with('/')) text_.pop_back();
}

bool Path::Exists() const { return sys::FileExists(*this); }

size_t Path::FileNamePos() const { return text_.ends_with('/') ? text_.size() - 1 : text_.rfind('/') + 1; }

std::string Path::GetFileName() const { return text_.substr(FileNamePos()); }

std::string Path::GetExtension() const { return ExtensionOf(text_); }

Path Path::GetParent() const {
    size_t end = FileNamePos();
    // The loop also removes repeated separators: "a//b" gives "a". The limit keeps the '/' of
    // "/a", but the parent of "/" is empty.
    size_t rootEnd = IsAbsolute() ? 1 : 0;
    while (end > rootEnd && text_[end - 1] == '/') --end;
    return text_.substr(0, end);
}

bool Path::EqualsNoCase(const Path &other) const { return sys::EqualsNoCase(text_, other.text_); }

// An absolute second path is appended as it is, since it brings its own separator: "a" and "/b"
// give "a/b". An empty first path gives the second one.
Path &Path::operator/=(const Path &second) {
    if (text_.empty()) return *this = second;
    if (text_ != "/" && !second.Empty() && !second.IsAbsolute() && !IsExtension(second.text_)) text_ += '/';
    text_ += second.text_;
    return *this;
}

bool IsRelativePath(const Path &path) { return !path.IsAbsolute(); }

Path JoinPath(const Path &first, const Path &second) { return Path(first) /= second; }

Path JoinFolder(const Path &folder, const Path &name) {
    // Only these cases need the extra separator. In the others, JoinPath already gives the right
    // result: "/" and ".cfg" become "/.cfg".
    const bool looksLikeExtension = !folder.Empty() && folder.ToString() != "/" && IsExtension(name.ToString());
    return looksLikeExtension ? Path(folder.ToString() + '/' + name.ToString()) : JoinPath(folder, name);
}

Path MakeAbsolutePath(const Path &path) {
    // Must outlive `elements`, which point into its text.
    Path current;
    Elements elements;
    if (!path.IsAbsolute()) {
        current = GetCurrentDir();
        // The path stays relative, which MakeRelativeTo detects as a failure.
        if (current.Empty()) return path;
        WalkPath(current.ToString(), elements);
    }
    // At a ".." above the root, the walk stops and the rest is dropped: "/a/../../b" gives "/".
    WalkPath(path.ToString(), elements);
    return '/' + Join(elements);
}

Path MakeRelativePath(const Path &path) {
    Path absolute = MakeAbsolutePath(path);
    if (path.IsAbsolute()) return absolute;
    std::string current = GetCurrentDir().ToString();
    if (absolute == Path(current)) return {};
    // With the final '/', the folder "/game" is not taken for the start of "/game2/x".
    if (current != "/") current += '/';
    return absolute.ToString().starts_with(current) ? Path(absolute.ToString().substr(current.size())) : absolute;
}

bool MakeRelativeTo(const Path &base, const Path &target, Path &result) {
    Path from = MakeAbsolutePath(base), to = MakeAbsolutePath(target);
    if (!from.IsAbsolute() || !to.IsAbsolute()) return false;
    Elements fromElements, toElements;
    WalkPath(from.ToString(), fromElements);
    WalkPath(to.ToString(), toElements);
    // Skips the common folders. From "/a/b" to "/a/c/d", "b" and "c/d" remain, which gives
    // "../c/d".
    auto [fromRest, toRest] = std::ranges::mismatch(fromElements, toElements);
    Elements relative(size_t(fromElements.end() - fromRest), "..");
    relative.insert(relative.end(), toRest, toElements.end());
    if (!relative.empty()) result = Join(relative);
    return true;
}

Path GetCurrentDir() {
    std::error_code error;
    return fs::current_path(error).string();
}

bool SetCurrentDir(const Path &path) {
    std::error_code error;
    fs::current_path(path.ToString(), error);
    return !error;
}

Path GetExecutablePath() { return platform::ProgramPath(); }

Path GetExecutableDir() {
    Path program = GetExecutablePath();
    return program.Exists() ? program.GetParent() : Path();
}

bool CreateDirectories(const Path &path) {
    std::error_code error;
    if (!path.Empty()) fs::create_directories(MakeAbsolutePath(path).ToString(), error);
    return sys::IsDirectory(path);
}

bool ListDirectory(const Path &folder, std::vector<Path> &entries) {
    std::error_code error;
    for (const std::string &name : SortedNames(folder, error)) {
        if (!name.starts_with('.')) entries.push_back(folder.Empty() ? name : folder.ToString() + '/' + name);
    }
    return !error;
}

int32_t ScanDirectory(const Path &root, const Path &folder, ScanCallback callback, void *user, bool descend,
                      const char *pattern) {
    // JoinPath would attach a name such as ".cfg" to the folder as an extension.
    auto below = [](const Path &parent, const std::string &name) {
        return parent.Empty() ? name : parent.ToString() + '/' + name;
    };
    std::error_code error;
    std::vector<std::string> names = SortedNames(below(root, folder.ToString()), error);
    if (error) return 0;
    // The directory iterator leaves these two out, but they are counted if they match the pattern.
    names.insert(names.begin(), {".", ".."});

    int32_t count = 0;
    for (const std::string &name : names) {
        std::string relative = below(folder, name);
        std::string full = below(root, relative);
        sys::FileStatus status;
        // The pattern applies to folders, too: with "*.txt", a subfolder "docs" is neither
        // reported nor scanned.
        if (!MatchesPattern(name, pattern) || sys::GetFileStatus(full, status) != 0) continue;
        ++count;
        if (name == "." || name == "..") continue;

        bool goOn = callback(full.c_str(), relative.c_str(), name.c_str(), status.isFolder, user);
        if (!status.isFolder && !goOn) return -1;
        if (!status.isFolder || !goOn || !descend) continue;
        // A negative result goes up through all levels and ends the scan. A subfolder that cannot
        // be read adds 0.
        int32_t deeper = ScanDirectory(root, relative, callback, user, descend, pattern);
        if (deeper < 0) return deeper;
        count += deeper;
    }
    return count;
}

int32_t ScanDirectory(const Path &root, ScanCallback callback, void *user, bool descend, const char *pattern) {
    return ScanDirectory(root, Path(), callback, user, descend, pattern);
}

} // namespace kivo::framework

namespace kivo::sys {
namespace fs = std::filesystem;

bool FileExists(const framework::Path &path) {
    std::error_code error;
    return fs::exists(path.ToString(), error);
}

bool IsDirectory(const framework::Path &path) {
    std::error_code error;
    return fs::is_directory(path.ToString(), error);
}

int32_t GetFileStatus(const framework::Path &path, FileStatus &status) {
    return platform::GetFileStatus(path.ToString(), status) ? 0 : -1;
}

} // namespace kivo::sys
