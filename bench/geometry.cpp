// The vertex pools on the real driver. Filling the dynamic pool is compared with memcpy and with a hand-written upload
// of the same bytes. For a static pool, this measures the cost of a frame in which nothing changes.

#include "engine/gles2device/GLBindings.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "tests/support/headless/HeadlessDevice.h"

#include <benchmark/benchmark.h>

#include <cstring>
#include <ctime>

namespace {

using namespace kivo;
using namespace kivo::render;
using device::PrimitiveType;

constexpr uint32_t kQuads = 100000;
constexpr uint32_t kQuadsPerBuffer = 10000;
constexpr uint32_t kVertexBytes = 4 * 24, kIndexBytes = 6 * 2; // of a quad, in bytes

VertexBufferMgr &GetManager() {
    static const auto *gpu = new tests::HeadlessDevice;
    benchmark::DoNotOptimize(gpu);
    return VertexBufferMgr::Instance();
}

IVertexFormat &GetFormat() { return *GetManager().GetVertexFormat({device::GetPosColorTexStreamAssignment(), true}); }

template <class Work>
double MeasureSeconds(Work work) {
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// Uploads one kind of data as a program without an engine would: collects it in memory, and then copies it to its
// buffers.
class HandWritten {
public:
    HandWritten(gl::GLenum target, uint32_t quadBytes) : target_(target), memory_(size_t(kQuads) * quadBytes) {
        gl::glGenBuffers(gl::GLsizei(names_.size()), names_.data());
        for (gl::GLuint name : names_) {
            device::BindBuffer(target_, name);
            gl::glBufferData(target_, gl::GLsizeiptr(GetBufferSize()), nullptr, gl::GL_DYNAMIC_DRAW);
        }
    }
    ~HandWritten() { gl::glDeleteBuffers(gl::GLsizei(names_.size()), names_.data()); }

    std::byte *GetData() { return memory_.data(); }
    void Upload() {
        for (size_t i = 0; i < names_.size(); ++i) {
            device::BindBuffer(target_, names_[i]);
            gl::glBufferSubData(target_, 0, gl::GLsizeiptr(GetBufferSize()), GetData() + i * GetBufferSize());
        }
    }

private:
    size_t GetBufferSize() const { return memory_.size() / names_.size(); }

    const gl::GLenum target_;
    std::vector<std::byte> memory_;
    std::array<gl::GLuint, kQuads / kQuadsPerBuffer> names_;
};

// Both run in turns. "ratio" is the median of the pool's time divided by the peer's. The argument is the number of
// quads in a draw call.
void FillDynamicPool(benchmark::State &state) {
    const auto batch = uint32_t(state.range(0));
    IVertexFormat &format = GetFormat();
    IVertexPoolDynamic &pool =
        *GetManager().CreateDynamicVertexPool(kQuadsPerBuffer * kVertexBytes, kQuadsPerBuffer * 6, "bench");
    HandWritten vertices(gl::GL_ARRAY_BUFFER, kVertexBytes), indices(gl::GL_ELEMENT_ARRAY_BUFFER, kIndexBytes);
    const std::vector<std::byte> source(size_t(kQuads) * kVertexBytes, std::byte(1));
    auto fill = [&](uint32_t quad, void *toVertices, void *toIndices) {
        std::memcpy(toVertices, &source[quad * kVertexBytes], batch * kVertexBytes);
        std::memcpy(toIndices, &source[quad * kIndexBytes], batch * kIndexBytes);
    };

    std::vector<double> ratios;
    for (auto _ : state) {
        const double ours = MeasureSeconds([&] {
            GetManager().BeginFrame();
            for (uint32_t quad = 0; quad < kQuads; quad += batch) {
                const int32_t record = pool.AddDraw(4 * batch, 2 * batch, format, PrimitiveType::TriangleList);
                fill(quad, pool.GetVertexPointer(record), pool.GetIndexPointer(record));
            }
            GetManager().CommitAll();
        });
        const double peer = MeasureSeconds([&] {
            for (uint32_t quad = 0; quad < kQuads; quad += batch)
                fill(quad, vertices.GetData() + quad * kVertexBytes, indices.GetData() + quad * kIndexBytes);
            vertices.Upload();
            indices.Upload();
        });
        state.SetIterationTime(ours);
        ratios.push_back(ours / peer);
    }
    std::ranges::sort(ratios);
    state.counters["ratio"] = ratios[ratios.size() / 2];
    pool.Release();
}
BENCHMARK(FillDynamicPool)->Arg(1)->Arg(10)->Arg(1000)->UseManualTime()->Unit(benchmark::kMillisecond);

IVertexPool &MakeStaticPool(int64_t blocks) {
    static const std::byte vertices[kVertexBytes]{};
    static const uint16_t indices[6]{};
    IVertexPool &pool = *GetManager().CreateVertexPool(&GetFormat(), PrimitiveType::TriangleList, {}, "bench");
    for (int64_t i = 0; i < blocks; ++i) {
        const int32_t block = pool.AddGeometry(4, 2);
        pool.SetStreamData(block, 0, vertices);
        pool.SetIndexData(block, indices, 0);
        pool.Place(block, BlockWhole);
    }
    pool.Commit();
    return pool;
}

void CommitUnchangedPool(benchmark::State &state) {
    IVertexPool &pool = MakeStaticPool(state.range(0));
    for (auto _ : state) pool.Commit();
    pool.Release();
}
BENCHMARK(CommitUnchangedPool)->Arg(10)->Arg(100000);

} // namespace
