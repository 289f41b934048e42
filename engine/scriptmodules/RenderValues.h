#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/font/IFont.h"
#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/resource/ITextureGroup.h"
#include "engine/script/Counted.h"
#include "engine/script/Mistakes.h"
#include "engine/script/Receiver.h"

// The renderer's resources in scripts. With this header, bound functions can take and return ITexture, ITextureGroup,
// IMaterial, IMaterialGroup, IMaterialGroupData, ITechnique and IFont by reference, or by pointer if None is allowed.
// Each result is a new script object with its own reference.
namespace kivo::python {

// render.texture
struct Texture : Counted<render::ITexture> {
    static constexpr char kViolation[] = "Access violation to texture!";

    ~Texture() {
        if (!Get()) common::LogWarning(kViolation);
    }
    void RaiseDestroyed(Use) const { Raise(PyExc_AttributeError, kViolation); }

    // The last result of get_data.
    Ref pixels;
    bool arePixelsReadOnly = false;
};

// render.font
struct Font {
    render::IFont *Get() const { return font && !font->IsReleased() ? font.get() : nullptr; }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "This font object has been released!"); }

    render::FontPtr font;
};

template <>
struct Value<render::ITexture> : NativeValue<Texture> {};
template <>
struct Value<render::ITextureGroup> : NativeValue<Counted<render::ITextureGroup>> {};
template <>
struct Value<render::IMaterial> : NativeValue<Counted<render::IMaterial>> {};
template <>
struct Value<render::IMaterialGroup> : NativeValue<Counted<render::IMaterialGroup>> {};
template <>
struct Value<render::IMaterialGroupData> : NativeValue<Counted<render::IMaterialGroupData>> {};
template <>
struct Value<render::ITechnique> : NativeValue<Counted<render::ITechnique>> {};
// To keep a font, take and return the wrapper's value: `const Font &`.
template <>
struct Value<Font> : InstanceValue<Font> {};
template <>
struct Value<render::IFont> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, render::IFont &>;
    static render::IFont &Read(PyObject *value, const char *error) {
        return NativeOf(InstanceValue<Font>::Read(value, error), Use::Argument);
    }
};

// Sets a shader parameter to a script's value: a bool, an int, a long, a float, or a tuple that begins with a float.
// `Target` has SetBool, SetInt, SetFloat and SetFloatArray, which take the name first. If the target refuses the value,
// returns the name of the value's type, otherwise null.
template <class Target>
const char *SetNumberParam(Target &&target, const char *name, PyObject *value) {
    if (PyBool_Check(value)) return target.SetBool(name, value == Py_True) ? nullptr : "bool";
    if (PyInt_Check(value)) return target.SetInt(name, int32_t(PyInt_AS_LONG(value))) ? nullptr : "int";
    if (PyLong_Check(value)) return target.SetInt(name, int32_t(PyLong_AsUnsignedLongMask(value))) ? nullptr : "long";
    if (PyFloat_Check(value)) return target.SetFloat(name, float(PyFloat_AS_DOUBLE(value))) ? nullptr : "float";
    if (!PyTuple_Check(value) || PyTuple_GET_SIZE(value) == 0 || !PyFloat_Check(PyTuple_GET_ITEM(value, 0)))
        Raise(PyExc_TypeError, "Materail var type unsupported!");
    std::vector<float> floats;
    for (Py_ssize_t i = 0; i < PyTuple_GET_SIZE(value); ++i)
        floats.push_back(ReadValue<Loose<float>>(PyTuple_GET_ITEM(value, i)));
    return target.SetFloatArray(name, floats) ? nullptr : "float";
}

// The same for a parameter table, which also accepts a render.texture. Logs a warning if the table has no such
// parameter for the value. `getTable` returns the table, or null. It is called after a tuple has been read, because
// that may run script code.
template <class GetTable>
void SetTableParam(GetTable getTable, const char *name, PyObject *value) {
    struct Target {
        GetTable &getTable;
        render::ParamValue Find(const char *key) const {
            render::IParamTable *table = getTable();
            return table ? (*table)[key] : render::ParamValue();
        }
        // A `bool` in an effect is stored as an integer.
        bool SetBool(const char *key, bool on) const { return Find(key).SetBool(on) || Find(key).SetInt(on); }
        bool SetInt(const char *key, int32_t number) const { return render::SetNumber(Find(key), number); }
        bool SetFloat(const char *key, float number) const { return render::SetNumber(Find(key), double(number)); }
        bool SetFloatArray(const char *key, std::span<const float> floats) const {
            return Find(key).SetFloats(floats.data(), uint32_t(floats.size()));
        }
    } target{getTable};
    const bool isTaken = Instance<Texture>::Check(value)
                             ? target.Find(name).SetTexture(&ReadValue<render::ITexture>(value))
                             : !SetNumberParam(target, name, value);
    if (!isTaken && getTable()) WarnAuthor("variable %s not found, or it does not accept this value", name);
}

} // namespace kivo::python
