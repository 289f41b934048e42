#pragma once

#include "engine/python/sandbox/BaseRecord.h"

namespace kivo::python {

// For as long as it lives, only the privileged can load the module. One that is loaded already stays within reach.
class ImportProtector final : public BaseRecord {
public:
    explicit ImportProtector(std::string moduleName);
    ~ImportProtector() override;
};

} // namespace kivo::python
