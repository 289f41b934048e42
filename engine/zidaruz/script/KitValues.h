#pragma once

#include "engine/script/Exact.h"
#include "uikit/base/Color.h"
#include "uikit/base/Data.h"
#include "uikit/base/Mat4.h"
#include "uikit/base/Value.h"
#include "uikit/render/BlendFunc.h"
#include "uikit/ui/Margin.h"

// The kit's plain values in scripts.
namespace kivo::python {

// Each has a script type of its own (BindValue).
// clang-format off
template <> struct Value<cocos2d::Vec2> : InstanceValue<cocos2d::Vec2> {};
template <> struct Value<cocos2d::Vec3> : InstanceValue<cocos2d::Vec3> {};
template <> struct Value<cocos2d::Vec4> : InstanceValue<cocos2d::Vec4> {};
template <> struct Value<cocos2d::Mat4> : InstanceValue<cocos2d::Mat4> {};
template <> struct Value<cocos2d::Size> : InstanceValue<cocos2d::Size> {};
template <> struct Value<cocos2d::Rect> : InstanceValue<cocos2d::Rect> {};
template <> struct Value<cocos2d::Color3B> : InstanceValue<cocos2d::Color3B> {};
template <> struct Value<cocos2d::Color4B> : InstanceValue<cocos2d::Color4B> {};
template <> struct Value<cocos2d::Color4F> : InstanceValue<cocos2d::Color4F> {};
template <> struct Value<cocos2d::BlendFunc> : InstanceValue<cocos2d::BlendFunc> {};
template <> struct Value<cocos2d::ui::Margin> : InstanceValue<cocos2d::ui::Margin> {};
// clang-format on

// Binary data is a string in scripts.
template <>
struct Value<cocos2d::Data> {
    static PyObject *Make(const cocos2d::Data &data) { return FromString(data.asText()); }
};
template <>
struct Exact<cocos2d::Data> {
    bool Take(PyObject *object);
    const cocos2d::Data &Get() const { return value; }

    cocos2d::Data value;
};

// None, a bool, a number, a string, a list of such values, or a dict of them with strings as keys.
template <>
struct Value<cocos2d::Value> {
    static PyObject *Make(const cocos2d::Value &value);
};
template <>
struct Exact<cocos2d::Value> {
    bool Take(PyObject *object);
    const cocos2d::Value &Get() const { return value; }

    cocos2d::Value value;
};

template <>
struct Value<cocos2d::ValueMap> {
    static PyObject *Make(const cocos2d::ValueMap &map);
};
template <>
struct Exact<cocos2d::ValueMap> : Exact<cocos2d::Value> {
    bool Take(PyObject *object) { return PyDict_Check(object) && Exact<cocos2d::Value>::Take(object); }
    const cocos2d::ValueMap &Get() const { return value.asValueMap(); }
};
template <>
inline constexpr const char *kTypeAlias<cocos2d::ValueMap> = "cocos2d::ValueMap";

} // namespace kivo::python
