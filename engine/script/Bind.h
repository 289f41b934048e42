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
// An operation of an engine interface can stand in a table as it is: engine/script/Services.h finds the object.
// Modules are made of such tables by engine/script/Module.h, types by engine/script/Type.h.
//
// Check every size that comes from a script before allocating by it. In the client a failed `new` is a crash, which the
// new-handler reports before anything could become a MemoryError.
namespace kivo::python {

// The engine object behind a table's operations: Get() raises when there is none.
template <class T>
struct Service;

namespace detail {

template <class T>
struct ServiceTarget {
    static constexpr bool kCanDangle = false, kAnyThread = false;
    static T &Get(PyObject *, Use) { return Service<T>::Get(); }
};

} // namespace detail

// Entries of a module's table of functions. The documentation begins with the call as scripts write it. `As` are the
// types to read the arguments as, where the function's own do not say enough (engine/script/Parameters.h).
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
