#include "engine/game/files/FileSystem.h"

#include "engine/common/Listeners.h"
#include "engine/common/log/LogOnce.h"
#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/PathRules.h"
#include "engine/framework/Path.h"
#include "platform/Files.h"

#include <algorithm>

namespace kivo::game {
namespace {

class File final : public IFile {
public:
    explicit File(std::shared_ptr<filesystem::KVFile> file) : file_(std::move(file)) {}

    const char *GetData() const override { return file_->GetBuffer(); }
    std::shared_ptr<const char> GetSharedData() const override { return file_->GetData(); }
    uint32_t GetSize() const override { return file_->GetSize(); }
    uint32_t Read(void *buffer, uint32_t count) override { return file_->Read(buffer, count); }
    uint32_t Tell() const override { return file_->Tell(); }
    bool IsStream() const override { return file_->IsStream(); }
    bool IsEOF() const override { return file_->IsEOF(); }
    bool Seek(int32_t offset, SeekOrigin origin) override { return file_->Seek(offset, origin); }
    void Release() override { delete this; }

private:
    std::shared_ptr<filesystem::KVFile> file_;
};

} // namespace

FileSystem::FileSystem() : workDir_(framework::GetCurrentDir().ToString()) {}

std::string_view FileSystem::WithoutRoot(std::string_view path) const {
    for (size_t i = 0; path.starts_with('/') && i < files_.GetLoaderCount(); ++i) {
        const filesystem::KVFileLoader &loader = *files_.GetLoader(i);
        const std::string root = framework::ToMachinePath(loader.GetRoot()) + '/';
        if (loader.ServesFolder() && platform::AreSameNoCase(path.substr(0, root.size()), root))
            return path.substr(root.size());
    }
    return path;
}

// Returns nothing for an invalid path. If there is such a file in a folder, logs why the game cannot find it.
std::optional<std::string> FileSystem::Normalize(std::string_view path) const {
    auto normal = filesystem::NormalizePath(path);
    if (normal || std::ranges::none_of(path, filesystem::IsInvalidPathChar)) return normal;
    for (size_t i = 0; i < files_.GetLoaderCount(); ++i) {
        const filesystem::KVFileLoader &loader = *files_.GetLoader(i);
        const framework::Path file(loader.GetRoot() + '/' + std::string(path));
        if (loader.ServesFolder() && sys::FileExists(file))
            common::WarnOnce("Games cannot open the file " + file.ToString() +
                             ": a path cannot contain spaces or any of ' \" : < >");
    }
    return {};
}

FilePtr FileSystem::Open(std::string_view path, bool stream) {
    path = WithoutRoot(path);
    std::shared_ptr<filesystem::KVFile> found;
    if (auto normal = Normalize(path)) found = files_.Open(*normal, stream);
    FilePtr file(found ? new File(std::move(found)) : nullptr);
    common::NotifyAll(listeners_, [&](IFileListener &listener) { listener.OnFileOpened(path, file.get()); });
    return file;
}

bool FileSystem::Exists(std::string_view path) {
    auto normal = Normalize(WithoutRoot(path));
    return normal && files_.Exists(*normal);
}

bool FileSystem::RemoveCachedFile(std::string_view name, std::string_view folder) {
    auto path = filesystem::JoinPath(folder, name);
    return path && files_.RemoveCacheEntry(*path);
}

void FileSystem::ReleaseUnusedCache() {
    constexpr float kAnyAge = -1;
    files_.RearrangeCache(kAnyAge, 0);
}

// A package is named by its file, but the root of its loader has no extension.
bool FileSystem::ReloadPackage(std::string_view path) { return files_.Reload(framework::WithoutExtension(path)); }

bool FileSystem::UnloadPackage(std::string_view path) { return files_.Unload(framework::WithoutExtension(path)); }

void FileSystem::RemoveListener(IFileListener *listener) {
    auto found = std::ranges::find(listeners_, listener);
    if (found != listeners_.end()) listeners_.erase(found);
}

} // namespace kivo::game
