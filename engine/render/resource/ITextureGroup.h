#pragma once

#include <cstdint>

namespace kivo::render {

class ITexture;

// Textures, and named rectangles cut out of them (clips), for the pictures of a UI. Indices and names are those in the
// group's file. The group owns what the functions return. Null if there is none.
class ITextureGroup {
public:
    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual int32_t GetTextureCount() const = 0;
    virtual ITexture *GetTextureByName(const char *name) const = 0;
    virtual ITexture *GetTextureAt(int32_t index) const = 0;
    // A reference to a clip keeps the whole group alive.
    virtual int32_t GetClipCount() const = 0;
    virtual ITexture *GetClipByName(const char *name) const = 0;
    virtual ITexture *GetClipAt(int32_t index) const = 0;

protected:
    virtual ~ITextureGroup() = default;
};

} // namespace kivo::render
