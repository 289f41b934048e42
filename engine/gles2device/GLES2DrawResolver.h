#pragma once

#include "engine/device/DrawParam.h"
#include "engine/device/MissingInputs.h"
#include "engine/gles2device/GLES2Draw.h"

#include <string>
#include <vector>

namespace kivo::device {

// Turns draw parameters and the current textures into GLES2Draw records. Commits the resources, and logs inputs that
// are missing. Used by the thread that owns the device. Makes no GL calls.
class GLES2DrawResolver {
public:
    explicit GLES2DrawResolver(MissingInputs &missingInputs) : missingInputs_(missingInputs) {}

    // Clears all texture units.
    void Reset(uint32_t unitCount) { units_.assign(unitCount, nullptr); }
    uint32_t GetUnitCount() const { return uint32_t(units_.size()); }
    // Returns whether the texture has changed.
    bool SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture);

    // Returns false if there is nothing to draw. The lists in `out` are valid until the next call. Hot path.
    bool Resolve(const DrawParam &param, bool clone, GLES2Pipeline &pipeline, GLES2Draw &out);
    // Reuses `draw`, the last draw, for a clone with the same states, textures, and pipeline. Returns false if the
    // caller has to use Resolve instead. Hot path.
    static bool Repeat(const DrawParam &param, GLES2Draw &draw);

private:
    bool ResolveIndexed(const DrawIndiceParam &param, GLES2Draw &out);
    bool ResolveInstanced(const DrawIndiceInstanceParam &param, GLES2Draw &out);
    bool SetupStreams(const DrawVerticeParam &param, GLES2Draw &out);
    void SetupTextures(const DrawParam &param, GLES2Draw &out);
    void LogMissingInputs(uint64_t locations, const GLES2Pipeline &pipeline, const DrawParam &param);

    MissingInputs &missingInputs_;
    std::vector<std::shared_ptr<rm::KVResource>> units_;
    std::array<GLES2Draw::Attribute, 32> attributes_; // large enough, because each semantic occurs only once
    std::vector<GLES2Texture *> textures_;
};

} // namespace kivo::device
