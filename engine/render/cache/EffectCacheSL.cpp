/*
 * Maps effects, variants, techniques and passes to file names, and moves the bytes of those files
 * to and from disk. The Get...Path functions build a relative path with '\', which the caller
 * hands to Load or Save. GetWrittenPath turns that path into one below the write folder. Load
 * looks there first and then in the resources, while Save and Clear touch only the write folder.
 */
#include "engine/render/cache/EffectCacheSL.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/framework/FolderMacros.h"
#include "engine/framework/Path.h"
#include "engine/fx/SharedBytes.h"
#include "engine/game/IGame.h"
#include "engine/game/IResFileSystem.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Files.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

namespace kivo::render {
namespace {

// Put in front of the same relative path that Save uses, so shipped files need the same layout as
// written ones.
constexpr const char *kReadFolder = "effect_cache\\";

// The code of an effect may depend on the device it is compiled for, so all its file names contain the device's suffix.
std::string GetSuffix() {
    // Asked for on each call, so the names follow the current device. Without a device the suffix
    // is empty.
    const device::KivoDevice *device = device::KivoDevice::Current();
    return device ? device->GetShaderSuffix() : "";
}

// The two shader files and the pipeline file of a pass share this stem and differ only in the
// extension.
std::string GetPassStem(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass) {
    return effect + '\\' + fx::GetPassName(key, technique, pass) + GetSuffix();
}

// Deletes the files that Save writes. True if there were any. Does not follow symbolic links.
bool DeleteWrittenFiles(const fs::path &folder, std::error_code &firstError) {
    // Each call below overwrites this, so the first failure is kept in `firstError`. Deleting goes
    // on after a failure.
    std::error_code error;
    auto remove = [&](const fs::path &path) {
        const bool isGone = fs::remove(path, error);
        if (!firstError) firstError = error;
        return isGone;
    };
    // Collected before anything is deleted, because it is unspecified whether a directory iterator
    // notices files that are removed while it runs.
    std::vector<fs::directory_entry> entries;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        entries.push_back(*entry);
    // A missing folder only means that there is nothing to delete, so it is not reported.
    if (!firstError && error != std::errc::no_such_file_or_directory) firstError = error;

    bool hasDeleted = false;
    for (const fs::directory_entry &entry : entries) {
        const fs::path extension = entry.path().extension();
        // Looks at the link itself, so a link to a folder is not entered. A link with one of the
        // two extensions is removed, but its target stays.
        if (fs::is_directory(entry.symlink_status(error)))
            hasDeleted |= DeleteWrittenFiles(entry.path(), firstError);
        else if (extension == ".kfxo" || extension == ".pipe")
            hasDeleted |= remove(entry.path());
    }
    // Removes the folder only if this call has emptied it; one that was empty before stays. The
    // result passes upwards: deleting the only file in a\b removes b, and then a is tested too.
    if (hasDeleted && !fs::is_symlink(folder, error) && fs::is_empty(folder, error)) remove(folder);
    return hasDeleted;
}

} // namespace

EffectCacheSL::EffectCacheSL(const std::string &writeFolder)
    : writeFolder_(framework::ToMachinePath(framework::ExpandFolderMacros(writeFolder))) {}

std::string EffectCacheSL::GetEffectPath(const std::string &effect, uint64_t key) {
    return effect + '\\' + fx::GetVariantName(key) + GetSuffix() + ".kfxo";
}

std::string EffectCacheSL::GetShaderPath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass,
                                         bool pixel) {
    return GetPassStem(effect, key, technique, pass) + (pixel ? ".ps" : ".vs");
}

std::string EffectCacheSL::GetPipelinePath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass) {
    return GetPassStem(effect, key, technique, pass) + ".pipe";
}

std::string EffectCacheSL::GetWrittenPath(const std::string &path) const {
    // Normalizing moves any ".." that is left to the front, so testing the first part is enough:
    // "a/../b" becomes "b", but "a/../../b" becomes "../b" and is refused. The test for empty must
    // come first, because an empty path has no first part.
    const fs::path below = fs::path(framework::ToMachinePath(path)).relative_path().lexically_normal();
    return below.empty() || *below.begin() == ".." ? std::string() : (fs::path(writeFolder_) / below).string();
}

std::shared_ptr<char> EffectCacheSL::Load(const std::string &path, uint32_t *size) {
    // Try the written file first. It was written because the resources had none, or no usable one.
    std::string written;
    if (common::ReadWholeFile(GetWrittenPath(path), written)) return fx::ShareBytes(std::move(written), size);
    // If this fails too, the result is null and `*size` keeps its old value.
    const game::FilePtr file = common::g_interfaces.resFileSystem->Open(kReadFolder + path);
    if (!file) return nullptr;
    *size = file->GetSize();
    // The cast shares ownership, so the bytes outlive `file`.
    return std::const_pointer_cast<char>(file->GetSharedData()); // readers never write to it
}

bool EffectCacheSL::Save(const std::string &path, const char *data, uint32_t size) {
    const fs::path file = platform::FindPathToWrite(GetWrittenPath(path));
    if (file.empty()) return false;
    std::error_code error;
    // Returns false also for a folder that exists already, so only `error` tells of a failure.
    fs::create_directories(file.parent_path(), error);
    if (!error) return common::WriteWholeFile(file.string(), data, size);
    common::LogError("Create directory %s failed, reason %s", file.parent_path().c_str(), error.message().c_str());
    return false;
}

void EffectCacheSL::Clear() {
    std::error_code error;
    // Shipped files are not affected, so Load can still find those afterwards.
    DeleteWrittenFiles(writeFolder_, error);
    common::LogPrint(0, "Delete all effect cache %s result %s", writeFolder_.c_str(), error.message().c_str());
}

std::shared_ptr<EffectCacheSL> GetEffectCacheSL() {
    std::string folder = EffectCacheSL::kDefaultWriteFolder;
    // Without a game or its configuration, the default folder stays in use.
    const game::IGame *game = common::g_interfaces.game;
    if (const utils::XmlDoc *config = game ? game->GetConfig() : nullptr)
        (*config)->GetAttributeString("render", "EffectCache", folder, EffectCacheSL::kDefaultWriteFolder);
    return std::make_shared<EffectCacheSL>(folder);
}

} // namespace kivo::render
