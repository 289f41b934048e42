#pragma once

#include "engine/utils/IUtils.h"

namespace kivo::utils {

class Utils final : public IUtils {
public:
    static Utils &Instance();

    double GetTimeMs() const override;
    std::unique_ptr<ITimer> CreateTimer() const override;
    std::unique_ptr<ITimer> CreateTimer3() const override;
    std::unique_ptr<ITimer> CreateFrameTimer() const override;
    const CpuInfo &GetCpuInfo() const override;
    const char *FindArgument(const char *key, const char *text) const override;
    bool Evaluate(const char *expression, const Variable *variables, double &out) const override;
};

} // namespace kivo::utils
