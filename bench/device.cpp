// What the device layer adds to a draw call, on a device that does nothing. The peers do the least that any such layer
// has to do.

#include "engine/kvimage/PixelFormats.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "tests/support/device/RecordingDevice.h"

#include <benchmark/benchmark.h>

#include <mutex>

namespace kivo {
namespace {

using device::DrawIndiceParam;

std::shared_ptr<rm::KVResource> Make(const rm::ResourceDesc &desc) {
    return rm::ResourceManager::Instance().CreateResource(desc);
}

struct Device : tests::RecordingDevice {
    using RecordingDevice::DrawIndice;
};

struct Scene {
    Device device;
    std::shared_ptr<rm::KVResource> textures[2] = {MakeTexture(), MakeTexture()};
    std::shared_ptr<device::DrawParam> param = MakeDraw();

    Scene() { device.recording = false; }

    static std::shared_ptr<rm::KVResource> MakeTexture() {
        return Make(rm::TextureDesc{rm::TextureType::Plain, 64, 64, 1, true, image::PF_A8R8G8B8});
    }
    static std::shared_ptr<device::DrawParam> MakeDraw() {
        auto draw = std::make_shared<DrawIndiceParam>();
        draw->slots = std::make_shared<device::BufferSlots>(*device::GetPosNormalSplitStreamAssignment());
        for (uint32_t stream = 0; stream < 2; ++stream)
            draw->slots->SetBuffer(stream, Make(rm::VertexBufferDesc{4096}));
        draw->indexBuffer = Make(rm::IndexBufferDesc{.size = 1024});
        return draw;
    }
};

// Commits a resource that has already been used in this frame.
void CommitAgain(benchmark::State &state) {
    tests::RecordingDevice device;
    auto buffer = Make(rm::VertexBufferDesc{64});
    buffer->Commit();
    for (auto _ : state) benchmark::DoNotOptimize(&buffer->Commit());
}
BENCHMARK(CommitAgain);

// Peer: the same check, under a lock that no other thread uses.
void LockAndCompare(benchmark::State &state) {
    std::mutex mutex;
    uint32_t committed = 7, frame = 7;
    for (auto _ : state) {
        std::lock_guard lock(mutex);
        benchmark::DoNotOptimize(committed == frame);
    }
}
BENCHMARK(LockAndCompare);

// A draw call with two vertex streams, indices and two textures.
void Draw(benchmark::State &state) {
    Scene scene;
    for (auto _ : state) {
        for (uint32_t unit = 0; unit < 2; ++unit) scene.device.SetTexture(unit, scene.textures[unit]);
        scene.device.Draw(scene.param);
    }
}
BENCHMARK(Draw);

// The same, but every resource is used for the first time in its frame.
void DrawInNewFrame(benchmark::State &state) {
    Scene scene;
    for (auto _ : state) {
        for (uint32_t unit = 0; unit < 2; ++unit) scene.device.SetTexture(unit, scene.textures[unit]);
        scene.device.Draw(scene.param);
        scene.device.EndRender();
    }
}
BENCHMARK(DrawInNewFrame);

// Peer: only the part of Draw that the back end does.
void BackEndOnly(benchmark::State &state) {
    Scene scene;
    const auto &param = static_cast<const DrawIndiceParam &>(*scene.param);
    for (auto _ : state) {
        for (uint32_t unit = 0; unit < 2; ++unit) scene.device.SetTexture(unit, scene.textures[unit]);
        scene.device.DrawIndice(param);
    }
}
BENCHMARK(BackEndOnly);

} // namespace
} // namespace kivo
