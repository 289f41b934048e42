#include "MainContext.h"

#include "engine/gl/StateTracking.h"

#include <gmock/gmock.h>

namespace kivo::gl {
namespace {

class StateTrackingTest : public MainContext {
protected:
    StateTrackingTest() { TakeLog(); }
    ~StateTrackingTest() override { EnableStateTracking(false); }

    GLStateCache &cache_ = *GLContextMgr::GetCurrentStateCache();
};

TEST_F(StateTrackingTest, RestoresTheDriversCommands) {
    auto *bindBuffer = glBindBuffer;
    auto *divisor = std::exchange(glVertexAttribDivisor, nullptr); // as on a driver without it
    EnableStateTracking(true);
    EXPECT_NE(glBindBuffer, bindBuffer);
    EXPECT_EQ(glVertexAttribDivisor, nullptr);
    EnableStateTracking(true);
    EnableStateTracking(false);
    EXPECT_EQ(glBindBuffer, bindBuffer);
    EXPECT_EQ(glVertexAttribDivisor, nullptr);
    glVertexAttribDivisor = divisor;
}

TEST_F(StateTrackingTest, ReadsExistingBindings) {
    GLuint texture = 0, array = 0, buffer = 0;
    glGenTextures(1, &texture);
    glGenVertexArrays(1, &array);
    glGenBuffers(1, &buffer);
    glActiveTexture(GL_TEXTURE3);
    glBindTexture(GL_TEXTURE_CUBE_MAP, texture);
    glBindVertexArray(array);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glEnableVertexAttribArray(2);
    glVertexAttribPointer(2, 3, GL_UNSIGNED_BYTE, GL_TRUE, 20, reinterpret_cast<void *>(8));
    EnableStateTracking(true);
    EXPECT_EQ(cache_.textureCube[3], texture);
    EXPECT_EQ(cache_.activeTexture, GLenum(GL_TEXTURE0));
    EXPECT_EQ(cache_.vertexArray, array);
    EXPECT_EQ(cache_.enabledAttribMask, 4u);
    const VertexAttribPointer &pointer = cache_.attribPointer[2];
    EXPECT_EQ(pointer.buffer, buffer);
    EXPECT_EQ(pointer.size, 3);
    EXPECT_EQ(pointer.type, GLenum(GL_UNSIGNED_BYTE));
    EXPECT_TRUE(pointer.normalized);
    EXPECT_EQ(pointer.stride, 20);
    EXPECT_EQ(pointer.pointer, reinterpret_cast<void *>(8));
}

TEST_F(StateTrackingTest, TracksEveryBinding) {
    EnableStateTracking(true);
    GLuint names[2];
    glGenFramebuffers(2, names);
    glBindFramebuffer(GL_FRAMEBUFFER, names[0]);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, names[1]);
    EXPECT_EQ(cache_.drawFramebuffer, names[0]);
    EXPECT_EQ(cache_.readFramebuffer, names[1]);
    glDeleteFramebuffers(2, names);
    EXPECT_EQ(cache_.drawFramebuffer, 0u);

    glGenBuffers(2, names);
    glBindBuffer(GL_UNIFORM_BUFFER, names[0]);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, names[1]);
    glBindBuffer(GL_ARRAY_BUFFER, names[1]);
    glVertexAttribPointer(1, 4, GL_FLOAT, GL_FALSE, 0, nullptr);
    glBindBuffer(GL_ARRAY_BUFFER, names[0]);
    EXPECT_EQ(cache_.uniformBuffer, names[0]);
    EXPECT_EQ(cache_.attribPointer[1].buffer, names[1]) << "what was bound when the pointer was set";
    glDeleteBuffers(2, names);
    EXPECT_EQ(cache_.uniformBuffer, 0u);
    EXPECT_EQ(cache_.attribPointer[1].buffer, 0u);

    glGenTextures(2, names);
    glActiveTexture(GL_TEXTURE2);
    glBindTexture(GL_TEXTURE_2D, names[0]);
    glBindTexture(GL_TEXTURE_2D_ARRAY, names[1]);
    EXPECT_EQ(cache_.texture2D[2], names[0]);
    EXPECT_EQ(cache_.texture2DArray[2], names[1]);
    glDeleteTextures(2, names);
    EXPECT_EQ(cache_.texture2D[2], 0u);

    glEnableVertexAttribArray(1);
    glVertexAttribDivisor(1, 5);
    EXPECT_TRUE(cache_.attribEnabled[1]);
    EXPECT_EQ(cache_.attribDivisor[1], 5u);
    glDisableVertexAttribArray(1);
    EXPECT_FALSE(cache_.attribEnabled[1]);
}

TEST_F(StateTrackingTest, RefusesUnitsAndAttributesThatTheDriverLacks) {
    EnableStateTracking(true);
    const GLenum beyond = GL_TEXTURE0 + static_cast<GLenum>(cache_.maxTextureUnits);
    glActiveTexture(beyond);
    glVertexAttribDivisor(static_cast<GLuint>(cache_.maxVertexAttribs), 1);
    EXPECT_EQ(cache_.activeTexture, GLenum(GL_TEXTURE0));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    EXPECT_EQ(TakeLog(), "error: ActiveTexture(" + std::to_string(beyond) + ") exceeds MaxTextureImageUnits " +
                             std::to_string(cache_.maxTextureUnits) + "\nerror: VertexAttribDivisor(" +
                             std::to_string(cache_.maxVertexAttribs) + ") exceeds MaxVertexAttribs " +
                             std::to_string(cache_.maxVertexAttribs) + "\n");
}

TEST_F(StateTrackingTest, LogsCallsOnRequest) {
    EnableStateTracking(true);
    SetCallTrace(true);
    glBindTexture(GL_TEXTURE_2D, 0);
    glBindTexture(0x9501, 0);
    SetCallTrace(false);
    glBindTexture(GL_TEXTURE_2D, 0);
    EXPECT_EQ(TakeLog(), "BindTexture(GL_TEXTURE_2D, 0)\nBindTexture((null), 0)\n");
}

} // namespace
} // namespace kivo::gl
