/*
 * Translates between paths on disk and paths relative to the resource root, and passes file
 * access, cache control and listeners on to the FileSystem. The root is a published string that
 * SetResourceRoot replaces as a whole; the methods that need it take one copy through GetRoot and
 * work with that. It matters for translating paths and for choosing where to write, while Exists
 * and Open hand their path to the FileSystem unchanged. Without a root, the path methods fall back
 * to the loaders' roots or to the path as given.
 */
#include "engine/game/files/ResFileSystem.h"

#include "engine/common/log/LogPrint.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/PathRules.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "engine/framework/Thread.h"
#include "engine/game/files/FileSystem.h"

#include <algorithm>

namespace kivo::game {

using common::LogLevel;
using framework::Path;

// The copy lets a caller finish with one root even if another is published meanwhile.
std::string ResFileSystem::GetRoot() const {
    auto root = root_.Get();
    return root ? *root : std::string();
}

// Reports the root of a loader, not `root_`, so SetResourceRoot does not change the result.
const char *ResFileSystem::GetResourceRoot(int32_t index) const {
    auto loader = files_.GetFiles().GetLoader(size_t(index)); // a negative index lies past the end
    return loader ? loader->GetRoot().c_str() : nullptr;      // loaders stay as long as the file system
}

// The folder is made absolute first, so that the comparison with the previous root is between
// paths of the same form. An unchanged root publishes nothing.
void ResFileSystem::SetResourceRoot(std::string_view folder) {
    std::string previous = GetRoot();
    std::string root = framework::MakeAbsolutePath(folder).ToString();
    common::LogPrint(LogLevel::Info, "Resource root directory: %s", root.c_str());
    if (root == previous) return;
    common::LogPrint(LogLevel::Info, "Resource root directory changed: \"%s\" -> \"%s\"!", previous.c_str(),
                     root.c_str());
    // Moving empties `root`, so this has to come after the messages that print it.
    root_.Set(std::make_shared<const std::string>(std::move(root)));
    // The file system itself uses the roots of its loaders.
    common::LogDeprecated("FileSystem::SetSearchRoot is deprecated!");
}

bool ResFileSystem::MakeRelativePath(std::string &out, std::string_view path) const {
    // On failure the caller finds its own path in `out`.
    out = path;
    if (IsRelativePath(path)) return true;
    const std::string root = GetRoot();
    Path relative;
    if (root.empty())
        relative = std::string(files_.WithoutRoot(framework::MakeAbsolutePath(path).ToString()));
    else if (!framework::MakeRelativeTo(root, path, relative))
        return false;
    // With no root set, a path that is still absolute here lies under none of the known roots.
    if (relative.IsAbsolute()) return false;
    out = framework::ToEnginePath(relative.ToString());
    return true;
}

bool ResFileSystem::GetAbsolutePath(std::string &out, std::string_view path) const {
    std::string absolute(path);
    std::string root = GetRoot();
    // With root "/game/res", "ui/a.png" becomes "/game/res/ui/a.png". Whether the file exists is
    // not checked.
    if (IsRelativePath(path) && !root.empty()) absolute = root + '/' + absolute;
    out = framework::MakeAbsolutePath(absolute).ToString();
    return true;
}

// Does not write to folders outside of the game, such as the engine's own resources, because other games use them, too.
std::string ResFileSystem::GetWritePath(std::string_view name) const {
    std::string folder = GetRoot();
    // The slash at the end of both sides keeps whole folder names apart: "/game/" matches
    // "/game/res/" and "/game/" itself, but not "/game2/res/".
    const std::string gameFolder = files_.GetWorkDir() + '/';
    // Does nothing if a root has been set. Otherwise the first suitable loader wins.
    for (size_t i = 0; folder.empty() && i < files_.GetFiles().GetLoaderCount(); ++i) {
        const filesystem::KVFileLoader &loader = *files_.GetFiles().GetLoader(i);
        const Path root(loader.GetRoot());
        if (loader.ServesFolder() && (root.ToString() + '/').starts_with(gameFolder)) folder = root.ToString();
    }
    return framework::MakeAbsolutePath(folder.empty() ? std::string(name) : folder + '/' + std::string(name))
        .ToString();
}

bool ResFileSystem::IsRelativePath(std::string_view path) const { return framework::IsRelativePath(path); }

void ResFileSystem::NormalizePath(std::string &out, std::string_view path) const {
    // If the path cannot be normalized, the result is the path as given, with any root still in
    // it.
    out = filesystem::NormalizePath(files_.WithoutRoot(path)).value_or(std::string(path));
}

bool ResFileSystem::IsInResourceRoot(std::string_view path) const {
    std::string root = GetRoot();
    std::string absolute;
    GetAbsolutePath(absolute, path);
    if (!absolute.starts_with(root)) return false;
    // With root "/game/res", "/game/res/a" has a slash at index 9 and is inside, but
    // "/game/res2/a" has a '2' there and is not. Equal sizes are tested first, because then there
    // is no character to look at.
    bool wholeElements = absolute.size() == root.size() || absolute[root.size()] == '/';
    // An empty root contains everything. The root "/" needs its own case, because its slash is
    // already part of the prefix.
    return root.empty() || root == "/" || wholeElements;
}

bool ResFileSystem::Exists(std::string_view path) { return files_.Exists(path); }

FilePtr ResFileSystem::Open(std::string_view path, bool stream) {
    // Only the main thread is timed, and only the opening itself, not later reads from the file.
    if (sys::CurrentThreadId() != mainThreadId_) return files_.Open(path, stream);
    double start = sys::GetTimeMs();
    FilePtr file = files_.Open(path, stream);
    double taken = sys::GetTimeMs() - start;
    if (taken > ioWarningThreshold_) {
        common::LogPrint(LogLevel::Info, "Main thread IO %.4f ms for %.*s", taken, int(path.size()), path.data());
    }
    return file;
}

std::optional<ResFileSystem::Content> ResFileSystem::ReadResource(std::string_view path) {
    FilePtr file = Open(path);
    // A file that cannot be opened gives no value, whereas an empty file gives a Content of size
    // 0.
    if (!file) return std::nullopt;
    return Content{file->GetSharedData(), size_t(file->GetSize())};
}

void ResFileSystem::SetResourceCache(bool on) { files_.EnableFileCache(on); }

bool ResFileSystem::RemoveResCache(std::string_view name, std::string_view folder) {
    return files_.RemoveCachedFile(name, folder);
}

void ResFileSystem::ClearResourceCache() { files_.ReleaseUnusedCache(); }

void ResFileSystem::AddFileListener(IFileListener *listener) { files_.AddListener(listener); }

void ResFileSystem::RemoveFileListener(IFileListener *listener) { files_.RemoveListener(listener); }

} // namespace kivo::game
