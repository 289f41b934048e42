/*
 * Gives scripts a picture made from a texture, by joining a texture attribute with the methods and
 * attributes from quad::.
 */
#include "engine/world2d/World2D.h"
#include "engine/world2d/objects/Image2D.h"
#include "engine/world2d/script/QuadMembers.h"

namespace kivo::world2d {

using namespace python;

namespace {

using PyImage = PyObject2D<Image2D>;

// The parameter types tell Init what to read: the texture is required, and the name may be left
// out. Adopt then ties the new image to the script object.
void Create(PyImage &self, render::ITexture &texture, Opt<const char *> name) {
    Adopt(self, self.BeginInit().CreateImage(texture, name));
}

constexpr Attributes<PyImage> kAttributes = {
    Property<&Image2D::GetTexture, &Image2D::SetTexture>("texture", kWantsTexture,
                                                         "texture: The texture. A new one does not change the size."),
};

} // namespace

// Has PySpaceObject2D as its base, so a canvas accepts images wherever it takes a space object.
bool AddImageType(PyObject *module) {
    return AddType<PyImage, PySpaceObject2D>(module, {.name = "world2d.image2d",
                                                      .doc = "image2d(texture[, name])\n"
                                                             "A picture, as large as its texture.",
                                                      .methods = quad::kMethods<Image2D>,
                                                      .attributes = {kAttributes, quad::kAttributes<Image2D>},
                                                      .init = Init<Create>,
                                                      .text = "world2d.image2d"});
}

} // namespace kivo::world2d
