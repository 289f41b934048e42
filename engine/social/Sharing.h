#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

namespace kivo::image {
class Surface;
}

namespace kivo::social {

enum class SharePlatform { Unknown, Lirra, Weibo, Weixin, QQ };

// By the name that the library has for it, to the letter.
SharePlatform FindSharePlatform(std::string_view name);

// What is empty is left out.
struct ShareRequest {
    SharePlatform platform;
    std::string_view title, message, link, imagePath;
    bool toCircle; // of friends, and not to one of them
};
// Nothing for a platform that is not known.
void ShareToFriend(const ShareRequest &request);

// For a library that takes a thumbnail. Top row first; empty when that fails.
std::shared_ptr<image::Surface> LoadImageFile(std::string_view path);
// Shrunk into a square, if it is larger.
std::shared_ptr<image::Surface> FitSurface(std::shared_ptr<image::Surface> surface, uint32_t side);

} // namespace kivo::social
