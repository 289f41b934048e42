#pragma once

#include "engine/common/log/LoggedLines.h"

#include <cstdint>
#include <vector>

namespace kivo::fx {
class Annotation;
}

namespace kivo::render {

class Effect;
class ParamTable;

// Logs unknown names in effect files. An effect has many variants, but each message is logged once. Used only for
// techniques that are requested, because effects that are compiled in advance may not be needed anymore.
class EffectDiagnostics {
public:
    static EffectDiagnostics &Instance();

    // Checks the file alone. Returns the numbers of the parameters that have a semantic, but get a value neither from
    // the engine nor from the file.
    std::vector<uint32_t> CheckFile(const Effect &effect);
    // Call when a material has written its values to the effect. Warns about those of `params` that still have no
    // value.
    void CheckValues(const Effect &effect, const std::vector<uint32_t> &params, const ParamTable &material);
    // All messages may be logged again.
    void Clear() { logged_.Clear(); }

private:
    EffectDiagnostics() = default;
    ~EffectDiagnostics() = delete; // lives as long as the process

    [[gnu::format(printf, 3, 4)]] void Warn(const Effect &effect, const char *format, ...);
    void CheckAnnotations(const Effect &effect, const std::string &owner, const fx::Annotation *annotations);

    common::LoggedLines logged_;
};

} // namespace kivo::render
