#pragma once

#include "engine/python/sandbox/BaseRecord.h"
#include "engine/python/sandbox/SandboxNameRegistry.h"

#include <vector>

namespace kivo::python {

struct SetterOptions;

// The one sandbox. The script host exits and clears it before the interpreter ends.
class Sandbox final : public ISandbox {
public:
    static Sandbox &Instance();

    void SetPrivileged(bool on) override { g_sandboxSwitches.isPrivileged = on; }
    bool IsPrivileged() const override { return g_sandboxSwitches.isPrivileged; }
    void SetTrackObjects(bool on) override { g_sandboxSwitches.tracksObjects = on; }
    bool IsTrackingObjects() const override { return g_sandboxSwitches.tracksObjects; }

    bool IsEntered() const override { return isEntered_; }
    bool Enter() override;
    bool Exit() override;
    void Clear() override;

    void InjectSetterWithGetter(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                                const char *getter) override;
    void InjectSetterWithValue(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                               PyObject *value) override;
    void InjectProtector(const char *module, const char *path, SandboxTargetKind kind) override;
    void ProtectList(const char *module, const char *name) override;
    void ProtectDict(const char *module, const char *name) override;
    void ProtectImport(const char *module) override;
    void InjectObjectCleaner(const char *module, const char *className) override;

private:
    Sandbox() = default;
    // Adds a FunctionSetter, or a protector if `options` is null.
    void Inject(const char *module, std::string_view path, SandboxTargetKind kind, const SetterOptions *options);
    void Add(std::shared_ptr<BaseRecord> record, RecordRole role);

    bool isEntered_ = false;
    // The steps of a record run scripts, which may call the sandbox again. So loops keep a reference to the current
    // record.
    std::vector<std::shared_ptr<BaseRecord>> records_;
    SandboxNameRegistry setters_, protectors_;
};

} // namespace kivo::python
