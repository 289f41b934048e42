#pragma once

#include "engine/math3d/Color.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::render {
class ITexture;
}

namespace kivo::world {

// One line of text that never changes, centred on its node's place on the screen and of one size at any distance. It
// is drawn with the screen's texts, over all of the world. Every object of the type TypeId::kTextObject is one.
class ITextObject : public IVisibleObject {
public:
    virtual const char *GetText() const = 0;
    virtual void SetColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetColor() const = 0;
    virtual void SetScale(const math3d::Vector2 &scale) = 0;
    virtual const math3d::Vector2 &GetScale() const = 0;
    // Pixels, without the scale, as its font measured them when it was made.
    virtual float GetWidth() const = 0;
    virtual float GetHeight() const = 0;

    // Stretched behind the text, over its box times the background's scale. Null: none.
    virtual void SetBgnTexture(render::ITexture *texture) = 0;
    virtual void SetBgnScale(const math3d::Vector2 &scale) = 0;
    virtual const math3d::Vector2 &GetBgnScale() const = 0;
};

} // namespace kivo::world
