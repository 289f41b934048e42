#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/script/Interpreter.h"

namespace kivo::python {

// The kind of object that a registered path refers to.
enum class SandboxTargetKind {
    GlobalVariable,
    GlobalFunction,
    InstanceFunction, // a method, of one instance
    ClassFunction,    // a method, of all instances
    StaticMethod,
    ClassMethod,
};

// Restricts scripts between Enter and Exit, and then undoes what they have changed. Register everything first, then
// enter. Published as "ISandbox_1.0". Call under the interpreter's lock.
//
// A path is "name" or "object.name" within the module. Registrations that fail are logged. If a record cannot enter or
// exit, its exception stays pending and nothing is rolled back. Call Clear to leave that state.
class ISandbox {
public:
    static ISandbox *&ServiceSlot() { return common::g_interfaces.sandbox; }

    // While privileged, all protected calls and changes are allowed.
    virtual void SetPrivileged(bool on) = 0;
    virtual bool IsPrivileged() const = 0;
    // Whether object cleaners track new objects.
    virtual void SetTrackObjects(bool on) = 0;
    virtual bool IsTrackingObjects() const = 0;

    virtual bool IsEntered() const = 0;
    virtual bool Enter() = 0;
    virtual bool Exit() = 0; // exits the records in reverse order
    // Exits all records that are entered, and deletes all records.
    virtual void Clear() = 0;

    // Registers a function that changes a setting. If it was called, Exit calls it once more, with the getter's result
    // from before the first change, or with `value`. If `readOnly` is 1, the function refuses every call, even while
    // privileged.
    virtual void InjectSetterWithGetter(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                                        const char *getter) = 0;
    virtual void InjectSetterWithValue(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                                       PyObject *value) = 0;
    // Registers a function that only logs a warning and returns None.
    virtual void InjectProtector(const char *module, const char *path, SandboxTargetKind kind) = 0;

    // These three protect immediately, and until Clear, whether or not the sandbox is entered.
    virtual void ProtectList(const char *module, const char *name) = 0;
    virtual void ProtectDict(const char *module, const char *name) = 0;
    virtual void ProtectImport(const char *module) = 0;

    // Exit calls `destroy` on the objects of the class that were created since Enter and still exist.
    virtual void InjectObjectCleaner(const char *module, const char *className) = 0;

protected:
    ~ISandbox() = default;
};

} // namespace kivo::python
