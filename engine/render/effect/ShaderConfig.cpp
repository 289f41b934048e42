/*
 * Reads lists of replacement techniques from XML and picks a name from them by shader level. A
 * list is built completely before it replaces the current table, and each such change raises a
 * version that users can compare.
 */
#include "engine/render/effect/ShaderConfig.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

#include <algorithm>

namespace kivo::render {

ShaderConfig &ShaderConfig::Instance() {
    static ShaderConfig &config = *new ShaderConfig;
    return config;
}

bool ShaderConfig::Open(const char *path) {
    const game::FilePtr file = common::g_interfaces.resFileSystem->Open(path);
    if (!file) common::LogError("unable to open shader config %s", path);
    return file && Parse({file->GetData(), file->GetSize()}, path);
}

bool ShaderConfig::Parse(std::string_view bytes, const char *path) {
    utils::XmlDoc document;
    if (!document.LoadFromMemory(bytes, path)) return false;

    decltype(names_) names;
    const utils::XmlDoc effects = xml::FindTop(document, "Effects");
    for (int i = 0, count = effects->GetChildCount(); i < count; ++i) {
        std::string name;
        effects->GetChildAttributeString({}, i, "Name", name, {});
        std::vector<std::string> &levels = names[name];
        int level = 0;
        // The name itself is level 0, so no list is empty. The first missing level ends the list:
        // with Level1 and Level3 but no Level2, it has two names.
        do {
            levels.push_back(name);
            effects->GetChildAttributeString({}, i, "Level" + std::to_string(++level), name, {});
        } while (!name.empty());
    }
    xml::LogDiagnostics("shader config", path, document);

    std::lock_guard lock(lock_);
    // The old table is now in `names`, which is destroyed after the lock is released.
    names_.swap(names);
    ++version_;
    return true;
}

std::optional<std::string> ShaderConfig::GetLevelName(std::string_view name, int32_t level) const {
    std::lock_guard lock(lock_);
    const auto found = names_.find(name);
    if (found == names_.end()) return std::nullopt;
    // The cast turns -1 into 4294967295, so negative levels end at the last name as well. In a
    // list of three, level 1 gives index 1, and levels 5 and -1 give index 2.
    return found->second[std::min<size_t>(uint32_t(level), found->second.size() - 1)];
}

void ShaderConfig::SetLevel(int32_t level) {
    if (level_.exchange(level) != level) ++version_;
}

} // namespace kivo::render
