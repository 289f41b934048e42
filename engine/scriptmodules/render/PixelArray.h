#pragma once

#include "engine/script/Ref.h"

#include <cstdint>
#include <span>

// Pixels of 32 bits in the interpreter's type array.array.
namespace kivo::python::render_module {

bool IsArray(PyObject *object);
// A new one of the type code "I", all 0.
Ref MakePixelArray(size_t count);
// Its items, until script code runs next.
std::span<std::byte> GetArrayBytes(PyObject *array);
void EmptyArray(PyObject *array);

// Items of 8 bytes, as those of the type code "L" are here, take a pixel each; any others are just room.
bool HasRoomForPixels(PyObject *array, size_t count);
// False when they do not fit.
bool CopyPixelsTo(PyObject *array, std::span<const uint32_t> pixels);

} // namespace kivo::python::render_module
