/*
 * Gives ISfxBase objects a script wrapper that enters a list when it gets its object.
 */
#pragma once

#include "engine/world/script/LiveWrappers.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/sfx/ISfxBase.h"

namespace kivo::world {

// world.sfx
struct PySfx : PyKind<PySfx, ISfxBase, PyVisibleObject, "Invalid sfx which has been destroyed!"> {
    // Leaves the list first, because End may run script code.
    ~PySfx() override {
        listing.Leave();
        End();
    }
    void OnAttach() override { listing.Enter(*this); }

    LiveWrappers<PySfx> listing;
};

} // namespace kivo::world

template <>
struct kivo::python::Value<kivo::world::ISfxBase> : NativeValue<world::PySfx> {};
