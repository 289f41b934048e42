/*
 * Registers small value types such as vectors, sizes, colors and matrices for scripts. For each
 * type, BindValue gets a function that lists the named fields of a C++ object, and for some types
 * also a table of methods. The field functions decide which names scripts see, even where C++
 * stores the numbers in an array or in nested structs. Enumerations for blending, comparing and
 * the stencil are registered along with them.
 */
#include "engine/zidaruz/script/Class.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

constexpr Methods<Vec2> kVec2 = {
    Method<"length", &Vec2::length>, Method<"distance", &Vec2::distance>,           Method<"dot", &Vec2::dot>,
    Method<"cross", &Vec2::cross>,   Method<"getNormalized", &Vec2::getNormalized>, Method<"getPerp", &Vec2::getPerp>,
};

// The edges follow from origin and size: an x of 10 and a width of 30 give 10, 25 and 40 for
// getMinX, getMidX and getMaxX.
constexpr Methods<Rect> kRect = {
    Method<"getMinX", &Rect::getMinX>,
    Method<"getMidX", &Rect::getMidX>,
    Method<"getMaxX", &Rect::getMaxX>,
    Method<"getMinY", &Rect::getMinY>,
    Method<"getMidY", &Rect::getMidY>,
    Method<"getMaxY", &Rect::getMaxY>,
    Method<"containsPoint", &Rect::containsPoint>,
    Method<"intersectsRect", &Rect::intersectsRect>,
    Method<"intersectionWithRect", &Rect::intersectionWithRect>,
    Method<"unionWithRect", &Rect::unionWithRect>,
};

// In scripts, a.multiply(b) is a * b in C++. The product of matrices depends on their order, so
// the two cannot be swapped.
constexpr Methods<Mat4> kMat4 = {
    Static<"createTranslation", &Mat4::createTranslation>,
    Static<"createOrthographicOffCenter", &Mat4::createOrthographicOffCenter>,
    Static<"createPerspective", &Mat4::createPerspective>,
    Method<"inverse", &Mat4::inverse>,
    Method<"transformPoint", &Mat4::transformPoint>,
    Method<"transformVector", &Mat4::transformVector>,
    Method<"multiply", (&Mat4::operator*)>,
};

// "m0" to "m15", column by column.
Fields GetElements(Mat4 &matrix) {
    Fields fields;
    // The name is built before the element is added, so size() is still the index of the element,
    // and the first one is "m0". Column 3, row 1 is element 3 * 4 + 1 = 13, or "m13".
    for (float &element : matrix.m) fields.emplace_back("m" + std::to_string(fields.size()), element);
    return fields;
}

Fields GetEdges(Rect &r) {
    return {{"x", r.origin.x}, {"y", r.origin.y}, {"width", r.size.width}, {"height", r.size.height}};
}

// Works only for types with an alpha channel. Color3B has none, so BindValues gives it a lambda of
// its own.
template <class Color>
Fields GetChannels(Color &c) {
    return {{"r", c.r}, {"g", c.g}, {"b", c.b}, {"a", c.a}};
}

} // namespace

void BindValues() {
    BindValue<Vec2>(
        kCore, "Vec2",
        [](Vec2 &v) {
            // Fields is spelled out because a lambda without a declared return type cannot deduce
            // one from braces alone.
            return Fields{{"x", v.x}, {"y", v.y}};
        },
        kVec2);
    BindValue<Vec3>(kCore, "Vec3", [](Vec3 &v) { return Fields{{"x", v.x}, {"y", v.y}, {"z", v.z}}; });
    BindValue<Vec4>(kCore, "Vec4", [](Vec4 &v) { return Fields{{"x", v.x}, {"y", v.y}, {"z", v.z}, {"w", v.w}}; });
    BindValue<Mat4>(kCore, "Mat4", GetElements, kMat4);
    BindValue<Size>(kCore, "Size", [](Size &s) { return Fields{{"width", s.width}, {"height", s.height}}; });
    BindValue<Rect>(kCore, "Rect", GetEdges, kRect);
    BindValue<Color3B>(kCore, "Color3B", [](Color3B &c) { return Fields{{"r", c.r}, {"g", c.g}, {"b", c.b}}; });
    BindValue<Color4B>(kCore, "Color4B", GetChannels<Color4B>);
    BindValue<Color4F>(kCore, "Color4F", GetChannels<Color4F>);
    BindValue<BlendFunc>(kCore, "BlendFunc", [](BlendFunc &f) { return Fields{{"src", f.src}, {"dst", f.dst}}; });
    BindEnum<hal::BlendFactor>();
    BindEnum<hal::BlendOperation>();
    BindEnum<hal::CompareFunction>();
    BindEnum<hal::StencilOperation>();
}

} // namespace kivo::zidaruz
