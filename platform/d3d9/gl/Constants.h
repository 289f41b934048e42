#pragma once

#include "platform/d3d9/ByteCode.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace platform::d3d9 {

// The constant registers of one shader stage, with all sets in one array, and the range that has changed since the last
// draw. Hot path.
class Constants {
public:
    using Register = std::array<uint32_t, 4>; // the bits of floats or ints; a bool is the first

    static constexpr uint32_t GetIndex(D3DXREGISTER_SET set, uint32_t index) {
        for (uint32_t before = 0; before < set; ++before) index += kRegisterCounts[before];
        return index;
    }

    template <D3DXREGISTER_SET set>
    HRESULT Set(uint32_t first, const void *values, uint32_t count) {
        if (uint64_t(first) + count > kRegisterCounts[set]) return D3DERR_INVALIDCALL;
        constexpr size_t size = set == D3DXRS_BOOL ? sizeof(uint32_t) : sizeof(Register);
        const auto *value = static_cast<const std::byte *>(values);
        for (uint32_t index = GetIndex(set, first); count; --count, ++index, value += size) {
            if (std::memcmp(&registers_[index], value, size) == 0) continue;
            std::memcpy(&registers_[index], value, size);
            changedBegin_ = std::min(changedBegin_, index);
            changedEnd_ = std::max(changedEnd_, index + 1);
        }
        return D3D_OK;
    }

    const Register *Get(uint32_t index) const { return &registers_[index]; }
    bool MayHaveChanged(uint32_t index, uint32_t count) const {
        return index < changedEnd_ && index + count > changedBegin_;
    }
    bool HasChanges() const { return changedEnd_ != 0; }
    void MarkAllChanged() { changedBegin_ = 0, changedEnd_ = kCount; }
    void ClearChanges() { changedBegin_ = kCount, changedEnd_ = 0; }

private:
    static constexpr uint32_t kCount =
        kRegisterCounts[D3DXRS_BOOL] + kRegisterCounts[D3DXRS_INT4] + kRegisterCounts[D3DXRS_FLOAT4];

    uint32_t changedBegin_ = kCount, changedEnd_ = 0;
    std::array<Register, kCount> registers_{};
};

} // namespace platform::d3d9
