#pragma once

#include "engine/common/memory/RefObject.h"
#include "engine/render/resource/TextureView.h"

#include <string>

namespace kivo::render {

class ITextureGroup;

// A rectangle of another texture. A clip in a group lives as long as the group, and references to the clip keep the
// group alive. Any other clip keeps a reference to its texture.
class TextureClip final : public TextureView, public RefObject {
public:
    // The group keeps the texture alive.
    TextureClip(ITextureGroup &group, ITexture &texture, const math3d::Rect &part, std::string name);
    static TexturePtr Create(TexturePtr texture, const math3d::Rect &part);

    void AddRef() override;
    void Release() override;

    TextureKind GetType() const override { return TextureKind::Clip; }
    const char *GetName() const override { return name_.c_str(); }
    void SetId(const char *id) override { id_ = id; }
    const char *GetId() const override { return id_.c_str(); }
    TextureSize GetSize() const override;

    bool CanLock() const override { return false; }
    // Locks the clip's part of the texture, or a rectangle of that part.
    bool Lock(LockedPixels &out, bool read, int32_t level, int32_t face, const math3d::IntRect *rect) override;
    void GenerateMipmap() override {}
    bool HitTest(float u, float v) const override;

    ITexture &GetAtlas() override { return texture_; }
    math3d::Rect GetUVRect() const override { return part_; }
    void ApplyUVTransform(math3d::Matrix &transform) const override;
    void TransformUV(float &u, float &v) const override;
    int32_t GetFrameCount() const override { return 0; }
    float GetSpeedRate() const override { return 1; }
    bool GetUserFlag() const override { return true; }
    // These do not change the frame.
    void GetFrame(int32_t, TextureFrame &) override {}
    void GetCurrentFrame(TextureFrame &) override {}
    float GetFrameAtTime(float, TextureFrame &) override { return 0; }
    float GetNextFrameAtTime(float, TextureFrame &) override { return 0; }

private:
    TextureClip(ITexture &texture, const math3d::Rect &part)
        : TextureView(texture), part_(part), name_(texture.GetName()) {}

    const math3d::Rect part_;
    ITextureGroup *const group_ = nullptr;
    const std::string name_;
    std::string id_;
};

} // namespace kivo::render
