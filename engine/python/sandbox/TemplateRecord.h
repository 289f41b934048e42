#pragma once

#include "engine/python/ISandbox.h"
#include "engine/python/sandbox/BaseRecord.h"

namespace kivo::python {

// A record whose target is a function or a method: it puts a hook in its place, and takes that away again. How, depends
// on the kind; what a call of the hook does is for the derived class to say.
class TemplateRecord : public BaseRecord {
public:
    TemplateRecord(PyObject *owner, std::string name, SandboxTargetKind kind)
        : BaseRecord(owner, std::move(name)), kind_(kind) {}

protected:
    virtual bool Prepare() { return true; } // once the target is found

    // The hook of a class function is called with the instance in front, so that is what these expect.
    Ref CallTarget(PyObject *arguments, PyObject *keywords = nullptr) const;
    Ref Unwrapped(const Ref &function) const;
    // Warns, with the function's name for the %s, and answers None.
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

    Ref replaced_; // what the owner itself held; nothing where it inherits the target, which then shows through again
};

// Lets only the privileged call the function.
class FunctionProtector final : public TemplateRecord {
public:
    using TemplateRecord::TemplateRecord;

private:
    Ref Call(PyObject *arguments, PyObject *keywords) override;
};

} // namespace kivo::python
