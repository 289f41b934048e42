#pragma once

#include "engine/script/Exact.h"

#include <span>

// The script modules of the kit: `cc`, `ccext`, `ccui` and `ccs`.
namespace kivo::zidaruz {

// The module of a class, and the prefix of its methods in error messages.
struct Package {
    const char *module;
    const char *prefix;
};
inline constexpr Package kCore{"cc", "pycocos_cocos2dx_"};
inline constexpr Package kExtensions{"ccext", "pycocos_cocos2dx_extension_"};
inline constexpr Package kWidgets{"ccui", "pycocos_cocos2dx_ui_"};
inline constexpr Package kStudio{"ccs", "pycocos_cocos2dx_studio_"};
inline constexpr Package kLayoutLoader{"cc", "pycocos_cocos2dx_csloader_"};

// Creates the four modules and adds them to `parent`. Types are only created the first time, so that old wrappers stay
// valid. Raises if that fails.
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

// Gets the names of enumerators from the compiler: "... {cocos2d::Policy::FIT, (cocos2d::Policy)1, ...}]".
template <auto... values>
const char *GetValueNames() {
    return __PRETTY_FUNCTION__;
}
constexpr int kLowestEnumerator = -1;
template <class Enum, int... index>
const char *GetRangeNames(std::integer_sequence<int, index...>) {
    return GetValueNames<Enum(kLowestEnumerator + index)...>();
}

// Adds the constants of an enumeration. Returns the values that have a name.
std::vector<long> AddEnum(const python::TypeName &type, std::string_view valueNames, std::vector<Enumerator> more);

} // namespace detail

// Adds constants for the enumerators from -1 to 256: "KEYCODE_KEY_A", and also "EVENTKEYBOARD_KEYCODE_KEY_A" if the
// enumeration belongs to a class. Put other values, and second names of a value, into `more`. An argument of this type
// only accepts values that have a constant.
template <class Enum>
void BindEnum(std::vector<Enumerator> more = {}) {
    static_assert(sizeof(Enum) > 1, "The range would wrap round");
    const char *valueNames = detail::GetRangeNames<Enum>(std::make_integer_sequence<int, 258>());
    python::g_enumerators<Enum> = detail::AddEnum(python::kTypeName<Enum>, valueNames, std::move(more));
}

} // namespace kivo::zidaruz
