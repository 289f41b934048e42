#pragma once

#include "engine/script/Bind.h"

// The engine's services for bound functions. With this header a table can name their operations as they are
// (Function<&game::IGame::SetFrameRate>), and a function of one's own writes Service<game::IGame>::Get(). For that the
// interface names the slot that holds it:
//
//     static IGame *&ServiceSlot() { return common::g_interfaces.game; }
namespace kivo::python {

// Scripts may still run when the modules are gone: a RuntimeError then.
template <class T>
T &Require(T *service) {
    if (!service) Raise(PyExc_RuntimeError, "This part of the engine is not available");
    return *service;
}

template <class T>
struct Service {
    static T &Get() { return Require(T::ServiceSlot()); }
};

} // namespace kivo::python
