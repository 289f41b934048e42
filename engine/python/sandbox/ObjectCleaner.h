#pragma once

#include "engine/python/sandbox/BaseRecord.h"

#include <map>

namespace kivo::python {

// Takes note of the objects of a class that are made while the sandbox is entered, and calls `destroy` at the exit on
// those that still live.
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
    // With each object, what tells of its end: a weak reference, or nothing where the class's slot does. One that can
    // have neither is held, and is as good as gone when nobody else holds it.
    std::map<PyObject *, Ref> tracked_;
};

} // namespace kivo::python
