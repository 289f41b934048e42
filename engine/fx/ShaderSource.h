#pragma once

#include <memory>
#include <string>

namespace kivo::fx {

class DefineMap;

enum class ShaderStage : uint32_t { Vertex, Pixel };
constexpr size_t kShaderStageCount = 2;

// One stage of a pass before it is compiled.
struct ShaderSource {
    std::string locatedPath; // where the include opener found the file
    std::string fileName;    // as written in the effect
    std::string text;        // released once the pass has its pipeline
    std::string entryPoint;
    std::string profile; // named in the effect; a back end may choose its own
    std::shared_ptr<DefineMap> defines;
};

} // namespace kivo::fx
