#include "engine/render/resource/TextureGroup.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/game/ResourceFiles.h"
#include "engine/math3d/Vector.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/resource/TexturePart.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

#include <algorithm>

namespace kivo::render {

void TextureGroup::Release() {
    if (DecRef() != 0) return;
    TextureGroupMgr::Instance().ReleaseGroup(*this);
    Destroy();
}

int32_t TextureGroup::Load() {
    const char *name = SharedObject::GetName().c_str();
    const game::FilePtr file = game::OpenOrReport("TextureGroup", name);
    if (!file) return -1;
    utils::XmlDoc root;
    if (!root.LoadFromMemory({file->GetData(), file->GetSize()}, name)) {
        common::LogError("TextureGroup %s parse error!", name);
        return -1;
    }
    const utils::XmlDoc textures = root.FindChild("TextureGroup/Textures");
    for (int i = 0; i < textures->GetChildCount(); ++i) AddTexture(textures.GetChild("", i));
    const utils::XmlDoc clips = root.FindChild("TextureGroup/Clips");
    for (int i = 0; i < clips->GetChildCount(); ++i) AddClip(clips.GetChild("", i));
    static constexpr std::string_view kNotNeeded[] = {"TextureGroup.Version"};
    xml::LogDiagnostics("TextureGroup", name, root, kNotNeeded);
    return 0;
}

void TextureGroup::AddTexture(const utils::XmlDoc &element) {
    const char *group = SharedObject::GetName().c_str();
    const std::string name = xml::String(element, "Name");
    std::string path = xml::String(element, "Filename");
    const bool isFromRoot = xml::Bool(element, "ResRootBase");
    const math3d::Vector2 requested = xml::Vector2(element, "Size");
    if (textureNames_.contains(name))
        return common::LogWarning("[TextureGroup %s] TextureName %s duplicated!", group, name.c_str());
    if (!isFromRoot) {
        const std::string folder = framework::FolderOf(group);
        path = (folder.empty() ? ".\\" : folder) + path;
    }
    // Smaller mip levels would mix neighboring clips.
    TexturePtr texture = TextureMgr::Instance().CreateFileTexture(path.c_str(), {.mipLevels = 1});
    TextureSize size{ToPixels(requested.x), ToPixels(requested.y)};
    if (size.width <= 0 || size.height <= 0) size = texture->GetSize();
    textureNames_[name] = textures_.size();
    textures_.push_back({std::move(texture), size});
}

void TextureGroup::AddClip(const utils::XmlDoc &element) {
    const char *group = SharedObject::GetName().c_str();
    const std::string name = xml::String(element, "Name"), textureName = xml::String(element, "TexName");
    const math3d::Vector2 position = xml::Vector2(element, "Pos"), size = xml::Vector2(element, "Size");
    if (clipNames_.contains(name))
        return common::LogWarning("[TextureGroup %s] ClipName %s is duplicated!", group, name.c_str());
    const auto found = textureNames_.find(textureName);
    if (found == textureNames_.end()) {
        common::DumpTraceLog();
        return common::LogWarning("[TextureGroup %s Clip %s] TexName %s is not found!", group, name.c_str(),
                                  textureName.c_str());
    }
    const Texture &texture = textures_[found->second];
    const float width = float(std::max(texture.size.width, 1)), height = float(std::max(texture.size.height, 1));
    const float left = position.x / width, top = position.y / height;
    const math3d::Rect part{left, top, left + size.x / width, top + size.y / height};
    clipNames_[name] = clips_.size();
    clips_.push_back(std::make_unique<TextureClip>(*this, *texture.texture, part, group + ("|" + name)));
}

ITexture *TextureGroup::GetTextureByName(const char *name) const {
    const auto found = textureNames_.find(name);
    return found == textureNames_.end() ? nullptr : textures_[found->second].texture.get();
}

ITexture *TextureGroup::GetTextureAt(int32_t index) const {
    return index >= 0 && index < GetTextureCount() ? textures_[size_t(index)].texture.get() : nullptr;
}

ITexture *TextureGroup::GetClipByName(const char *name) const {
    const auto found = clipNames_.find(name);
    return found == clipNames_.end() ? nullptr : clips_[found->second].get();
}

ITexture *TextureGroup::GetClipAt(int32_t index) const {
    return index >= 0 && index < GetClipCount() ? clips_[size_t(index)].get() : nullptr;
}

} // namespace kivo::render
