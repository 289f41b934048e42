#pragma once

#include "engine/toolkit/KivoWindow.h"
#include "platform/Window.h"

#include <optional>
#include <stop_token>

// Creates two copies of an image that the user has chosen. Thread-safe.

namespace kivo::toolkit {

enum class PickStatus { Done, LoadFailed, Cancelled, ScalingFailed, SavingFailed }; // scripts know the numbers

struct PickRequest {
    platform::Size small, big;
    std::optional<PickImageOptions> options; // used instead of the sizes; without options, the copies are PNG files
};

struct PickResult {
    PickStatus status = PickStatus::Done;
    std::string smallPath, bigPath;
};

// How to make a copy: the middle of the image, with the size `crop` and the proportions of the copy, is scaled to
// `size`.
struct CopyPlan {
    platform::Size crop, size;
    bool operator==(const CopyPlan &) const = default;
};
struct CopyPlans {
    CopyPlan small, big;
};
// Empty if a side of a copy or of its crop would be below one pixel, or if a side of a copy would be above 16384.
std::optional<CopyPlans> PlanCopies(platform::Size picture, const PickRequest &request);

// Writes the copies to the folder. They are named after the image, as far as the names of resources allow. If the image
// cannot be loaded, the paths in `result` do not change.
void WriteCopies(const std::string &picture, const PickRequest &request, const std::string &folder, PickResult &result,
                 std::stop_token stop = {});

} // namespace kivo::toolkit
