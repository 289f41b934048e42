#pragma once

#include "engine/script/PyCallback.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/script/LiveWrappers.h"
#include "engine/world/script/PySpaceObject.h"

#include <array>
#include <memory>

namespace kivo::world {

// world.model
struct PyModel : PyKind<PyModel, IModel, PyVisibleObject, "Invalid model which has beed destroy!"> {
    ~PyModel() override {
        listing.Leave();
        End();
    }
    void OnAttach() override { listing.Enter(*this); }
    void VisitScripts(python::Visitor &visit) override {
        PyKind::VisitScripts(visit);
        if (const auto callback = lodCallback.lock()) visit(*callback);
        const ModelSkeletal *character = IsAlive() ? ModelSkeletal::Of(Get()) : nullptr;
        if (character && character->GetAnimPlayer().IsLinked()) visit.Show(&character->GetAnimPlayer());
    }

    // For methods that only characters have. Called before their arguments are read.
    ModelSkeletal &Reach(python::View<ModelSkeletal>, python::Use) const {
        if (ModelSkeletal *character = ModelSkeletal::Of(Get())) return *character;
        python::Raise(PyExc_RuntimeError, "Model %s does not have skeletal animation!", Get()->GetResName().c_str());
    }
    using PyKind::Reach;

    LiveWrappers<PyModel> listing;
    std::weak_ptr<python::PyCallback> lodCallback;            // owned by the model
    std::unique_ptr<std::array<python::Ref, 4>> animControls; // each is created on first use
};

// Returns the index of a sub-mesh, which scripts give by index or name. Raises an exception if the model does not have
// it. Runs no script code.
uint32_t ResolveSubmeshArg(const IModel &model, PyObject *value);

} // namespace kivo::world

template <>
struct kivo::python::Value<kivo::world::IModel> : NativeValue<world::PyModel> {};
template <> // with or without a native object
struct kivo::python::Value<kivo::world::PyModel> : InstanceValue<world::PyModel> {};
