#pragma once

#include "engine/python/ISandbox.h"
#include "engine/python/sandbox/BaseRecord.h"

namespace kivo::python {

// A record for a function or a method, which it replaces with a hook and later restores. The kind decides how that is
// done, and the derived class decides what a call of the hook does.
class TemplateRecord : public BaseRecord {
public:
    TemplateRecord(PyObject *owner, std::string name, SandboxTargetKind kind)
        : BaseRecord(owner, std::move(name)), kind_(kind) {}

protected:
    virtual bool Prepare() { return true; } // called when the target has been found

    // The hook of a class function gets the instance as the first argument. These two expect it there, too.
    Ref CallTarget(PyObject *arguments, PyObject *keywords = nullptr) const;
    Ref Unwrapped(const Ref &function) const;
    // Logs a warning, with the function's name for %s, and returns None.
    Ref Refuse(const char *format) const;

    const SandboxTargetKind kind_;
    Ref target_;

private:
    bool Lookup() override { return GetAttr(name_, target_) && Prepare() && CheckKind(); }
    bool Hook() override;
    bool Unhook() override;
    bool CheckKind();
    bool RaiseWrongKind(const char *wanted) const;
    bool Store(PyObject *value) const;

    Ref replaced_; // the owner's own attribute; empty if it inherits the target, which is then visible again
};

// Only allows calls of the function in privileged mode.
class FunctionProtector final : public TemplateRecord {
public:
    using TemplateRecord::TemplateRecord;

private:
    Ref Call(PyObject *arguments, PyObject *keywords) override;
};

} // namespace kivo::python
