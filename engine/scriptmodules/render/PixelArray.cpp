#include "engine/scriptmodules/render/PixelArray.h"

#include "engine/script/Raise.h"

#include <algorithm>
#include <cstring>

namespace kivo::python::render_module {

namespace {

// Gets the type from its module, because the interpreter does not export it.
PyTypeObject *GetArrayType() {
    static PyTypeObject *type = nullptr;
    if (type) return type;
    const Ref module = Checked(PyImport_ImportModule("array"));
    Ref found = Checked(PyObject_GetAttrString(module.Get(), "ArrayType"));
    if (!PyType_Check(found.Get()) || std::strcmp(((PyTypeObject *)found.Get())->tp_name, "array.array") != 0)
        Raise(PyExc_ImportError, "The module array is not the interpreter's");
    return type = reinterpret_cast<PyTypeObject *>(found.Release());
}

// These two call the functions of the type itself, because a class that a script derives from it may override them.
size_t CountItems(PyObject *array) { return size_t(GetArrayType()->tp_as_sequence->sq_length(array)); }

size_t GetBytesPerPixel(PyObject *array) {
    return GetArrayBytes(array).size() == CountItems(array) * sizeof(uint64_t) ? sizeof(uint64_t) : sizeof(uint32_t);
}

} // namespace

bool IsArray(PyObject *object) { return PyObject_TypeCheck(object, GetArrayType()); }

Ref MakePixelArray(size_t count) {
    const Ref one = Checked(PyObject_CallFunction((PyObject *)GetArrayType(), const_cast<char *>("s[i]"), "I", 0));
    return Checked(PySequence_Repeat(one.Get(), Py_ssize_t(count)));
}

std::span<std::byte> GetArrayBytes(PyObject *array) {
    void *bytes = nullptr;
    const Py_ssize_t size = GetArrayType()->tp_as_buffer->bf_getwritebuffer(array, 0, &bytes);
    return {static_cast<std::byte *>(bytes), size_t(size)};
}

void EmptyArray(PyObject *array) { Checked(PySequence_DelSlice(array, 0, Py_ssize_t(CountItems(array)))); }

bool HasRoomForPixels(PyObject *array, size_t count) {
    return GetArrayBytes(array).size() / GetBytesPerPixel(array) >= count;
}

bool CopyPixelsTo(PyObject *array, std::span<const uint32_t> pixels) {
    if (!HasRoomForPixels(array, pixels.size())) return false;
    std::byte *items = GetArrayBytes(array).data();
    if (GetBytesPerPixel(array) == sizeof(uint32_t))
        std::memcpy(items, pixels.data(), pixels.size_bytes());
    else
        std::ranges::copy(pixels, reinterpret_cast<uint64_t *>(items));
    return true;
}

} // namespace kivo::python::render_module
