#pragma once

#include "engine/python/sandbox/BaseRecord.h"

#include <map>

namespace kivo::python {

// Tracks the objects of a class that are created while the sandbox is entered. At the exit, calls `destroy` on those
// that still exist, the oldest first.
class ObjectCleaner final : public BaseRecord {
public:
    explicit ObjectCleaner(PyTypeObject &type);
    ~ObjectCleaner() override;

    // Called by the hooks in the class's slots.
    static void AddObject(PyObject *object);
    static void RemoveObject(PyObject *object);

private:
    bool Lookup() override;
    bool Unhook() override;
    void Track(PyObject *object);
    void RestoreSlots();

    PyTypeObject &type_;
    bool isWatching_ = false;
    struct Tracked {
        // Detects the end of the object: a weak reference, or nothing if the hook in the class's slot does it. If
        // neither is possible, this is a reference to the object, which counts as gone if there is no other reference.
        Ref watch;
        size_t number; // destroyed in this order, because the order of addresses is different in each run
    };
    std::map<PyObject *, Tracked> tracked_;
    size_t count_ = 0;
};

} // namespace kivo::python
