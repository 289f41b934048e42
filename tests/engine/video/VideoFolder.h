#pragma once

#include "engine/common/log/LibraryMessages.h"
#include "engine/video/VideoLog.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"
#include "tests/support/VideoFiles.h"

#include <gmock/gmock.h>

namespace kivo::tests {

// A temporary folder for videos, and the log of the video code.
class VideoFolder : public testing::Test {
protected:
    VideoFolder() { media::g_log.Install(std::make_shared<common::LibraryMessages<>>()); }

    TempFolder folder;
    CapturedLog log;
};

} // namespace kivo::tests
