#pragma once

#include "engine/render/resource/ITexture.h"

#include <memory>
#include <string>

namespace kivo::image {
class Pyramid;
}

namespace kivo::render {

// Where the levels below the largest come from.
enum class SmallerLevels {
    File,    // has them, or none can be made
    Missing, // they can be made, but nobody has asked for them
    Made,
};

// The pictures of a texture's file, ready for the device: in a format that it knows, with the top row first.
struct TextureFile {
    std::string path;                       // of the file that was read, which may be a variant of the one asked for
    std::shared_ptr<image::Pyramid> levels; // empty: there is no such file, or it is broken
    std::shared_ptr<image::Pyramid> alphaLevels; // of the few files that keep the alpha channel apart
    SmallerLevels smallerLevels = SmallerLevels::File;
    TextureSize size; // of the file's picture, whose largest levels may have been skipped
};

// For any thread. What is wrong with the file is in the log; a missing one leaves no line. `allLevels` makes the
// smaller levels of a picture that comes without any, so that it stays calm in the distance.
TextureFile ReadTextureFile(const std::string &name, bool allLevels);
// The file that was read under this path, with all that it has, whatever has been set since.
TextureFile ReadTextureFileAgain(const std::string &path, bool allLevels);

} // namespace kivo::render
