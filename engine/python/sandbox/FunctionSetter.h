#pragma once

#include "engine/python/sandbox/TemplateRecord.h"

#include <map>

namespace kivo::python {

// Where a setter gets the value with which the exit calls it.
struct SetterOptions {
    std::string getter; // an attribute of the same owner; if empty, `value` is used
    Ref value = Ref::Share(Py_None);
    bool isReadOnly = false;
};

// Lets scripts change a setting with a function, and calls the function again at the exit with the value from before
// the first change. A class function has a setting for each instance.
class FunctionSetter final : public TemplateRecord {
public:
    FunctionSetter(PyObject *owner, std::string name, SandboxTargetKind kind, SetterOptions options)
        : TemplateRecord(owner, std::move(name), kind), options_(std::move(options)) {}

private:
    struct Setting {
        Ref instance;  // only for a class function
        Ref value;     // empty if the getter has failed
        size_t number; // the settings are restored in this order
    };

    bool Prepare() override;
    bool Restore() override;
    Ref Call(PyObject *arguments, PyObject *keywords) override;
    void Remember(PyObject *instance);
    bool PutBack(const Setting &setting, const Ref &values) const;

    const SetterOptions options_;
    Ref getter_;
    bool takesOneValue_ = false;             // then a saved tuple is this value, and not the arguments
    std::map<PyObject *, Setting> settings_; // by instance; null where there is none
    size_t count_ = 0;
};

} // namespace kivo::python
