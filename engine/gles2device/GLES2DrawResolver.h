#pragma once

#include "engine/device/DrawParam.h"
#include "engine/device/MissingInputs.h"
#include "engine/gles2device/GLES2Draw.h"

#include <string>
#include <vector>

namespace kivo::device {

// Turns the caller's draw parameters and the textures that are set into draw records: commits the resources, and says
// what a draw lacks. For the thread that owns the device; calls no OpenGL.
class GLES2DrawResolver {
public:
    explicit GLES2DrawResolver(MissingInputs &missingInputs) : missingInputs_(missingInputs) {}

    // All units are empty afterwards.
    void Reset(uint32_t unitCount) { units_.assign(unitCount, nullptr); }
    uint32_t GetUnitCount() const { return uint32_t(units_.size()); }
    // Whether that is news.
    bool SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture);

    // False when there is nothing to draw. The record's lists last until the next call. Hot.
    bool Resolve(const DrawParam &param, bool clone, GLES2Pipeline &pipeline, GLES2Draw &out);
    // For a clone when states, textures and pipeline are those of `draw`, the last one. False when it must be resolved
    // anew. Hot.
    static bool Repeat(const DrawParam &param, GLES2Draw &draw);

private:
    bool ResolveIndexed(const DrawIndiceParam &param, GLES2Draw &out);
    bool ResolveInstanced(const DrawIndiceInstanceParam &param, GLES2Draw &out);
    bool SetupStreams(const DrawVerticeParam &param, GLES2Draw &out);
    void SetupTextures(const DrawParam &param, GLES2Draw &out);
    void WarnOfMissing(uint64_t locations, const GLES2Pipeline &pipeline, const DrawParam &param);

    MissingInputs &missingInputs_;
    std::vector<std::shared_ptr<rm::KVResource>> units_;
    std::array<GLES2Draw::Attribute, 32> attributes_; // each semantic comes once
    std::vector<GLES2Texture *> textures_;
};

} // namespace kivo::device
