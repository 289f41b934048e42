/*
 * Provides method and attribute tables as templates over the native class, so that each script
 * type gets entries bound to its own wrapper, while the small adapters behind them work on the
 * common base ImageQuad2D. The adapters gather flat script arguments into the structs that the
 * quad takes. The texture helpers stand outside the inner namespace, as world2d.particle uses them
 * too.
 */
#pragma once

#include "engine/scriptmodules/RenderValues.h"
#include "engine/world2d/objects/ImageQuad2D.h"
#include "engine/world2d/script/PySpaceObject2D.h"

// The members that world2d.image2d and world2d.sprite2d share, and the conversion of textures for scripts.
namespace kivo::world2d {

inline constexpr char kWantsTexture[] = "a render.texture is required!";

// If `texture` is null, returns an empty render.texture.
inline python::Ref WrapTexture(render::ITexture *texture) {
    return texture ? python::MakeValue(*texture) : python::Instance<python::Texture>::New();
}

namespace quad {

inline void SetTexUV(ImageQuad2D &self, float left, float top, float right, float bottom) {
    self.SetTexUV({left, top, right, bottom});
}

inline void SetVertexColor(ImageQuad2D &self, int32_t corner, PyObject *color) {
    // The cast lets one comparison cover both ends of the range: -1 becomes 4294967295 and fails
    // like an index that is too high.
    if (uint32_t(corner) >= ImageQuad2D::kCornerCount)
        python::Raise(PyExc_ValueError, "vertex index must be in range [0~3]!");
    // The color arrives as a raw object and is converted only now, so a call with a bad index and
    // a bad color reports the index.
    self.SetVertexColor(uint32_t(corner), python::ReadValue<uint32_t>(color, "color is needed!"));
}

inline int32_t GetWidth(ImageQuad2D &self) { return self.GetSize().width; }
inline int32_t GetHeight(ImageQuad2D &self) { return self.GetSize().height; }
// The quad takes its size as a pair, so each setter passes the other side back unchanged. Setting
// the width of a 32 x 48 quad to 64 calls SetSize({64, 48}).
inline void SetWidth(ImageQuad2D &self, uint32_t width) { self.SetSize({ToSigned(width), GetHeight(self)}); }
inline void SetHeight(ImageQuad2D &self, uint32_t height) { self.SetSize({GetWidth(self), ToSigned(height)}); }

// BuildAlphaMap is looked up in Object, so a class that uses this table must have or inherit it.
// The other entries need no more than ImageQuad2D.
template <class Object>
inline constexpr python::Methods<PyObject2D<Object>> kMethods = {
    python::Method<SetTexUV>("set_tex_uv",
                             "set_tex_uv(left, top, right, bottom)\n"
                             "Sets which part of the texture is shown, from 0 to 1. Beyond that it repeats."),
    python::Method<&ImageQuad2D::SetMaterial, python::Arg<render::IMaterial *, "a render.material is required!">>(
        "set_mtl", "set_mtl(material)\n"
                   "Draws the picture with a material of your own. None removes it."),
    python::Method<SetVertexColor>("set_vertex_color",
                                   "set_vertex_color(index, color)\n"
                                   "Colors one corner: 0 top left, 1 bottom left, 2 bottom right, 3 top right."),
    python::Method<&Object::BuildAlphaMap>("build_alphamap",
                                           "build_alphamap()\n"
                                           "Lets exact picks miss the transparent parts of the texture."),
};

// The entries are the same for each Object; just the wrapper type that they are bound to differs.
template <class Object>
inline constexpr python::Attributes<PyObject2D<Object>> kAttributes = {
    python::Property<GetWidth, SetWidth>("width", "a long or int is required!",
                                         "int: The width in units of the canvas."),
    python::Property<GetHeight, SetHeight>("height", "a long or int is required!",
                                           "int: The height in units of the canvas."),
    python::Property<&ImageQuad2D::IsAlphaBlend, &ImageQuad2D::SetAlphaBlend>(
        "alpha_blend", "a bool value is required!", "bool: Whether the alpha of the texture counts."),
};

} // namespace quad

} // namespace kivo::world2d
