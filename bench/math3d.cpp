// Matrix products and point transforms, compared with the SIMD code of GLM.

#define GLM_FORCE_INTRINSICS
#define GLM_FORCE_DEFAULT_ALIGNED_GENTYPES
#include <glm/glm.hpp>
#include <glm/gtc/type_aligned.hpp>

#include "engine/math3d/Matrix.h"

#include <benchmark/benchmark.h>

#include <vector>

#if GLM_CONFIG_ALIGNED_GENTYPES != GLM_ENABLE
#error "GLM left its SIMD paths out"
#endif

namespace {

// Times 4x4 matrix products and transforms of points, once with the engine's functions and once
// with GLM's. Value fills the matrices of the products and the points of both sides with the same
// numbers, and the results are given in items per second. The points take 12 KiB; the 64 matrices
// of a product benchmark and their results take 4 KiB each.
constexpr size_t kCount = 1024; // fits into the L1 cache, so that this measures arithmetic

using kivo::math3d::Matrix;
using kivo::math3d::Vector3;

// Goes from -0.4 to 0.56 in steps of 0.01 and starts again after 97 values.
float Value(size_t i) { return float(i % 97) * 0.01f - 0.4f; }

void KivoProduct(benchmark::State &state) {
    std::vector<Matrix> matrices(64);
    for (size_t i = 0; i < matrices.size(); ++i) {
        for (size_t j = 0; j < 16; ++j) matrices[i].m[j / 4][j % 4] = Value(i + j);
    }
    std::vector<Matrix> out(matrices.size());
    for (auto _ : state) {
        // Pairs each matrix with its mirror image in the list, 0 with 63 and 1 with 62. As the
        // number is even, none is multiplied by itself.
        for (size_t i = 0; i < out.size(); ++i) Multiply(matrices[i], matrices[out.size() - 1 - i], out[i]);
        // This and the next line make the compiler treat the results as used, so that it cannot
        // drop the loop.
        benchmark::DoNotOptimize(out.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * int64_t(out.size()));
}
BENCHMARK(KivoProduct);

void GlmProduct(benchmark::State &state) {
    std::vector<glm::mat4> matrices(64);
    for (size_t i = 0; i < matrices.size(); ++i) {
        // GLM's first index is the column, but the numbers lie in memory in the same order as in
        // KivoProduct.
        for (int j = 0; j < 16; ++j) matrices[i][j / 4][j % 4] = Value(i + size_t(j));
    }
    std::vector<glm::mat4> out(matrices.size());
    for (auto _ : state) {
        for (size_t i = 0; i < out.size(); ++i) out[i] = matrices[i] * matrices[out.size() - 1 - i];
        benchmark::DoNotOptimize(out.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * int64_t(out.size()));
}
BENCHMARK(GlmProduct);

void KivoTransform(benchmark::State &state) {
    // The axis has length 1, since 0.36 + 0.64 = 1. The points are transformed in place again and
    // again, and a rotation keeps them from growing.
    Matrix matrix = Matrix::MakeRotation({0.6f, 0, 0.8f}, 0.3f);
    std::vector<Vector3> points(kCount);
    for (size_t i = 0; i < kCount; ++i) points[i] = {Value(i), Value(i + 1), Value(i + 2)};
    for (auto _ : state) {
        for (Vector3 &point : points) TransformPointAffine(point, matrix);
        benchmark::DoNotOptimize(points.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * int64_t(kCount));
}
BENCHMARK(KivoTransform);

void GlmTransform(benchmark::State &state) {
    glm::mat4 matrix(1);
    // Adds a tenth of x to y. As x stays the same, y grows only by a constant step per round.
    matrix[0][1] = 0.1f;
    // Packed points take 12 bytes; with the aligned types chosen above, a plain glm::vec3 would
    // take 16.
    std::vector<glm::packed_vec3> points(kCount);
    for (size_t i = 0; i < kCount; ++i) points[i] = {Value(i), Value(i + 1), Value(i + 2)};
    for (auto _ : state) {
        for (glm::packed_vec3 &point : points) point = matrix * glm::vec4(point.x, point.y, point.z, 1);
        benchmark::DoNotOptimize(points.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * int64_t(kCount));
}
BENCHMARK(GlmTransform);

} // namespace
