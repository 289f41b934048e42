#pragma once

#include "engine/loading/ResourceTable.h"
#include "engine/render/resource/TextureGroup.h"

namespace kivo::render {

// Finds texture groups by their files. The loader asks here for its resources of that type. Any thread may call.
class TextureGroupMgr final : public game::IResFactory {
public:
    static TextureGroupMgr &Instance();

    // With a reference; null when the file is missing, broken or outside the resource root.
    TextureGroup *LoadTextureGroup(const char *path, bool loadNow = true);
    SharedObject *Create(const char *name, bool loadNow) override { return LoadTextureGroup(name, loadNow); }
    // By "group file|clip". Null when there is none.
    TexturePtr CreateClip(std::string_view name);
    // At shutdown, before the textures go: names who is still there.
    void ReportHeld();

    // For the last release of a group.
    void ReleaseGroup(TextureGroup &group) { groups_.Forget(group); }

private:
    TextureGroupMgr() = default;
    ~TextureGroupMgr() = delete; // lives as long as the process

    game::ResourceTable<TextureGroup> groups_;
};

} // namespace kivo::render
