#pragma once

#include "engine/common/log/ToldLines.h"

#include <cstdint>
#include <vector>

namespace kivo::fx {
class Annotation;
}

namespace kivo::render {

class Effect;
class ParamTable;

// Tells of the names in an effect's file that nobody understands. An effect comes in many variants, and each line once.
// For the techniques that somebody asks for: what is compiled ahead may be of no interest any more.
class EffectSlips {
public:
    static EffectSlips &Instance();

    // What the file alone shows. Answers the numbers of the parameters that ask for something, by the word behind their
    // colon, and get a value neither from the engine nor from the file.
    std::vector<uint32_t> CheckFile(const Effect &effect);
    // What is left of these when a material has written its values into the effect.
    void CheckValues(const Effect &effect, const std::vector<uint32_t> &params, const ParamTable &material);
    // Each line is news again.
    void Forget() { told_.Clear(); }

private:
    EffectSlips() = default;
    ~EffectSlips() = delete; // lives as long as the process

    [[gnu::format(printf, 3, 4)]] void Warn(const Effect &effect, const char *format, ...);
    void CheckAnnotations(const Effect &effect, const std::string &owner, const fx::Annotation *annotations);

    common::ToldLines told_;
};

} // namespace kivo::render
