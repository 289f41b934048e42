#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::fx {

// Passed to the device when the pipeline of a pass is created. Says which vertex semantic belongs to which shader
// input, for back ends that bind inputs by name. The effect library does not use it itself.
struct PipelineContext {
    struct Attribute {
        uint32_t semantic; // see the device's vertex elements
        std::string name;
    };
    std::vector<Attribute> attributes;
};

} // namespace kivo::fx
