#pragma once

#include "engine/python/ISandbox.h"
#include "engine/script/Ref.h"

#include <map>
#include <string>

namespace kivo::python {

// The names that records of one role have taken.
class SandboxNameRegistry {
public:
    // False if the name is already taken; logs a warning.
    bool Take(PyObject *owner, const std::string &name, SandboxTargetKind kind);

private:
    class Table {
    public:
        bool Holds(PyObject *owner, const std::string &name) const { return names_.contains({owner, name}); }
        void Add(PyObject *owner, const std::string &name) { names_.try_emplace({owner, name}, Ref::Share(owner)); }

    private:
        std::map<std::pair<PyObject *, std::string>, Ref> names_; // the references keep the owners' addresses unique
    };

    Table globals_; // static and class methods too
    Table instanceFunctions_, classFunctions_, instanceFunctionsByClass_;
};

} // namespace kivo::python
