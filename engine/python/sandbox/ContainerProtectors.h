#pragma once

#include "engine/python/sandbox/BaseRecord.h"

// For as long as one of these lives, only the privileged can change its list or dictionary. The first patches the
// interpreter's type, for good; a change of any other object then costs a look at one bit.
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
