#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

namespace kivo::image {
class Surface;
}

namespace kivo::social {

enum class SharePlatform { Unknown, Lirra, Weibo, Weixin, QQ };

// Finds a platform by the exact name that the library uses.
SharePlatform FindSharePlatform(std::string_view name);

// Empty fields are not sent.
struct ShareRequest {
    SharePlatform platform;
    std::string_view title, message, link, imagePath;
    bool toCircle; // of friends, instead of one friend
};
// Does nothing if the platform is unknown.
void ShareToFriend(const ShareRequest &request);

// Loads an image for a library that accepts a thumbnail. The top row comes first. Null if that fails.
std::shared_ptr<image::Surface> LoadImageFile(std::string_view path);
// Scales an image down to fit into a square, if it is larger.
std::shared_ptr<image::Surface> FitSurface(std::shared_ptr<image::Surface> surface, uint32_t side);

} // namespace kivo::social
