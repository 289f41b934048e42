#pragma once

#include "engine/script/Exact.h"

#include <span>

// The script modules of the kit: `cc`, `ccext`, `ccui` and `ccs`.
namespace kivo::zidaruz {

// Where a class goes, and how errors begin the names of its methods.
struct Package {
    const char *module;
    const char *prefix;
};
inline constexpr Package kCore{"cc", "pycocos_cocos2dx_"};
inline constexpr Package kExtensions{"ccext", "pycocos_cocos2dx_extension_"};
inline constexpr Package kWidgets{"ccui", "pycocos_cocos2dx_ui_"};
inline constexpr Package kStudio{"ccs", "pycocos_cocos2dx_studio_"};
inline constexpr Package kLayoutLoader{"cc", "pycocos_cocos2dx_csloader_"};

// Makes the four, and puts them into `parent`. The types are made the first time only, so that old wrappers stay good.
// Raises.
void CreateKitModules(PyObject *parent);

// --- For the files in bindings/. Functions and constants go into `cc`.

void AddToModule(const Package &package, PyTypeObject &type);
void AddToModule(const PyMethodDef &function);
void BindConstant(std::string name, long value);

struct Enumerator {
    template <class Enum>
    Enumerator(std::string name, Enum value) : name(std::move(name)), value(long(value)) {}

    std::string name;
    long value;
};

namespace detail {

// The compiler knows the names: "... {cocos2d::Policy::FIT, (cocos2d::Policy)1, ...}]".
template <auto... values>
const char *SpellValues() {
    return __PRETTY_FUNCTION__;
}
constexpr int kLowestEnumerator = -1;
template <class Enum, int... index>
const char *SpellRange(std::integer_sequence<int, index...>) {
    return SpellValues<Enum(kLowestEnumerator + index)...>();
}

// The numbers that have a name.
std::vector<long> AddEnum(const python::TypeName &type, std::string_view spelled, std::vector<Enumerator> more);

} // namespace detail

// Makes constants of the enumerators from -1 to 256: "KEYCODE_KEY_A", and "EVENTKEYBOARD_KEYCODE_KEY_A" when the
// enumeration is a class's. Those beyond, and second names of one number, are listed. An argument of the type takes
// these numbers and no others.
template <class Enum>
void BindEnum(std::vector<Enumerator> more = {}) {
    static_assert(sizeof(Enum) > 1, "The range would wrap round");
    const char *spelled = detail::SpellRange<Enum>(std::make_integer_sequence<int, 258>());
    python::g_enumerators<Enum> = detail::AddEnum(python::kTypeName<Enum>, spelled, std::move(more));
}

} // namespace kivo::zidaruz
