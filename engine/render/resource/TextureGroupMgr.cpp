#include "engine/render/resource/TextureGroupMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"

namespace kivo::render {

TextureGroupMgr &TextureGroupMgr::Instance() {
    static TextureGroupMgr &manager = *new TextureGroupMgr;
    return manager;
}

TextureGroup *TextureGroupMgr::LoadTextureGroup(const char *path, bool loadNow) {
    const std::string name = game::NormalizeResourcePath(path);
    if (!common::g_interfaces.resFileSystem->IsInResourceRoot(name)) return nullptr;
    common::Held<TextureGroup> group = groups_.FindOrAdd(name, [] { return new TextureGroup; });
    return !loadNow || group->EnsureLoaded() ? group.release() : nullptr;
}

TexturePtr TextureGroupMgr::CreateClip(std::string_view name) {
    const size_t bar = name.rfind('|');
    if (bar == name.npos) return nullptr;
    TextureGroup *group = LoadTextureGroup(std::string(name.substr(0, bar)).c_str());
    if (!group) return nullptr;
    TexturePtr clip = Hold(group->GetClipByName(std::string(name.substr(bar + 1)).c_str()));
    group->Release();
    if (!clip) common::LogError("TextureClip %s is not found!", std::string(name).c_str());
    return clip;
}

void TextureGroupMgr::ReportLeaks() {
    groups_.ForEach([](const SharedObject &group) {
        common::LogWarning("TextureGroup %s ref count is %d!", group.GetName().c_str(), group.GetRefCount());
    });
}

} // namespace kivo::render
