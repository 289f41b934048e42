#pragma once

namespace kivo::tests {

// The engine's own resources, as the build lays them beside the client. Link kivo_assets.
extern const char *const kAssetsFolder;

} // namespace kivo::tests
