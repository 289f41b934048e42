#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/script/Interpreter.h"

namespace kivo::python {

// What a registered path names.
enum class SandboxTargetKind {
    GlobalVariable,
    GlobalFunction,
    InstanceFunction, // a method, of one instance
    ClassFunction,    // a method, of all instances
    StaticMethod,
    ClassMethod,
};

// Runs script code under restrictions for a while, and undoes afterwards what it has changed. Register first, then
// enter. Published as "ISandbox_1.0"; called under the interpreter's lock.
//
// A path is "name" or "object.name" within the module. A registration that fails says so in the log. When a record
// can't enter or exit, its exception stays pending and nothing is rolled back; Clear ends that state.
class ISandbox {
public:
    static ISandbox *&ServiceSlot() { return common::g_interfaces.sandbox; }

    // While privileged, every protection lets the call or the change through.
    virtual void SetPrivileged(bool on) = 0;
    virtual bool IsPrivileged() const = 0;
    // Whether the object cleaners take note of new objects.
    virtual void SetTrackObjects(bool on) = 0;
    virtual bool IsTrackingObjects() const = 0;

    virtual bool IsEntered() const = 0;
    virtual bool Enter() = 0;
    virtual bool Exit() = 0; // the last record first
    // Exits the records that are entered, and forgets them all.
    virtual void Clear() = 0;

    // A function that changes a setting. If it has been called, the exit calls it once more: with what the getter said
    // before the first change, or with the value. With a `readOnly` of 1 it refuses every call.
    virtual void InjectSetterWithGetter(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                                        const char *getter) = 0;
    virtual void InjectSetterWithValue(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                                       PyObject *value) = 0;
    // A function that answers None, with a warning.
    virtual void InjectProtector(const char *module, const char *path, SandboxTargetKind kind) = 0;

    // These three hold from now until Clear, entered or not.
    virtual void ProtectList(const char *module, const char *name) = 0;
    virtual void ProtectDict(const char *module, const char *name) = 0;
    virtual void ProtectImport(const char *module) = 0;

    // The exit calls `destroy` on the objects of the class that were made since the entry and still live.
    virtual void InjectObjectCleaner(const char *module, const char *className) = 0;

protected:
    ~ISandbox() = default;
};

} // namespace kivo::python
