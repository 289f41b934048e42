/*
 * Turns module and attribute names into records, and enters and exits these together. Enter goes
 * through the records in the order in which they were added and Exit in reverse, so a later record
 * is undone before those it was built upon. Clear exits what is still entered and then releases
 * everything. The protectors of lists, dictionaries and imports work from their creation until
 * they are released, whether or not the sandbox is entered.
 */
#include "engine/python/sandbox/Sandbox.h"

#include "engine/common/log/LogPrint.h"
#include "engine/python/sandbox/ContainerProtectors.h"
#include "engine/python/sandbox/FunctionSetter.h"
#include "engine/python/sandbox/GlobalVariableRecord.h"
#include "engine/python/sandbox/ImportProtector.h"
#include "engine/python/sandbox/ObjectCleaner.h"

#include <ranges>

namespace kivo::python {

using common::LogError;

namespace {

Ref Import(const char *name) {
    Ref module = Ref::Take(PyImport_ImportModule(name));
    if (module) return module;
    PyErr_Clear();
    LogError("sandbox -- module named '%s' is not exist!", name);
    return {};
}

// Passes an empty object through, so that the result of a failed Import can be given to it
// directly.
Ref FindAttribute(const Ref &object, const char *name) {
    Ref found = Ref::Take(object ? PyObject_GetAttrString(object.Get(), name) : nullptr);
    if (object && !found) PyErr_Clear();
    return found;
}

// Empty if the object is of another type, even of a derived one.
Ref FindExactly(const char *module, const char *name, PyTypeObject &type) {
    Ref found = FindAttribute(Import(module), name);
    return found && Py_TYPE(found.Get()) == &type ? found : Ref();
}

} // namespace

Sandbox &Sandbox::Instance() {
    static Sandbox &sandbox = *new Sandbox; // never destroyed: tables that its records use may be gone first
    return sandbox;
}

bool Sandbox::Enter() {
    if (isEntered_) {
        LogError("sandbox -- already entered sand box!");
        return false;
    }
    // Entering a record may run scripts that change records_. The index survives a reallocation,
    // and the copy of the pointer keeps the record alive.
    for (size_t i = 0; i < records_.size(); ++i) {
        const auto record = records_[i];
        if (record->Enter()) continue;
        LogError("sandbox -- '%s' enters sand box failed!", record->GetName().c_str());
        // The records so far stay entered while isEntered_ stays false, so it is Clear that undoes
        // them, and not Exit.
        return false;
    }
    return isEntered_ = true;
}

bool Sandbox::Exit() {
    // The flag falls before any record exits, so a nested call of Exit is refused.
    if (!std::exchange(isEntered_, false)) {
        LogError("sandbox -- not yet entered sand box!");
        return false;
    }
    // The upper bound matters if an exit shrinks the list. If the last of 5 records empties it, i
    // becomes 4, and 4 <= 0 ends the loop.
    for (size_t i = records_.size(); i > 0 && i <= records_.size(); --i) {
        const auto record = records_[i - 1];
        if (record->Exit()) continue;
        LogError("sandbox -- '%s' exit sand box failed!", record->GetName().c_str());
        return false;
    }
    return true;
}

void Sandbox::Clear() {
    // Taken out first, so that scripts which run during the exits cannot disturb this loop.
    auto records = std::exchange(records_, {});
    for (const auto &record : records | std::views::reverse)
        if (record->IsEntered() && !record->Exit()) PyErr_Clear(); // the next one runs scripts
    // Releases the records in the order in which they were added, instead of leaving the order to
    // the vector.
    for (auto &record : records) record.reset();
    // The members are already empty when their old contents are destroyed at the end of the
    // function.
    const auto released = std::pair(std::exchange(setters_, {}), std::exchange(protectors_, {}));
}

void Sandbox::Add(std::shared_ptr<BaseRecord> record, RecordRole role) {
    record->SetRole(role);
    records_.push_back(std::move(record));
}

// Null `options` ask for a protector, others for a setter.
void Sandbox::Inject(const char *module, std::string_view path, SandboxTargetKind kind, const SetterOptions *options) {
    Ref owner = Import(module);
    if (!owner) return;
    // "Window.resize" gives the owner `Window` and the name "resize". Without a dot, the module
    // itself is the owner. Only the first dot splits the path.
    if (const size_t dot = path.find('.'); dot != path.npos) {
        const std::string ownerName(path.substr(0, dot));
        path.remove_prefix(dot + 1);
        owner = FindAttribute(owner, ownerName.c_str());
        if (!owner)
            return LogError("sandbox -- class object or instance object named '%s' is not exist!", ownerName.c_str());
    }
    // Relies on the order of the enumerators: a kind outside this range gets no record.
    if (kind < SandboxTargetKind::GlobalVariable || kind > SandboxTargetKind::ClassMethod)
        return LogError("sandbox -- inject %s record failed!", options ? "setter" : "protector");
    const std::string name(path);
    // The two tables are separate, so a setter does not take the place of a protector for the same
    // target.
    if (!(options ? setters_ : protectors_).Take(owner.Get(), name, kind)) return;

    const RecordRole role = options ? RecordRole::Setter : RecordRole::Protector;
    // A global variable needs only the read-only flag from the options, because it restores the
    // value that it read at the entry.
    if (kind == SandboxTargetKind::GlobalVariable)
        Add(std::make_shared<GlobalVariableRecord>(owner.Get(), name, options && options->isReadOnly), role);
    else if (options)
        Add(std::make_shared<FunctionSetter>(owner.Get(), name, kind, *options), role);
    else
        Add(std::make_shared<FunctionProtector>(owner.Get(), name, kind), role);
}

void Sandbox::InjectSetterWithGetter(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                                     const char *getter) {
    // Only 1 means read-only. The getter must not be null; if it is empty, the exit uses the
    // default value None.
    const SetterOptions options{.getter = getter, .isReadOnly = readOnly == 1};
    Inject(module, path, kind, &options);
}

void Sandbox::InjectSetterWithValue(const char *module, const char *path, SandboxTargetKind kind, int readOnly,
                                    PyObject *value) {
    const SetterOptions options{.value = Ref::Share(value), .isReadOnly = readOnly == 1};
    Inject(module, path, kind, &options);
}

void Sandbox::InjectProtector(const char *module, const char *path, SandboxTargetKind kind) {
    Inject(module, path, kind, nullptr);
}

// An object that is absent or of another type is skipped silently; only a missing module is
// logged.
void Sandbox::ProtectList(const char *module, const char *name) {
    if (const Ref list = FindExactly(module, name, PyList_Type))
        Add(std::make_shared<ListProtector>(list.Get(), name), RecordRole::Protector);
}

void Sandbox::ProtectDict(const char *module, const char *name) {
    if (const Ref dictionary = FindExactly(module, name, PyDict_Type))
        Add(std::make_shared<DictProtector>(dictionary.Get(), name), RecordRole::Protector);
}

// Does not import the module to check the name, because a loaded module would stay available.
void Sandbox::ProtectImport(const char *module) {
    Add(std::make_shared<ImportProtector>(module), RecordRole::Protector);
}

void Sandbox::InjectObjectCleaner(const char *module, const char *className) {
    // Skips old-style classes and those with their own metaclass, as their type is not exactly
    // `type`.
    if (const Ref type = FindExactly(module, className, PyType_Type))
        Add(std::make_shared<ObjectCleaner>(*reinterpret_cast<PyTypeObject *>(type.Get())), RecordRole::Cleaner);
}

} // namespace kivo::python
