#pragma once

#include "engine/script/Ref.h"

#include <cstdint>
#include <span>

// Functions for 32-bit pixels in the interpreter's type array.array.
namespace kivo::python::render_module {

bool IsArray(PyObject *object);
// Creates an array with the type code "I" that contains `count` zeros.
Ref MakePixelArray(size_t count);
// Returns the memory of the items. Valid until script code runs.
std::span<std::byte> GetArrayBytes(PyObject *array);
void EmptyArray(PyObject *array);

// An item of 8 bytes, which the type code "L" has on this system, holds one pixel. Otherwise the pixels are stored
// without gaps, whatever the size of the items.
bool HasRoomForPixels(PyObject *array, size_t count);
// False if the pixels do not fit.
bool CopyPixelsTo(PyObject *array, std::span<const uint32_t> pixels);

} // namespace kivo::python::render_module
