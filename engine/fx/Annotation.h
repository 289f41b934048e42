#pragma once

#include "engine/fx/Param.h"

#include <string_view>
#include <vector>

namespace kivo::fx {

// The named values that a kfx source attaches to a parameter, a technique, or a pass. They never change. Entries are
// numbered from 1, and functions that take a number expect an existing entry.
class Annotation {
public:
    static std::shared_ptr<Annotation> Create(const std::shared_ptr<Param> *params, size_t count);

    uint32_t GetCount() const { return uint32_t(params_.size()); }
    // Returns the number of the first entry with that name, or 0 if there is none.
    uint32_t Find(std::string_view name) const;
    const Param &GetParam(uint32_t entry) const { return *params_[entry - 1]; }
    void GetDesc(uint32_t entry, ParamDesc *desc) const { params_[entry - 1]->GetDesc(desc); }

    // Return the value of an entry. The caller must choose the function that matches the entry's type.
    void *GetData(uint32_t entry) const { return params_[entry - 1]->GetData().get(); }
    const int32_t *GetIntData(uint32_t entry) const { return static_cast<const int32_t *>(GetData(entry)); }
    const float *GetFloatData(uint32_t entry) const { return static_cast<const float *>(GetData(entry)); }
    const bool *GetBoolData(uint32_t entry) const { return static_cast<const bool *>(GetData(entry)); }
    const std::string *GetStringData(uint32_t entry) const { return static_cast<const std::string *>(GetData(entry)); }

    size_t MemorySize() const;

private:
    std::vector<std::shared_ptr<Param>> params_;
};

} // namespace kivo::fx
