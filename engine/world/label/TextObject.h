#pragma once

#include "engine/render/ID3DDevice.h"
#include "engine/render/font/IFont.h"
#include "engine/render/resource/ITexture.h"
#include "engine/world/label/ITextObject.h"
#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/objects/RegisteredObject.h"
#include "engine/world/objects/SimpleMgr.h"

namespace kivo::world {

class Scene;

class TextObjectRegistry final : public ObjectFactory {
public:
    static constexpr uint32_t kTypeId = TypeId::kTextObject;
    static TextObjectRegistry &Instance();

    // Creates an object without a node. The caller owns it. Null if `font` is null.
    ITextObject *Create(std::string text, render::FontPtr font, foundation::Encoding encoding);

private:
    TextObjectRegistry() : ObjectFactory("TextObject") {}
    void ReportLeaks() override;
};

class TextObject final : public RegisteredObject<ITextObject, TextObjectRegistry> {
public:
    TextObject(std::string text, render::FontPtr font, foundation::Encoding encoding);

    enum class Part { Background, Text };
    // Draws into the current render step, unless the object is behind the camera or outside of `area`. Hot path.
    void Draw(const render::Viewport &area, Part part);

    const char *GetText() const override { return text_.c_str(); }
    void SetColor(math3d::Color32 color) override { color_ = color; }
    math3d::Color32 GetColor() const override { return color_; }
    void SetScale(const math3d::Vector2 &scale) override { scale_ = scale; }
    const math3d::Vector2 &GetScale() const override { return scale_; }
    float GetWidth() const override { return size_.x; }
    float GetHeight() const override { return size_.y; }
    void SetBgnTexture(render::ITexture *texture) override { background_ = render::Hold(texture); }
    void SetBgnScale(const math3d::Vector2 &scale) override { backgroundScale_ = scale; }
    const math3d::Vector2 &GetBgnScale() const override { return backgroundScale_; }

private:
    const std::string text_;
    const render::FontPtr font_;
    const foundation::Encoding encoding_;
    const math3d::Vector2 size_;
    math3d::Color32 color_ = 0xFFFFFFFF;
    math3d::Vector2 scale_{1, 1}, backgroundScale_{1, 1};
    render::TexturePtr background_;
};

class TextObjectMgr final : public SimpleMgr {
public:
    static constexpr uint32_t kTypeId = TypeId::kTextObject;
    explicit TextObjectMgr(Scene &) : SimpleMgr("TextObject", kTypeId) {}

    // If `viewport` is null, uses that of the render step's target.
    void Render(const render::Viewport *viewport);
};

} // namespace kivo::world
