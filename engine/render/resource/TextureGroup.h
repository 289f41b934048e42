#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/render/resource/ITextureGroup.h"
#include "engine/render/resource/TextureClip.h"

#include <map>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// A texture group file, XML as text or binary:
//
//     <any>
//       <TextureGroup>
//         <Textures>
//           <any Name="atlas" Filename="atlas.png" Size="512,512" ResRootBase="true"/>
//         </Textures>
//         <Clips>
//           <any Name="ok" TexName="atlas" Pos="0,0" Size="64,32"/>
//
// Positions are in pixels of the texture's Size, which may differ from the size of the file. With ResRootBase, the file
// name is relative to the resource root, otherwise to the folder of this file.
class TextureGroup final : public ITextureGroup, public SharedObject {
public:
    TextureGroup() : SharedObject(ResType::TextureGroup) {}

    void AddRef() override { RefObject::AddRef(); }
    void Release() override;
    int32_t GetTextureCount() const override { return int32_t(textures_.size()); }
    ITexture *GetTextureByName(const char *name) const override;
    ITexture *GetTextureAt(int32_t index) const override;
    int32_t GetClipCount() const override { return int32_t(clips_.size()); }
    ITexture *GetClipByName(const char *name) const override;
    ITexture *GetClipAt(int32_t index) const override;

protected:
    int32_t Load() override;

private:
    struct Texture {
        TexturePtr texture;
        TextureSize size; // clip positions refer to this size
    };
    using Names = std::map<std::string, size_t, std::less<>>;

    void AddTexture(const utils::XmlDoc &element);
    void AddClip(const utils::XmlDoc &element);

    std::vector<Texture> textures_; // both in the order of the file
    std::vector<std::unique_ptr<TextureClip>> clips_;
    Names textureNames_;
    Names clipNames_;
};

} // namespace kivo::render
