#pragma once

namespace kivo::tests {

// The folder where the build puts the engine's own resources, beside the client. Link kivo_assets.
extern const char *const kAssetsFolder;

} // namespace kivo::tests
