#pragma once

#include "engine/common/log/LibraryMessages.h"
#include "engine/video/VideoLog.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"
#include "tests/support/VideoFiles.h"

#include <gmock/gmock.h>

namespace kivo::tests {

// A folder for clips, and what the video code logs.
class VideoFolder : public testing::Test {
protected:
    VideoFolder() { media::g_log.Install(std::make_shared<common::LibraryMessages<>>()); }

    TempFolder folder;
    CapturedLog log;
};

} // namespace kivo::tests
