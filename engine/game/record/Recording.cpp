#include "engine/game/record/Recording.h"

#include "engine/filesystem/PathRules.h"
#include "engine/game/IResFileSystem.h"
#include "engine/game/modules/InterfaceMgr.h"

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

const char *Recording::GetReplacedPath(const char *path) const {
    auto found = replacedPaths_.find(path);
    return found == replacedPaths_.end() ? nullptr : found->second.c_str();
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
        if (!path.empty()) replacedPaths_[path] = replacement.empty() ? GetTemporaryName(path) : replacement;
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
