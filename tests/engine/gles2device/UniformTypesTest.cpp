#include "engine/gles2device/UniformTypes.h"

#include "tests/support/CapturedLog.h"

#include <gtest/gtest.h>

using namespace kivo;

TEST(UniformTypes, LogsUnsupportedTypes) {
    constexpr gl::GLenum kFloat = 0x1406, kDouble = 0x140A;
    tests::CapturedLog log;
    EXPECT_NE(device::FindUniformType(kFloat), nullptr);
    EXPECT_TRUE(log.Lines().empty());
    EXPECT_EQ(device::FindUniformType(kDouble), nullptr);
    EXPECT_TRUE(log.Has("Unknwon gl type 5130"));
}
