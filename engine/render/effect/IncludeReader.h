#pragma once

#include "engine/fx/IncludeOpener.h"

namespace kivo::fx {
struct PipelineContext;
}

namespace kivo::render {

// Finds the files of effects among the game's resources, relative to the file that names them, and of shaders the
// variant for the device: "skin.vs" is skin_gl.vs on OpenGL. Any thread that compiles may use it.
class IncludeReader final : public fx::IncludeOpener {
public:
    bool Locate(const std::string &current, const std::string &name, std::string &path) override;
    bool Open(const std::string &path, std::string &text) override;
};

const std::shared_ptr<IncludeReader> &GetIncludeReader();

// The names by which shaders ask for the parts of a vertex: "position", "texcoord0".
const std::shared_ptr<fx::PipelineContext> &GetVertexSemanticNames();

} // namespace kivo::render
