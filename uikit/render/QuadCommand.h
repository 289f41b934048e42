#pragma once

#include "uikit/render/RenderCommand.h"
#include "uikit/render/Vertices.h"

#include <array>
#include <memory>

namespace cocos2d {

class GLProgramState;
class Texture2D;
namespace hal {
class Texture2D;
}

// Quads with their material: textures, blending and a program state. The renderer converts them to world space, and
// draws quads with equal materials together. The command holds references to its material, but does not own the quads.
class QuadCommand : public RenderCommand {
public:
    using Textures = std::array<Texture2D *, 4>; // by stage; any may be null
    static constexpr uint32_t MATERIAL_ID_DO_NOT_BATCH = 0;

    QuadCommand();
    QuadCommand(const QuadCommand &);
    QuadCommand &operator=(const QuadCommand &);
    ~QuadCommand();

    // Both need a state. The first also binds a separate alpha texture, and then draws with the state's separate-alpha
    // state. Hot path.
    void init(float globalOrder, Texture2D *texture, GLProgramState *state, const BlendFunc &blend,
              const V3F_C4B_T2F_Quad *quads, int quadCount, const Mat4 &modelView, uint32_t flags = 0);
    void init(float globalOrder, const Textures &textures, GLProgramState *state, const BlendFunc &blend,
              const V3F_C4B_T2F_Quad *quads, int quadCount, const Mat4 &modelView, uint32_t flags = 0);

    // For an owner whose quads move in memory while the command may be queued.
    void setQuads(const V3F_C4B_T2F_Quad *quads, int quadCount) {
        _quads = quads;
        _quadCount = quadCount;
    }

    // Equal if the programs, the blending, the textures and the uniform values are equal.
    uint32_t getMaterialID() const { return _materialID; }
    void useMaterial() const;

    const V3F_C4B_T2F_Quad *getQuads() const { return _quads; }
    int getQuadCount() const { return _quadCount; }
    const Mat4 &getModelView() const { return _modelView; }

private:
    void generateMaterialID();

    // The members that the renderer reads for every command come first.
    uint32_t _materialID = MATERIAL_ID_DO_NOT_BATCH;
    int _quadCount = 0;
    uint32_t _stateChangeCount = 0; // change count of the state when the id was computed
    const V3F_C4B_T2F_Quad *_quads = nullptr;
    Mat4 _modelView;
    RefPtr<GLProgramState> _state;
    BlendFunc _blend;
    std::array<std::shared_ptr<hal::Texture2D>, 4> _textures;
};

} // namespace cocos2d
