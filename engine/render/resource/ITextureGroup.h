#pragma once

#include <cstdint>

namespace kivo::render {

class ITexture;

// Textures, and named rectangles cut out of them: the pictures of an interface. Index and name of a clip or texture are
// those of its file; what comes back is borrowed, and null when there is none.
class ITextureGroup {
public:
    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual int32_t GetTextureCount() const = 0;
    virtual ITexture *GetTextureByName(const char *name) const = 0;
    virtual ITexture *GetTextureAt(int32_t index) const = 0;
    // A clip that somebody holds keeps its group.
    virtual int32_t GetClipCount() const = 0;
    virtual ITexture *GetClipByName(const char *name) const = 0;
    virtual ITexture *GetClipAt(int32_t index) const = 0;

protected:
    virtual ~ITextureGroup() = default;
};

} // namespace kivo::render
