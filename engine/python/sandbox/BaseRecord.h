#pragma once

#include "engine/script/Ref.h"

#include <memory>
#include <string>

namespace kivo::python {

struct SandboxSwitches {
    bool isPrivileged = false;
    bool tracksObjects = true;
};
inline SandboxSwitches g_sandboxSwitches;

enum class RecordRole { Setter, Protector, Cleaner, None };

// A script object that the sandbox controls. The record hooks it at the entry, and restores it at the exit. The sandbox
// owns the records. The hooks only have weak references to them, because scripts can keep hooks.
class BaseRecord : public std::enable_shared_from_this<BaseRecord> {
public:
    BaseRecord(PyObject *owner, std::string name) : owner_(Ref::Share(owner)), name_(std::move(name)) {}
    virtual ~BaseRecord() = default;

    // Both return false in the wrong state. A record that fails to enter counts as entered, but its exit has nothing to
    // undo.
    bool Enter();
    bool Exit();
    bool IsEntered() const { return isEntered_; }

    const std::string &GetName() const { return name_; }
    void SetRole(RecordRole role) { role_ = role; }

    // Called when a script calls the hook, with the interpreter's conventions. Raises if the record no longer exists.
    static PyObject *CallHook(const std::weak_ptr<BaseRecord> &record, PyObject *arguments, PyObject *keywords);

protected:
    // The steps of Enter, then those of Exit. A step that fails leaves its exception pending.
    virtual bool Lookup() { return true; }
    virtual bool Hook() { return true; }
    virtual bool Restore() { return true; }
    virtual bool Unhook() { return true; }
    virtual Ref Call(PyObject *, PyObject *) { return None(); }

    // Creates a native function that runs Call. It takes no keywords.
    Ref MakeHook(const std::string &name);
    // GetAttr reads an attribute of the owner. GetAttrFromDict reads the target from the owner's own dictionary, and
    // gives nothing if the owner inherits it.
    bool GetAttr(const std::string &name, Ref &field) const;
    bool GetAttrFromDict(Ref &field) const;
    static Ref None() { return Ref::Share(Py_None); }

    const Ref owner_; // the module, class or instance that holds the target
    const std::string name_;
    RecordRole role_ = RecordRole::None;

private:
    bool isEntered_ = false;
    bool isHooked_ = false;
};

} // namespace kivo::python
