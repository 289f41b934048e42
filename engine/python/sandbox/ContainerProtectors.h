#pragma once

#include "engine/python/sandbox/BaseRecord.h"

// While a protector exists, its list or dictionary can only be changed in privileged mode. The first protector
// permanently patches the interpreter's type. After that, a change of any other object costs one test of a bit.
namespace kivo::python {

class ListProtector final : public BaseRecord {
public:
    ListProtector(PyObject *list, std::string name);
    ~ListProtector() override;
};

class DictProtector final : public BaseRecord {
public:
    DictProtector(PyObject *dictionary, std::string name);
    ~DictProtector() override;
};

} // namespace kivo::python
