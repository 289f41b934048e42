/*
 * Sends share requests to the publishing library, and loads and shrinks images for thumbnails.
 * ShareToFriend looks up the platform in a fixed table, fills a share object with the fields that
 * are not empty, and passes it to GetSdk(). LoadImageFile and FitSurface are separate from that
 * path: the first yields a surface or null, and the second needs one that is not null.
 */
#include "engine/social/Sharing.h"

#include "engine/common/WholeFile.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/social/farrowsdk/Bridge.h"
#include "engine/social/farrowsdk/Names.h"
#include "platform/Files.h"

#include <algorithm>
#include <filesystem>

namespace kivo::social {

namespace {

// 64 << 20 is 67108864 bytes, or 64 MiB. A file of exactly this size is still read.
constexpr uintmax_t kMaxImageFileSize = 64 << 20;

struct ShareApp {
    SharePlatform platform;
    std::string_view name;
    int32_t toUser, toCircle; // the library's share channels
};
// Unknown has no row, so a search for it reaches the end of the table.
constexpr ShareApp kApps[] = {
    {SharePlatform::Lirra, "Lirra", 103, 104},
    {SharePlatform::Weibo, "Weibo", 100, 100},
    {SharePlatform::Weixin, "Weixin", 101, 102},
    {SharePlatform::QQ, "QQ", 105, 106},
};

} // namespace

SharePlatform FindSharePlatform(std::string_view name) {
    const ShareApp *app = std::ranges::find(kApps, name, &ShareApp::name);
    return app == std::end(kApps) ? SharePlatform::Unknown : app->platform;
}

std::shared_ptr<image::Surface> LoadImageFile(std::string_view path) {
    const std::string found = platform::FindPathNoCase(std::string(path));
    std::error_code error; // also set if it is not a regular file
    std::string file;
    // On an error file_size returns the largest uintmax_t, which exceeds the limit. A missing file
    // is thus refused by the same comparison, before anything is read.
    if (std::filesystem::file_size(found, error) > kMaxImageFileSize || !common::ReadWholeFile(found, file))
        return nullptr;
    const auto loaded = image::ImageLoader::Instance().Load(file.data(), uint32_t(file.size()));
    const auto levels = loaded ? loaded->GetPyramid() : nullptr;
    if (levels && levels->IsBottomUp()) levels->FlipVertical();
    return levels ? levels->GetSurface(0) : nullptr;
}

std::shared_ptr<image::Surface> FitSurface(std::shared_ptr<image::Surface> surface, uint32_t side) {
    const uint32_t width = surface->GetWidth(), height = surface->GetHeight();
    if (width <= side && height <= side) return surface;
    // The longer side decides, which keeps the proportions: 2000 x 1000 with a side of 500 gives a
    // scale of 0.25 and 500 x 250. Fractions are cut off.
    const float scale = float(side) / float(std::max(width, height));
    auto scaled = surface->GetData()->Resize(uint32_t(float(width) * scale), uint32_t(float(height) * scale));
    return scaled ? std::make_shared<image::Surface>(std::move(scaled)) : nullptr;
}

void ShareToFriend(const ShareRequest &request) {
    const ShareApp *app = std::ranges::find(kApps, request.platform, &ShareApp::platform);
    if (app == std::end(kApps)) return;
    const auto share = farrowsdk::CreateShareInfo();
    share->setShareChannel(request.toCircle ? app->toCircle : app->toUser);
    if (!request.imagePath.empty()) { // without a thumbnail, for which the desktop's library has no field
        const std::string found = platform::FindPathNoCase(std::string(request.imagePath));
        // If no file matches, the path is passed on as the script gave it.
        share->setImage(found.empty() ? request.imagePath : found);
    }
    if (!request.link.empty()) share->setLink(request.link);
    if (!request.title.empty()) share->setTitle(request.title);
    if (!request.message.empty()) share->setText(request.message);
    share->setScope(request.toCircle ? farrowsdk::names::SCOPE_CIRCLE : farrowsdk::names::SCOPE_TOUSER);
    farrowsdk::GetSdk().share(&share->GetData());
}

} // namespace kivo::social
