#pragma once

#include "engine/script/Bind.h"

// Access to the engine's services for bound functions. With this header a table can contain member functions of a
// service (Function<&game::IGame::SetFrameRate>), and your own functions can call Service<game::IGame>::Get(). The
// interface has to return the variable that points to the service:
//
//     static IGame *&ServiceSlot() { return common::g_interfaces.game; }
namespace kivo::python {

// Raises a RuntimeError if the service is gone, because scripts may still run after the engine's modules have shut
// down.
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
