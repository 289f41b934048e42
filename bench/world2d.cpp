// The 2D world, from the tree's update to the filled pool, beside hand-written loops that write the same vertices.

#include "engine/world2d/draw/Vertex2D.h"
#include "tests/engine/world2d/World2DRig.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using namespace kivo::world2d;

constexpr int kImages = 10000;
constexpr int kSide = 512;

// Within the window.
math3d::Vector3 GetPlace(int index, int frame) {
    return {float(index & 255) + float(frame & 63), float(index >> 5), 0};
}

void WriteIndices(uint16_t *out, int quad) {
    const auto first = uint16_t(4 * quad);
    for (int corner : {0, 3, 1, 3, 2, 1}) *out++ = uint16_t(first + corner);
}

void MovingImages(benchmark::State &state) {
    World2DRig rig(kSide, kSide);
    std::vector<SpaceObject2D *> images;
    for (int i = 0; i < kImages; ++i) {
        images.push_back(&rig.AddImage(i % 2 ? "dots.txg|r" : "dots.txg|g"));
        images.back()->RotateTo(float(i));
    }
    int frame = 0;
    for (auto _ : state) {
        ++frame;
        for (int i = 0; i < kImages; ++i) images[i]->SetPosition(GetPlace(i, frame));
        rig.Queue();
    }
}
BENCHMARK(MovingImages);

void MovingImages_loop(benchmark::State &state) {
    struct Image {
        math3d::Vector3 position, x, y;
        math3d::Rect corners, uv;
        uint32_t colors[4];
    };
    std::vector<Image> images(kImages, {{}, {0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0}, {0, 0, 1, 1}, {0, 0, 0.5f, 0.5f}, {}});
    std::vector<Vertex2D> vertices(4 * kImages);
    std::vector<uint16_t> indices(6 * kImages);
    int frame = 0;
    for (auto _ : state) {
        ++frame;
        for (int i = 0; i < kImages; ++i) images[i].position = GetPlace(i, frame);
        benchmark::ClobberMemory();
        for (int i = 0; i < kImages; ++i) {
            const auto &[position, x, y, at, uv, colors] = images[i];
            Vertex2D *out = &vertices[4 * i];
            out[0] = {position + x * at.left + y * at.top, colors[0], uv.left, uv.top};
            out[1] = {position + x * at.left + y * at.bottom, colors[1], uv.left, uv.bottom};
            out[2] = {position + x * at.right + y * at.bottom, colors[2], uv.right, uv.bottom};
            out[3] = {position + x * at.right + y * at.top, colors[3], uv.right, uv.top};
            WriteIndices(&indices[6 * i], i);
        }
        benchmark::DoNotOptimize(vertices.data());
        benchmark::DoNotOptimize(indices.data());
    }
}
BENCHMARK(MovingImages_loop);

} // namespace
