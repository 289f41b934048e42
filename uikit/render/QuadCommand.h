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

// Quads with their material: textures, blending and a program state. The renderer takes them to the world's
// coordinates, and draws those of equal materials together. The command holds its material and borrows the quads.
class QuadCommand : public RenderCommand {
public:
    using Textures = std::array<Texture2D *, 4>; // by stage; any may be null
    static constexpr uint32_t MATERIAL_ID_DO_NOT_BATCH = 0;

    QuadCommand();
    QuadCommand(const QuadCommand &);
    QuadCommand &operator=(const QuadCommand &);
    ~QuadCommand();

    // Both are hot, and want a state. The first binds a separate alpha texture too, and draws it with the state's own
    // state for that.
    void init(float globalOrder, Texture2D *texture, GLProgramState *state, const BlendFunc &blend,
              const V3F_C4B_T2F_Quad *quads, int quadCount, const Mat4 &modelView, uint32_t flags = 0);
    void init(float globalOrder, const Textures &textures, GLProgramState *state, const BlendFunc &blend,
              const V3F_C4B_T2F_Quad *quads, int quadCount, const Mat4 &modelView, uint32_t flags = 0);

    // For an owner whose quads move while the command may be queued.
    void setQuads(const V3F_C4B_T2F_Quad *quads, int quadCount) {
        _quads = quads;
        _quadCount = quadCount;
    }

    // Equal for equal programs, blending, textures and values of uniforms.
    uint32_t getMaterialID() const { return _materialID; }
    void useMaterial() const;

    const V3F_C4B_T2F_Quad *getQuads() const { return _quads; }
    int getQuadCount() const { return _quadCount; }
    const Mat4 &getModelView() const { return _modelView; }

private:
    void generateMaterialID();

    // What the renderer reads of every command lies first.
    uint32_t _materialID = MATERIAL_ID_DO_NOT_BATCH;
    int _quadCount = 0;
    uint32_t _stateChangeCount = 0; // that the id was made at
    const V3F_C4B_T2F_Quad *_quads = nullptr;
    Mat4 _modelView;
    RefPtr<GLProgramState> _state;
    BlendFunc _blend;
    std::array<std::shared_ptr<hal::Texture2D>, 4> _textures;
};

} // namespace cocos2d
