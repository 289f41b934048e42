#pragma once

#include "engine/python/sandbox/BaseRecord.h"

namespace kivo::python {

// While this exists, the module can only be loaded in privileged mode. A module that is already loaded stays available.
class ImportProtector final : public BaseRecord {
public:
    explicit ImportProtector(std::string moduleName);
    ~ImportProtector() override;
};

} // namespace kivo::python
