#pragma once

#include "engine/python/sandbox/BaseRecord.h"

#include <map>

namespace kivo::python {

// Takes note of the objects of a class that are made while the sandbox is entered, and calls `destroy` at the exit on
// those that still live, the oldest first.
class ObjectCleaner final : public BaseRecord {
public:
    explicit ObjectCleaner(PyTypeObject &type);
    ~ObjectCleaner() override;

    // What the hooks in the class's slots report.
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
        // What tells of the object's end: a weak reference, or nothing where the class's slot does. One that can have
        // neither is held, and is as good as gone when nobody else holds it.
        Ref watch;
        size_t number; // they go in the order of coming, for that of addresses is another in each run
    };
    std::map<PyObject *, Tracked> tracked_;
    size_t count_ = 0;
};

} // namespace kivo::python
