#pragma once

#include "engine/loading/ResourceTable.h"
#include "engine/render/resource/TextureGroup.h"

namespace kivo::render {

// Finds texture groups by file name, and loads them. Also the loader's factory for this type of resource. Thread-safe.
class TextureGroupMgr final : public game::IResFactory {
public:
    static TextureGroupMgr &Instance();

    // Returns a new reference. Null if the file is missing, broken or outside the resource root.
    TextureGroup *LoadTextureGroup(const char *path, bool loadNow = true);
    SharedObject *Create(const char *name, bool loadNow) override { return LoadTextureGroup(name, loadNow); }
    // `name` is "group file|clip". Null if there is no such clip.
    TexturePtr CreateClip(std::string_view name);
    // Call at shutdown, before the textures are released. Logs the groups that are still in use.
    void ReportLeaks();

    // Called when the last reference to a group is released.
    void ReleaseGroup(TextureGroup &group) { groups_.Remove(group); }

private:
    TextureGroupMgr() = default;
    ~TextureGroupMgr() = delete; // lives as long as the process

    game::ResourceTable<TextureGroup> groups_;
};

} // namespace kivo::render
