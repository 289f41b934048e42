#pragma once

#include "engine/render/material/IMaterialGroupData.h"

#include <deque>
#include <map>
#include <string>

namespace kivo::world {

// Macro that makes the vertex shader do the skinning.
inline constexpr const char *kSkinMacro = "GPU_SKIN_ENABLE";

// Returns true if the material declares the macro with a value other than `value`.
bool DiffersInMacro(const render::IMaterial *material, const char *name, const char *value);

// Copies of a mesh's materials, with the macros that the engine sets: for fog, skinning, instancing, and shadows.
// Models that need the same macros share one set of copies. The file's own materials are never changed, because other
// meshes may use them, too. Main thread only.
class MaterialVariants {
public:
    struct Variant {
        render::MaterialGroupDataPtr original, materials;
        std::map<std::string, std::string> macros; // that differ from the original's

        // Returns true if a material group of this shader level can use the materials without copying them. Hot path
        // when models are created.
        bool SupportsLevel(int32_t level) const;

        struct Answer {
            uint64_t epoch;
            int32_t level;
            bool suits;
        };
        mutable Answer lastAnswer{}; // valid until a material changes
    };

    // The references that these return stay valid as long as this object.
    const Variant &GetOriginal(render::IMaterialGroupData &materials);
    // Returns `variant` itself if the macro would change none of its materials.
    const Variant &WithMacro(const Variant &variant, const char *name, const char *value);

private:
    std::deque<Variant> variants_;
};

} // namespace kivo::world
