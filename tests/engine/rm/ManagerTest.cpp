/*
 * Checks what the resource manager creates, what it refuses and when it frees the memory of a
 * shadow, with a recording device in place of a real one. Most tests ask for a resource, look at
 * the returned pointer or its state, and then look for the expected message in the captured log.
 * The manager is one shared instance, while the fields of the device, such as failingCreation or
 * dynamicTexture, steer what the next calls get. The last test does without the fixture, because
 * there the manager has to outlive one device and then work with a second.
 */
#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/PixelFormats.h"
#include "tests/engine/rm/Support.h"

namespace kivo::rm {
namespace {

using image::PF_A8R8G8B8;
using image::PF_D24S8;

class Manager : public ResourceTest {
protected:
    std::shared_ptr<KVResource> Surface(uint32_t width, uint32_t height, image::PixelFormat format = PF_A8R8G8B8,
                                        uint32_t shadows = 1) {
        return manager.CreateResource(RenderSurfaceDesc{width, height, format}, {.shadows = shadows});
    }
};

TEST_F(Manager, RefusesResourcesWithoutAShadow) {
    EXPECT_EQ(MakeBuffer(4, {.shadows = 0}), nullptr);
    EXPECT_TRUE(log.Has("Resource needs at least one shadow!"));
}

TEST_F(Manager, WorksWithFewerShadowsIfCreationFails) {
    // The second creation is the shadow with index 1, so the log names that index and the buffer
    // goes on with fewer than the three shadows it asked for.
    device.failingCreation = 2;
    auto buffer = MakeBuffer(1, {.usage = ResourceUsage::Dynamic, .shadows = 3, .historyLimit = 6});
    ASSERT_TRUE(buffer);
    EXPECT_TRUE(log.Has("Create shadow index 1 of resource type 1 usage 3 failed"));
    // Each letter goes to the same offset and must be visible at once, whichever of the remaining
    // shadows takes the write.
    for (char letter : {'a', 'b', 'c'}) {
        Put(*buffer, 0, letter, {.history = true});
        EXPECT_EQ(Text(*buffer), std::string(1, letter));
    }
    // Now not even the first shadow can be made, so the caller gets null instead of a resource
    // without shadows.
    device.failingCreation = 1;
    EXPECT_EQ(MakeBuffer(1, {.shadows = 3}), nullptr);
    EXPECT_TRUE(log.Has("Failed to init resource type 1, usage 0"));
}

TEST_F(Manager, DeletesADrawnShadowAfterItsFrame) {
    // Clears what earlier tests left in the counters, so that the sizes below are those of this
    // buffer of 8 bytes alone.
    ResetResourceMemory();
    auto buffer = MakeBuffer(8);
    device.BeginRender();
    buffer->Commit();
    buffer.reset();
    // The last handle is gone, but the open frame still draws the shadow, so this call must leave
    // its 8 bytes in place.
    manager.ProcessDeletes();
    EXPECT_EQ(GetTotalResourceMemory(), 8u);
    device.EndRender();
    // By the start of the next frame, the one that drew the buffer has ended, and its memory must
    // be gone.
    device.BeginRender();
    EXPECT_EQ(GetTotalResourceMemory(), 0u);
    device.EndRender();
}

TEST_F(Manager, CreatesSurfacesForTextureLevels) {
    // The last argument makes the texture renderable. The plain texture further down lacks it and
    // is refused.
    auto texture = manager.CreateResource(TextureDesc{TextureType::Plain, 64, 32, 1, true, PF_A8R8G8B8, true});
    // Level 1 halves the width, so the surface is 64 / 2 = 32 wide.
    auto surface = manager.CreateTextureSurface(texture, 1, 0);
    ASSERT_TRUE(surface);
    EXPECT_EQ(surface->GetRenderSurfaceImpl()->GetWidth(), 32u);
    // The surface stands for a level of the texture, so committing it must commit the texture too.
    surface->Commit();
    EXPECT_EQ(texture->GetState(), ResourceState::Committed);
    // The command is empty, but the message shows that the update is refused because the surface
    // depends on the texture, not because of its content.
    surface->Update(UpdateTextureCommand::Create({}));
    EXPECT_TRUE(log.Has("Can't update resource depending on other resource(s)!"));

    // The widths 64, 32, 16, 8, 4, 2 and 1 are levels 0 to 6, so 7 is the first that does not
    // exist.
    EXPECT_EQ(manager.CreateTextureSurface(texture, 7, 0), nullptr);
    EXPECT_TRUE(log.Has("Mip level 7 exceeds texture total mipcount"));
    auto plain = manager.CreateResource(TextureDesc{TextureType::Plain, 64, 32, 1, false, PF_A8R8G8B8});
    EXPECT_EQ(manager.CreateTextureSurface(plain, 0, 0), nullptr);
    EXPECT_TRUE(log.Has("Only renderable texture can be used to create RenderSurface"));
    EXPECT_EQ(manager.CreateTextureSurface(surface, 0, 0), nullptr);
    EXPECT_TRUE(log.Has("TextureImpl can't be NULL to init render surface!"));
}

TEST_F(Manager, TargetsHaveTheSizeOfTheirSurfaces) {
    // The two sizes differ, so a width of 64 can only come from the color surface.
    auto color = Surface(64, 32), depth = Surface(16, 8, PF_D24S8);
    auto target = manager.CreateRenderTarget(color, depth, nullptr);
    ASSERT_TRUE(target);
    EXPECT_EQ(target->GetWidth(), 64u);
    target->Commit();
    EXPECT_EQ(depth->GetState(), ResourceState::Committed);
    // Without a color surface the depth surface gives the size, here a height of 8.
    EXPECT_EQ(manager.CreateRenderTarget(nullptr, depth, nullptr)->GetHeight(), 8u);
    EXPECT_EQ(manager.CreateRenderTarget(nullptr, nullptr, nullptr), nullptr);
    EXPECT_TRUE(log.Has("Failed to init RenderTarget with 0 color buffer(s), without depth buffer, without stencil "
                        "buffer."));

    // Being renderable is not enough: a target takes surfaces, not the texture itself.
    auto texture = manager.CreateResource(TextureDesc{TextureType::Plain, 64, 32, 1, false, PF_A8R8G8B8, true});
    EXPECT_EQ(manager.CreateRenderTarget(texture, depth, nullptr), nullptr);
    EXPECT_TRUE(log.Has("Only RENDER_SURFACE type resource can be used as RenderTarget's color buffer."));
    // A second shadow is only worth a message here, and the target is still created.
    EXPECT_TRUE(manager.CreateRenderTarget(Surface(4, 4, PF_A8R8G8B8, 2), nullptr, nullptr));
    EXPECT_TRUE(log.Has("Color RenderSurface with shadow count 2 more than 1"));
}

TEST_F(Manager, SystemSurfacesBelongToTheDevice) {
    EXPECT_EQ(manager.GetSystemColorSurface(), nullptr);
    tests::RecordingSurface own;
    own.Initialize(ResourceUsage::Default, RenderSurfaceDesc{8, 8, PF_A8R8G8B8});
    device.systemColorSurface = &own;
    EXPECT_EQ(manager.GetSystemColorSurface(), nullptr);
    EXPECT_TRUE(log.Has("System Color Surface must IsSystemProvided!"));
    { ResourceShadow borrowed(own); }
    EXPECT_TRUE(log.Has("Only system provided ResourceImpl can create ResourceShadow directly!"));
    // The refused shadow is already destroyed, and the surface is still Ready, so the shadow did
    // not release what it had borrowed.
    EXPECT_EQ(own.GetState(), ResourceState::Ready);
    own.systemProvided = true;
    EXPECT_EQ(manager.GetSystemColorSurface()->GetRenderSurfaceImpl(), &own);
    EXPECT_EQ(own.GetState(), ResourceState::Ready);
    // The test initialized this surface by hand, so it also releases it by hand.
    own.Release();
}

TEST_F(Manager, DynamicTexturesHaveTheFormatOfTheirProvider) {
    struct Player : dyntex::IDataProviderPBO {
        void GetTransform(float *) const override {}
        int32_t GetWidth() const override { return 320; }
        int32_t GetHeight() const override { return 240; }
        image::PixelFormat GetPixelFormat() const override { return format; }
        bool HasData() const override { return false; }
        void CopyTo(void *, int32_t) override {}
        int32_t GetDataSize() const override { return 320 * 240 * 4; }
        image::PixelFormat format = PF_A8R8G8B8;
    };
    // Bind accepts any provider, so the refusals below do not come from it.
    struct Screen : dyntex::IDynamicTexture {
        void Update() override {}
        bool Bind(const std::shared_ptr<dyntex::IDataProvider> &) override { return true; }
    };
    auto player = std::make_shared<Player>();
    EXPECT_EQ(manager.CreateDynamicTexture(player), nullptr); // the device has no dynamic texture
    auto screen = std::make_shared<Screen>();
    device.dynamicTexture = screen;
    auto texture = manager.CreateDynamicTexture(player);
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->GetTextureImpl()->GetWidth(), 320u);
    EXPECT_EQ(texture->GetTextureImpl()->GetDynamicTexture(), screen);

