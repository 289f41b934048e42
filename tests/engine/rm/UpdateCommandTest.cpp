/*
 * Checks that update commands bring the right bytes to the right place, and that commands which do
 * not fit are refused. A test builds a command, either around a pointer or with a copy of the
 * data, hands it to a resource and compares what the recording buffer or texture noted. A refused
 * update leaves no write behind, and mostly a message in the log. The last tests check the sizes
 * computed for texture levels, and how neighboring ranges are joined.
 */
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/VolumeData.h"
#include "tests/engine/rm/Support.h"

namespace kivo::rm {
namespace {

using image::PF_A8R8G8B8;

class UpdateCommand : public ResourceTest {
protected:
    std::shared_ptr<image::SurfaceData> Picture(uint32_t width, uint32_t height,
                                                image::PixelFormat format = PF_A8R8G8B8) {
        return image::SurfaceDataBitmap::Create(width, height, format, 0);
    }
    // The cast holds because the recording device makes these textures. The list is a copy, so
    // later writes do not change it.
    static std::vector<std::string> Writes(KVResource &texture) {
        return static_cast<RecordingTexture *>(texture.GetTextureImpl())->writes;
    }
};

TEST_F(UpdateCommand, OnlyTheFirstRangeOfABatchDiscards) {
    // An empty batch writes nothing. In the third case the first range has no data and is skipped,
    // and the discard goes with it: the second range is still written without one.
    struct Case {
        std::vector<BufferRange> ranges;
        std::vector<std::string> writes;
    } cases[] = {
        {{}, {}},
        {{{0, 1, "a"}, {2, 1, "b"}}, {"0+1 discard", "2+1"}},
        {{{0, 1, nullptr}, {2, 1, "b"}}, {"2+1"}},
    };
    for (const Case &test : cases) {
        auto buffer = MakeBuffer(4);
        buffer->Update(BatchUpdateVertexBufferCommand::CreateCopy(test.ranges), {.discard = true});
        EXPECT_EQ(Bytes(*buffer).writes, test.writes);
    }
}

TEST_F(UpdateCommand, KeepsAReferenceToItsData) {
    auto block = std::make_shared<char>('x');
    std::weak_ptr<char> watch = block;
    // Create does not copy the bytes. The last argument shares ownership of them, so they live as
    // long as the command.
    auto command = UpdateVertexBufferCommand::Create(0, 1, block.get(), block);
    block.reset();
    EXPECT_FALSE(watch.expired());
    auto buffer = MakeBuffer(1);
    buffer->Update(command);
    EXPECT_EQ(Text(*buffer), "x");
    // The buffer has not kept the command, so the data must go together with this last reference.
    command.reset();
    EXPECT_TRUE(watch.expired());
}

TEST_F(UpdateCommand, RefusesAnotherTypeOfResource) {
    auto buffer = MakeBuffer(1);
    buffer->Update(UpdateIndexBufferCommand::CreateCopy(0, 1, "x"));
    // The byte must still be zero, which Text shows as a dot.
    EXPECT_EQ(Text(*buffer), ".");
    EXPECT_TRUE(log.Has("An update for resource type 2 was given to type 1"));
}

TEST_F(UpdateCommand, RefusesDataThatDoesNotFitTheTexture) {
    // Its levels are 16x8, 8x4, 4x2, 2x1 and 1x1. A 4x4 picture at 12,4 just fits level 0 and at
    // 4,0 just fits level 1, but it is too high for level 2, and level 5 does not exist. At x = 13
    // it would end at 17, and 0xFFFFFFFE + 4 would wrap to 2 in 32 bits.
    const TextureDesc kPlain{TextureType::Plain, 16, 8, 1, true, PF_A8R8G8B8};
    const TextureDesc kCube{TextureType::Cube, 4, 4, 1, false, PF_A8R8G8B8};
    // Three layers make z = 2 the last valid index, just as 5 is the last of the six faces of the
    // cube.
    const TextureDesc kArray{TextureType::Array, 4, 4, 3, false, PF_A8R8G8B8};
    // Size and format match the picture, so being renderable is the only reason left to refuse it.
    // The packed texture below has a matching size too and is refused for its format.
    const TextureDesc kTarget{TextureType::Plain, 4, 4, 1, false, PF_A8R8G8B8, true};
    const TextureDesc kPacked{TextureType::Plain, 4, 4, 1, false, image::PF_DXT1};
    auto small = Picture(4, 4);
    auto other = Picture(4, 4, image::PF_R5G6B5);
    // A null write means that nothing may be recorded, and a null message that the log is not
    // checked.
    struct Case {
        const TextureDesc *texture;
        TextureUpdate update;
        const char *write;
        const char *message;
    } cases[] = {
        {&kPlain, {.x = 12, .y = 4, .surface = small.get()}, "2D level 0 at 12,4: 4x4", nullptr},
        {&kPlain, {.level = 1, .x = 4, .surface = small.get()}, "2D level 1 at 4,0: 4x4", nullptr},
        {&kPlain, {.x = 13, .surface = small.get()}, nullptr, "TextureImpl::Update: 2D bounds exceeds!"},
        {&kPlain, {.x = 0xFFFFFFFE, .surface = small.get()}, nullptr, "TextureImpl::Update: 2D bounds exceeds!"},
        {&kPlain, {.level = 2, .surface = small.get()}, nullptr, "TextureImpl::Update: 2D bounds exceeds!"},
        {&kPlain, {.level = 5, .surface = small.get()}, nullptr, "TextureImpl::Update: Mipcount exceeds texture mip"},
        {&kPlain, {.surface = other.get()}, nullptr, "TextureImpl::Update: 2D format mismatch!"},
        {&kPlain, {}, nullptr, "TextureImpl::Update: Texture Type Mismatch"},
        {&kPlain,
         {.type = TextureType::Cube, .surface = small.get()},
         nullptr,
         "TextureImpl::Update: Texture Type Mismatch"},
        {&kCube, {.type = TextureType::Cube, .face = 5, .surface = small.get()}, "cube level 0 at 0,0,5: 4x4", nullptr},
        {&kCube,
         {.type = TextureType::Cube, .face = 6, .surface = small.get()},
         nullptr,
         "TextureImpl::Update: face bounds exceeds!"},
        {&kArray, {.type = TextureType::Array, .z = 2, .surface = small.get()}, "array level 0 at 0,0,2: 4x4", nullptr},
        {&kArray,
         {.type = TextureType::Array, .z = 3, .surface = small.get()},
         nullptr,
         "TextureImpl::Update: 2D array index exceeds!"},
        {&kTarget, {.surface = small.get()}, nullptr, "Renderalbe texture cannot be updated!"},
        {&kPacked, {.surface = small.get()}, nullptr, "TextureImpl::Update: cannot update compress format"},
    };
    for (const Case &test : cases) {
        // A log for each case, so that a message from an earlier case cannot pass for this one.
        tests::CapturedLog lines;
        auto texture = manager.CreateResource(*test.texture);
        texture->Update(UpdateTextureCommand::Create(test.update));
        EXPECT_EQ(Writes(*texture), test.write ? std::vector<std::string>{test.write} : std::vector<std::string>());
        EXPECT_TRUE(!test.message || lines.Has(test.message)) << test.message;
    }
}

TEST_F(UpdateCommand, WritesRegionsOfVolumes) {
    auto volume = manager.CreateResource(TextureDesc{TextureType::Volume, 4, 4, 4, true, PF_A8R8G8B8});
    // Holds 2x2x2 pixels of 4 bytes, 32 bytes in all.
    auto data = image::VolumeData::Create(image::SharedBytes(new uint8_t[2 * 2 * 2 * 4]()), 0, PF_A8R8G8B8, 2, 2, 2, 0);
    auto write = [&](uint32_t level, uint32_t z) {
        TextureUpdate update{.type = TextureType::Volume, .level = level, .z = z, .volume = data.get()};
        volume->Update(UpdateTextureCommand::CreateCopy(update));
    };
    // Level 0 is 4 deep, so two slices from z = 2 just fit. Level 1 is 2 deep: they fit from z =
    // 0, but from z = 1 they would end at 3, so the third write is refused.
    write(0, 2);
    write(1, 0);
    write(1, 1);
    EXPECT_THAT(Writes(*volume), ElementsAre("3D level 0 at 0,0,2: 2x2", "3D level 1 at 0,0,0: 2x2"));
    EXPECT_TRUE(log.Has("TextureImpl::Update: 3D bounds exceeds!"));
}

TEST_F(UpdateCommand, CopiesImagesWithPaddedRows) {
    auto picture = image::SurfaceDataBitmap::Create(3, 2, image::PF_R8G8B8, 3); // rows of 16 bytes
    // This fills the padding with 7 as well, so only the number of bytes can show later whether it
    // was left out.
    std::fill_n(picture->GetData(), picture->GetSize(), uint8_t(7));
    auto texture = manager.CreateResource(TextureDesc{TextureType::Plain, 3, 2, 1, false, image::PF_R8G8B8});
    auto command = UpdateTextureCommand::CreateCopy({.surface = picture.get()});
    // The command has its own copy, so the picture can go before the update.
    picture.reset();
    texture->Update(command);
    auto &target = static_cast<RecordingTexture &>(*texture->GetTextureImpl());
    // Two rows of 3 pixels with 3 bytes each, 18 bytes instead of the 32 in the picture.
    EXPECT_EQ(target.lastBytes, std::vector<uint8_t>(2 * 9, 7));
}

TEST_F(UpdateCommand, LevelsHaveAtLeastOnePixel) {
    auto texture = manager.CreateResource(TextureDesc{TextureType::Plain, 16, 4, 1, true, PF_A8R8G8B8});
    TextureImpl &impl = *texture->GetTextureImpl();
    EXPECT_EQ(impl.GetLevelWidth(3), 2u);
    // 4 >> 3 would be 0, which is raised to 1.
    EXPECT_EQ(impl.GetLevelHeight(3), 1u);
    // The levels are 16x4, 8x2, 4x1, 2x1 and 1x1, 87 pixels of 4 bytes. Without the minimum of one
    // pixel, the last two would count as nothing.
    EXPECT_EQ(impl.GetSize(), (16 * 4 + 8 * 2 + 4 + 2 + 1) * 4u);
}

TEST_F(UpdateCommand, TextureSizeIncludesAllLevelsAndFaces) {
    // One 4x4 image with its levels has 16 + 4 + 1 = 21 pixels, or 84 bytes. An array keeps all
    // its layers on each level, while a volume also halves its depth, which gives 64 + 8 + 1
    // pixels.
    const struct {
        TextureType type;
        uint32_t depth, size;
    } cases[] = {{TextureType::Plain, 1, 84},
                 {TextureType::Cube, 1, 6 * 84},
                 {TextureType::Array, 5, 5 * 84},
                 {TextureType::Volume, 4, (4 * 16 + 2 * 4 + 1) * 4}};
    for (auto [type, depth, size] : cases) {
        auto texture = manager.CreateResource(TextureDesc{type, 4, 4, depth, true, PF_A8R8G8B8});
        EXPECT_EQ(texture->GetTextureImpl()->GetSize(), size) << int(type);
        // Only the current texture may count, so the one from the previous turn must have been
        // taken off when it was dropped.
        EXPECT_EQ(GetResourceMemory(ResourceType::Texture), size);
    }
}

TEST(CoalesceRanges, JoinsAdjacentRangesWithAdjacentData) {
    const char data[64] = {};
    // The input is out of order on purpose. Offsets 0, 4 and 8 join to 12 bytes. The range at 12
    // follows them in the buffer, but its data is at 40 instead of 12, so it starts a new one. The
    // range at 14 lies inside that one with matching data, 40 + 2 = 42, and adds nothing to its
    // size.
    std::vector<BufferRange> ranges = {
        {8, 4, data + 8}, {0, 4, data}, {4, 4, data + 4}, {12, 4, data + 40}, {14, 1, data + 42}};
    CoalesceRanges(ranges);
    ASSERT_EQ(ranges.size(), 2u);
    EXPECT_EQ(ranges[0].size, 12u);
    EXPECT_EQ(ranges[1].offset, 12u);
    EXPECT_EQ(ranges[1].size, 4u);
}

} // namespace
} // namespace kivo::rm
