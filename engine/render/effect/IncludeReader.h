#pragma once

#include "engine/fx/IncludeOpener.h"

namespace kivo::fx {
struct PipelineContext;
}

namespace kivo::render {

// Finds the files that effects refer to, in the game's resources and relative to the referring file. For shaders, it
// finds the variant for the device: "skin.vs" is skin_gl.vs on OpenGL. Thread-safe.
class IncludeReader final : public fx::IncludeOpener {
public:
    bool Locate(const std::string &current, const std::string &name, std::string &path) override;
    bool Open(const std::string &path, std::string &text) override;
};

const std::shared_ptr<IncludeReader> &GetIncludeReader();

// The names of the vertex elements in shaders: "position", "texcoord0".
const std::shared_ptr<fx::PipelineContext> &GetVertexSemanticNames();

} // namespace kivo::render
