#pragma once

#include "engine/render/material/IMaterialGroupData.h"

#include <deque>
#include <map>
#include <string>

namespace kivo::world {

// The vertex shader moves the vertices with their bones.
inline constexpr const char *kSkinMacro = "GPU_SKIN_ENABLE";

// Whether the material declares the macro, with another value.
bool DiffersInMacro(const render::IMaterial *material, const char *name, const char *value);

// A mesh's materials under the macros that the engine sets: for a scene's fog, for bones, instances and shadows. Models
// that agree in those share one set of copies, and the file's own materials, which other meshes may have too, stay as
// they are. Main thread only.
class MaterialVariants {
public:
    struct Variant {
        render::MaterialGroupDataPtr original, materials;
        std::map<std::string, std::string> macros; // by which the two differ

        // Whether a group of that shader level takes the materials as they are. Hot while models are made.
        bool SuitsLevel(int32_t level) const;

        struct Answer {
            uint64_t epoch;
            int32_t level;
            bool suits;
        };
        mutable Answer lastAnswer{}; // good until materials change
    };

    // Variants live as long as this object.
    const Variant &GetOriginal(render::IMaterialGroupData &materials);
    // The same variant when the macro would change none of its materials.
    const Variant &WithMacro(const Variant &variant, const char *name, const char *value);

private:
    std::deque<Variant> variants_;
};

} // namespace kivo::world
