#pragma once

#include "engine/toolkit/KivoWindow.h"
#include "platform/Window.h"

#include <optional>
#include <stop_token>

// The two copies that are made of a picture which the user has picked. Any thread.

namespace kivo::toolkit {

enum class PickStatus { Done, LoadFailed, Cancelled, ScalingFailed, SavingFailed }; // scripts know the numbers

struct PickRequest {
    platform::Size small, big;
    std::optional<PickImageOptions> options; // in place of the sizes; without them the copies are PNG files
};

struct PickResult {
    PickStatus status = PickStatus::Done;
    std::string smallPath, bigPath;
};

// So much of the picture's middle, which has the copy's proportions, is scaled to the copy's size.
struct CopyPlan {
    platform::Size crop, size;
    bool operator==(const CopyPlan &) const = default;
};
struct CopyPlans {
    CopyPlan small, big;
};
// Nothing when a side of a copy or of its crop would be below one pixel, or a side of a copy above 16384.
std::optional<CopyPlans> PlanCopies(platform::Size picture, const PickRequest &request);

// Into the folder, named after the picture as far as a resource may be. The result's paths stay as they are when the
// picture cannot be loaded.
void WriteCopies(const std::string &picture, const PickRequest &request, const std::string &folder, PickResult &result,
                 std::stop_token stop = {});

} // namespace kivo::toolkit
