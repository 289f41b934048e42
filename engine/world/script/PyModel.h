#pragma once

#include "engine/world/model/IModel.h"
#include "engine/world/script/PySpaceObject.h"

#include <array>
#include <list>
#include <optional>

namespace kivo::world {

// world.model
struct PyModel : PyKind<PyModel, IModel, PyVisibleObject, "Invalid model which has beed destroy!"> {
    ~PyModel() override;

    // All that have ever had a model, the newest first.
    static python::Ref GetAll();
    bool HasBeenBound() const { return place_.has_value(); }
    void OnAttach() override;

    std::array<python::Ref, 4> animControls; // each from the first question on

private:
    std::optional<std::list<PyModel *>::iterator> place_;
};

// A sub-mesh by its index or its name. Raises for one that the model lacks. Runs no script code.
uint32_t ResolveSubmeshArg(const IModel &model, PyObject *value);

} // namespace kivo::world

template <>
struct kivo::python::Value<kivo::world::IModel> : NativeValue<world::PyModel> {};
