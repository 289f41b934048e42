#include "engine/kvdyntex/DynTexLog.h"
#include "engine/kvdyntex/DynamicTextureGLPBO.h"
#include "engine/kvimage/PixelFormats.h"
#include "tests/engine/gl/MainContext.h"

#include <cstring>

namespace kivo::dyntex {
namespace {

using namespace gl;

// A video with frames of one color each.
class FakeVideo final : public IDataProviderPBO {
public:
    FakeVideo(int32_t width, int32_t height) : width_(width), height_(height) {}

    void Show(int32_t width, int32_t height, uint8_t color) {
        width_ = width;
        height_ = height;
        colour_ = color;
        hasData = true;
    }

    void GetTransform(float *) const override {}
    int32_t GetWidth() const override { return width_; }
    int32_t GetHeight() const override { return height_; }
    image::PixelFormat GetPixelFormat() const override { return format; }
    bool HasData() const override { return hasData; }
    void CopyTo(void *destination, int32_t size) override {
        std::memset(destination, colour_, size_t(size));
        ++copies;
    }
    uint64_t GetFrameSerial() const override { return serial; }
    int32_t GetDataSize() const override { return int32_t(format.GetDataSize(uint32_t(width_), uint32_t(height_), 0)); }

    image::PixelFormat format = image::PF_A8R8G8B8;
    bool hasData = false;
    uint64_t serial = 0;
    int copies = 0;

private:
    int32_t width_, height_;
    uint8_t colour_ = 0;
};

struct Lines final : common::LogInterface {
    void Error(const char *line) override { text = line; }
    void Warning(const char *) override {}
    void Log(int, const char *) override {}
    std::string text;
};

class DynamicTexture : public MainContext {
protected:
    DynamicTexture() { g_log.Install(lines); }
    ~DynamicTexture() override { g_log.Install(nullptr); }

    // Returns the content of the texture, which has `size` bytes.
    std::vector<uint8_t> Bytes(const IDynamicTexture &texture, size_t size) {
        std::vector<uint8_t> bytes(size, 0x55);
        GLTexture shown = static_cast<const IDynamicTextureGL &>(texture).GetTexture();
        glBindTexture(shown.target, shown.name);
        glPixelStorei(GL_PACK_ALIGNMENT, 1);
        const GLenum format = size % 4 ? GL_BGR : GL_BGRA;
        glGetTexImage(shown.target, 0, format, GL_UNSIGNED_BYTE, bytes.data());
        glBindTexture(shown.target, 0);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        return bytes;
    }

    std::shared_ptr<Lines> lines = std::make_shared<Lines>();
};

TEST_F(DynamicTexture, ShowsEachFrameTwoUpdatesLater) {
    auto texture = CreateDynamicTextureGLPBO();
    ASSERT_TRUE(texture);
    auto video = std::make_shared<FakeVideo>(4, 2);
    ASSERT_TRUE(texture->SetDataProvider(video));
    EXPECT_FALSE(texture->SetDataProvider(video));
    const uint8_t shown[] = {0, 0, 1, 2, 3}; // black until the first frame is there
    for (uint8_t i = 0; i < 5; ++i) {
        video->Show(4, 2, uint8_t(i + 1));
        texture->Update();
        EXPECT_EQ(Bytes(*texture, 32), std::vector<uint8_t>(32, shown[i])) << int(i);
    }
    video->hasData = false;
    texture->Update();
    EXPECT_EQ(Bytes(*texture, 32)[0], 3);
}

TEST_F(DynamicTexture, CopiesANumberedFrameOnceAndShowsItImmediately) {
    auto texture = CreateDynamicTextureGLPBO();
    auto video = std::make_shared<FakeVideo>(4, 2);
    ASSERT_TRUE(texture->SetDataProvider(video));
    for (uint8_t frame = 1; frame <= 3; ++frame) {
        video->Show(4, 2, frame);
        video->serial = frame;
        for (int i = 0; i < 3; ++i) {
            texture->Update();
            EXPECT_EQ(Bytes(*texture, 32), std::vector<uint8_t>(32, frame));
        }
    }
    EXPECT_EQ(video->copies, 3);
}

TEST_F(DynamicTexture, FollowsTheSizeOfTheFrames) {
    auto texture = CreateDynamicTextureGLPBO();
    auto video = std::make_shared<FakeVideo>(4, 2);
    video->format = image::PF_R8G8B8;
    ASSERT_TRUE(texture->SetDataProvider(video));
    video->Show(3, 3, 9); // rows of 9 bytes
    for (int i = 0; i < 3; ++i) texture->Update();
    EXPECT_EQ(Bytes(*texture, 27), std::vector<uint8_t>(27, 9));
}

TEST_F(DynamicTexture, RefusesUnsupportedProviders) {
    struct OtherDevice final : IDataProviderDX9 {
        void GetTransform(float *) const override {}
        int32_t GetWidth() const override { return 4; }
        int32_t GetHeight() const override { return 4; }
        image::PixelFormat GetPixelFormat() const override { return image::PF_A8R8G8B8; }
        bool HasData() const override { return true; }
        void CopyTo(void *, int32_t, int32_t, int32_t) override {}
    };
    auto texture = CreateDynamicTextureGLPBO();
    EXPECT_FALSE(texture->SetDataProvider(std::make_shared<OtherDevice>()));
    EXPECT_NE(lines->text.find("Must bind to IDataProviderPBO type"), std::string::npos);
    auto video = std::make_shared<FakeVideo>(4, 4);
    video->format = image::PF_DXT1;
    EXPECT_FALSE(texture->SetDataProvider(video));
    EXPECT_NE(lines->text.find("Failed to convert DXT1 to GL Format"), std::string::npos);
    texture->Update();
}

TEST_F(DynamicTexture, NeedsOpenGL) {
    manager_.DestroyAllContexts();
    EXPECT_EQ(CreateDynamicTextureGLPBO(), nullptr);
    EXPECT_EQ(lines->text, "CreateDynamicTextureGLPBO: Current gl interface is NONE.");
}

} // namespace
} // namespace kivo::dyntex
