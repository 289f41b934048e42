#pragma once

#include "engine/math3d/Color.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::render {
class ITexture;
}

namespace kivo::world {

// One line of text that never changes. It is centered on the node's position on the screen, and has the same size at
// any distance. It is drawn together with the texts on the screen, over the whole world. Every object of the type
// TypeId::kTextObject implements this interface.
class ITextObject : public IVisibleObject {
public:
    virtual const char *GetText() const = 0;
    virtual void SetColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetColor() const = 0;
    virtual void SetScale(const math3d::Vector2 &scale) = 0;
    virtual const math3d::Vector2 &GetScale() const = 0;
    // In pixels, without the scale, as measured when the object was created.
    virtual float GetWidth() const = 0;
    virtual float GetHeight() const = 0;

    // An image behind the text, stretched to the size of the text times the background's scale. Null removes it.
    virtual void SetBgnTexture(render::ITexture *texture) = 0;
    virtual void SetBgnScale(const math3d::Vector2 &scale) = 0;
    virtual const math3d::Vector2 &GetBgnScale() const = 0;
};

} // namespace kivo::world