    device.dynamicTexture = screen; // it already has a provider
    EXPECT_EQ(manager.CreateDynamicTexture(player), nullptr);
    player->format = {};
    // A fresh screen without a provider leaves the empty pixel format as the reason for the
    // refusal.
    device.dynamicTexture = std::make_shared<Screen>();
    EXPECT_EQ(manager.CreateDynamicTexture(player), nullptr);
    EXPECT_TRUE(log.Has("Failed to init dynamic texture"));
}

TEST(ManagerWithoutDevice, CreatesNothingAndDeletesRemainingResources) {
    ResourceManager &manager = ResourceManager::Instance();
    std::shared_ptr<KVResource> left;
    {
        // The device ends with this scope, while one buffer is still held outside it and another
        // was dropped during a frame that is never reported as done.
        RecordingDevice device;
        device.finishesFrames = false;
        auto drawn = manager.CreateResource(VertexBufferDesc{4});
        left = manager.CreateResource(VertexBufferDesc{4});
        device.BeginRender();
        drawn->Commit();
        left->Commit();
        drawn.reset();
        device.EndRender(); // the frame never finishes
    }
    EXPECT_EQ(manager.CreateResource(VertexBufferDesc{4}), nullptr);
    EXPECT_EQ(manager.CreateRenderTarget(nullptr, nullptr, nullptr), nullptr);
    // No one reported the frame that drew this buffer, yet it is Ready, so the end of the device
    // also ends the commits that were still open.
    EXPECT_EQ(left->GetState(), ResourceState::Ready);
    ResetResourceMemory();
    // The same manager must work again as soon as another device exists.
    RecordingDevice next;
    EXPECT_TRUE(manager.CreateResource(VertexBufferDesc{4}));
}

} // namespace
} // namespace kivo::rm
