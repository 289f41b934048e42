#pragma once

#include "engine/render/resource/ITexture.h"

#include <memory>
#include <string>

namespace kivo::image {
class Pyramid;
}

namespace kivo::render {

// Where the smaller mip levels come from.
enum class SmallerLevels {
    File,    // from the file, or none can be generated
    Missing, // can be generated, but were not requested
    Generated,
};

// The pictures of a texture's file, ready for the device: in a supported format, with the top row first.
struct TextureFile {
    std::string path;                            // the file that was read, which may be a variant of the requested one
    std::shared_ptr<image::Pyramid> levels;      // null: the file is missing or broken
    std::shared_ptr<image::Pyramid> alphaLevels; // for the few files with a separate alpha channel
    SmallerLevels smallerLevels = SmallerLevels::File;
    TextureSize size; // size in the file, even if the largest levels were skipped
};

// Thread-safe. Logs missing and broken files. With `allLevels`, generates smaller levels if the file has none, so that
// the texture does not flicker in the distance.
TextureFile ReadTextureFile(const std::string &name, bool allLevels);
// Reads the file at this path again, with all its levels, whatever suffix, appendix and skipped levels are set now.
TextureFile ReadTextureFileAgain(const std::string &path, bool allLevels);

} // namespace kivo::render
