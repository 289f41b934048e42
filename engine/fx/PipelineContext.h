#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::fx {

// Travels with a pass to the device when its pipeline is made: which vertex semantic feeds which shader input, for back
// ends that bind inputs by name. The effect library only passes it on.
struct PipelineContext {
    struct Attribute {
        uint32_t semantic; // as in the device's vertex elements
        std::string name;
    };
    std::vector<Attribute> attributes;
};

} // namespace kivo::fx
