#pragma once

#include "engine/python/sandbox/BaseRecord.h"

namespace kivo::python {

// Saves a variable of a module at the entry, and restores it at the exit. In between, `sys` has a function
// "NAME/setterhook" with which scripts can change the variable.
class GlobalVariableRecord final : public BaseRecord {
public:
    GlobalVariableRecord(PyObject *owner, std::string name, bool isReadOnly)
        : BaseRecord(owner, std::move(name)), isReadOnly_(isReadOnly) {}

private:
    bool Lookup() override { return GetAttr(name_, saved_); }
    bool Hook() override;
    bool Restore() override { return Store(saved_.Get()) == 0; }
    bool Unhook() override;
    Ref Call(PyObject *arguments, PyObject *) override;
    int Store(PyObject *value) const;

    const bool isReadOnly_;
    std::string key_ = name_ + "/setterhook";
    Ref saved_;
};

} // namespace kivo::python
