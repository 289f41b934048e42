#pragma once

#include <memory>
#include <string>

namespace kivo::fx {

class DefineMap;

enum class ShaderStage : uint32_t { Vertex, Pixel };
constexpr size_t kShaderStageCount = 2;

// The source of one shader stage of a pass.
struct ShaderSource {
    std::string locatedPath; // path that the include opener has found
    std::string fileName;    // as written in the effect
    std::string text;        // released when the pass has its pipeline
    std::string entryPoint;
    std::string profile; // from the effect; a back end may use another one
    std::shared_ptr<DefineMap> defines;
};

} // namespace kivo::fx
