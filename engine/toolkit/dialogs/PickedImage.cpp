#include "engine/toolkit/dialogs/PickedImage.h"

#include "engine/common/WholeFile.h"
#include "engine/filesystem/PathRules.h"
#include "engine/kvimage/Photo.h"

#include <algorithm>
#include <filesystem>

namespace kivo::toolkit {

namespace {

using image::ImageFileType;
using image::Photo;
using platform::Size;

struct Format {
    ImageFileType type;
    const char *extension;
};

Format FindFormat(int number) {
    switch (number) {
    case 1:
        return {ImageFileType::BMP, "bmp"};
    case 2:
        return {ImageFileType::JPG, "jpg"};
    case 4:
        return {ImageFileType::TGA, "tga"};
    default:
        return {ImageFileType::PNG, "png"};
    }
}

// Returns length * numerator / denominator. The result must fit an int, as the side of an image does.
int Scale(int length, int numerator, int denominator) { return int(int64_t(length) * numerator / denominator); }

Size FitInto(Size picture, int longestSide) {
    const int longer = std::max(picture.width, picture.height), kept = std::clamp(longestSide, 0, longer);
    return {Scale(picture.width, kept, longer), Scale(picture.height, kept, longer)};
}

std::optional<CopyPlan> PlanCopy(Size picture, Size size) {
    constexpr int kMaxSide = 16384;
    if (std::min(size.width, size.height) < 1 || std::max(size.width, size.height) > kMaxSide) return {};
    const bool isWider = int64_t(picture.width) * size.height > int64_t(picture.height) * size.width;
    const Size crop = isWider ? Size{Scale(picture.height, size.width, size.height), picture.height}
                              : Size{picture.width, Scale(picture.width, size.height, size.width)};
    if (!crop.width || !crop.height) return {};
    return CopyPlan{crop, size};
}

// Names the copies after the image, with a _ for each character with which the game would not find them.
std::string NameCopies(const std::string &picture) {
    std::string name = std::filesystem::path(picture).stem().string();
    std::ranges::replace_if(
        name, [](char c) { return c == '\\' || filesystem::IsInvalidPathChar(c); }, '_');
    return name;
}

std::optional<Photo> Load(const std::string &path) {
    std::string file;
    return common::ReadWholeFile(path, file) ? Photo::Load(path, file) : std::nullopt;
}

} // namespace

std::optional<CopyPlans> PlanCopies(Size picture, const PickRequest &request) {
    const auto &options = request.options;
    const auto small = PlanCopy(picture, options ? Size{options->thumbWidth, options->thumbHeight} : request.small);
    const auto big = PlanCopy(picture, options ? FitInto(picture, options->maxLength) : request.big);
    if (!small || !big) return {};
    return CopyPlans{*small, *big};
}

void WriteCopies(const std::string &picture, const PickRequest &request, const std::string &folder, PickResult &result,
                 std::stop_token stop) {
    result.status = PickStatus::LoadFailed;
    const std::optional<Photo> photo = Load(picture);
    if (!photo) return;
    const Format format = FindFormat(request.options ? request.options->imageFormat : 0);
    const std::string name = folder + '/' + NameCopies(picture);
    result.smallPath = name + "_small." + format.extension;
    result.bigPath = name + "_big." + format.extension;

    result.status = PickStatus::ScalingFailed;
    const std::optional<CopyPlans> plans = PlanCopies({photo->GetWidth(), photo->GetHeight()}, request);
    if (!plans) return;
    const auto cut = [&](const CopyPlan &plan) -> std::optional<Photo> {
        if (stop.stop_requested()) return {};
        return photo->CutMiddle(plan.crop.width, plan.crop.height, plan.size.width, plan.size.height);
    };
    std::optional<Photo> small = cut(plans->small), big = cut(plans->big);
    if (!small || !big) return;

    result.status = PickStatus::Done;
    const auto save = [&](Photo &copy, const std::string &path) {
        const int quality = request.options ? request.options->quality : 0;
        const std::string file = stop.stop_requested() ? "" : std::move(copy).Save(format.type, quality);
        if (file.empty() || !common::WriteWholeFile(path, file.data(), file.size()))
            result.status = PickStatus::SavingFailed;
    };
    save(*small, result.smallPath);
    save(*big, result.bigPath);
}

} // namespace kivo::toolkit
