#include "engine/game/record/Recording.h"

#include "engine/filesystem/PathRules.h"
#include "engine/framework/Path.h"
#include "engine/game/IResFileSystem.h"
#include "engine/game/modules/InterfaceMgr.h"

#include <algorithm>
#include <filesystem>

namespace kivo::game {

void Recording::InstallFileHook() {
    auto *resources = InterfaceMgr::Instance().Get<IResFileSystem>("IResFileSystem_1.3");
    if (resources) resources->AddFileListener(this);
}

void Recording::OnFileOpened(std::string_view path, const IFile *file) {
    if (const auto normal = filesystem::NormalizePath(path)) OnResourceOpened(*normal, file);
}

Recording::ContentHash Recording::HashContent(const IFile *file) {
    if (!file) return 0;
    if (file->IsStream()) return std::nullopt;
    return common::HashBytes(file->GetData(), file->GetSize());
}

void Recording::SetConfig(utils::XmlDoc *config, const char *fileName) {
    config_ = config ? *config : utils::XmlDoc();
    configName_ = fileName ? fileName : "";
}

// Returns the absolute path, with links in the folder resolved. The file may itself be a link, which is not resolved,
// because scripts replace it when they save.
static std::string Identify(const char *path) {
    const framework::Path file = path, folder = file.GetParent();
    const framework::Path absolute =
        folder.IsAbsolute() ? folder : framework::JoinFolder(framework::GetCurrentDir(), folder);
    std::error_code error;
    const std::string resolved = std::filesystem::weakly_canonical(absolute.ToString(), error).string();
    return framework::JoinFolder(error ? framework::MakeAbsolutePath(folder) : resolved, file.GetFileName()).ToString();
}

const Recording::ReplacedFile *Recording::FindReplaced(const std::string &path) const {
    auto isSame = [&](const ReplacedFile &file) { return platform::AreSameNoCase(file.path, path); };
    const auto found = std::ranges::find_if(replacedFiles_, isSame);
    return found == replacedFiles_.end() ? nullptr : &*found;
}

const char *Recording::GetReplacedPath(const char *path) const {
    const ReplacedFile *file = replacedFiles_.empty() ? nullptr : FindReplaced(Identify(path));
    return file ? file->replacement.c_str() : nullptr;
}

void Recording::SetReplacedPath(const char *path, const char *replacement) {
    ReplacedFile file{path, Identify(path), replacement};
    std::erase_if(replacedFiles_,
                  [&](const ReplacedFile &old) { return platform::AreSameNoCase(old.path, file.path); });
    replacedFiles_.push_back(std::move(file));
}

std::string Recording::GetTemporaryName(const std::string &path) {
    std::string name = path;
    return name.insert(std::min(name.find('.'), name.size()), "_temp");
}

void Recording::ReplaceConfigFiles(bool useNamed) {
    auto replace = [&](const utils::XmlDoc &file) {
        std::string path, replacement;
        file->GetAttributeString("", "Path", path, "");
        if (useNamed) file->GetAttributeString("", "Replace", replacement, "");
        if (replacement.empty()) replacement = GetTemporaryName(path);
        if (!path.empty()) SetReplacedPath(path.c_str(), replacement.c_str());
    };
    for (int i = 0; utils::XmlDoc element = config_.GetChild("", i); ++i) {
        char name[16];
        element->GetName(name, "");
        if (name != std::string_view("configfiles")) continue;
        replace(element);
        for (int k = 0; utils::XmlDoc file = element.GetChild("", k); ++k) replace(file);
    }
}

} // namespace kivo::game
