#pragma once

#include "engine/script/Call.h"
#include "engine/script/Containers.h"

// Makes C++ functions callable from scripts (docs/bindings.md). A binding file is a few tables; arguments and results
// are converted by the functions' own signatures:
//
//     void SetClipboard(const char *text) { ... }
//     int Random(int low, Opt<int, 100> high) {
//         if (high < low) Raise(PyExc_ValueError, "Empty range");
//         ...
//     }
//     constexpr PyMethodDef kFunctions[] = {
//         Function<SetClipboard>("set_clipboard", "set_clipboard(text)"),
//         Function<Random>("random", "random(low, high = 100) -> int"),
//         Function<&game::IGame::SetFrameRate>("set_frame_rate", "set_frame_rate(fps) -> bool"),
//     };
//
// Member functions of engine interfaces can be used in a table directly: engine/script/Services.h finds the object.
// engine/script/Module.h makes modules from such tables, and engine/script/Type.h makes types.
//
// Check every size that comes from a script before you allocate memory for it. In the client a failed `new` is a crash,
// which the new-handler reports before it could become a MemoryError.
namespace kivo::python {

// Finds the engine object whose member functions a table contains. Get() raises if there is none.
template <class T>
struct Service;

namespace detail {

template <class T>
struct ServiceTarget {
    static constexpr bool kCanDangle = false, kAnyThread = false;
    static T &Get(PyObject *, Use) { return Service<T>::Get(); }
};

} // namespace detail

// Makes an entry of a module's table of functions. `doc` begins with the call as scripts write it. `As` are the types
// by which to read the arguments, if those of the function do not say enough (engine/script/Parameters.h).
template <auto function, class... As>
consteval PyMethodDef Function(const char *name, const char *doc) {
    using namespace detail;
    using S = Signature<decltype(function)>;
    if constexpr (std::is_member_pointer_v<decltype(function)>) {
        using Read = typename ChooseReading<typename S::Rest, As...>::Type;
        return {name, CallEntry<ServiceTarget<typename S::Self>, Read, function>, Read::kFlags, doc};
    } else {
        using Read = typename ChooseReading<typename S::All, As...>::Type;
        return {name, CallEntry<NoTarget, Read, function>, Read::kFlags, doc};
    }
}

} // namespace kivo::python
