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

// One script object that the sandbox looks after: how it is hooked at the entry, and put back at the exit. The sandbox
// owns its records; the hooks, which scripts can keep, hold them weakly.
class BaseRecord : public std::enable_shared_from_this<BaseRecord> {
public:
    BaseRecord(PyObject *owner, std::string name) : owner_(Ref::Share(owner)), name_(std::move(name)) {}
    virtual ~BaseRecord() = default;

    // Both refuse the wrong state. A record that fails to enter counts as entered, with nothing to undo.
    bool Enter();
    bool Exit();
    bool IsEntered() const { return isEntered_; }

    const std::string &GetName() const { return name_; }
    void SetRole(RecordRole role) { role_ = role; }

    // A script's call of the hook, with the interpreter's conventions. It raises when the record is gone.
    static PyObject *CallHook(const std::weak_ptr<BaseRecord> &record, PyObject *arguments, PyObject *keywords);

protected:
    // The steps of the entry, then those of the exit. One that fails leaves its exception pending.
    virtual bool Lookup() { return true; }
    virtual bool Hook() { return true; }
    virtual bool Restore() { return true; }
    virtual bool Unhook() { return true; }
    virtual Ref Call(PyObject *, PyObject *) { return None(); }

    // A native function that leads to Call. It takes no keywords.
    Ref MakeHook(const std::string &name);
    // The owner's attribute; the entry of its own dictionary, or nothing where it inherits the attribute.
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
