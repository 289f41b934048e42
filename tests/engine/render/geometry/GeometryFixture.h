/*
 * Gives geometry tests two fixtures: one records the calls that reach a device, the other draws
 * into a small window and returns its cells as letters. Grid and ToBytes turn a cell and a letter
 * into vertices, which MakeVertices and MakeIndices wrap as resources. A drawn frame has a fixed
 * order: BeginFrame, filling, CommitAll, drawing. The geometry managers are singletons that
 * outlive a test, so Managers empties them at its end.
 */
#pragma once

#include "engine/fx/Effect.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/geometry/InstanceInfoList.h"
#include "engine/render/geometry/InstanceStreamPool.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/device/RecordingDevice.h"
#include "tests/support/headless/HeadlessDevice.h"

#include <gtest/gtest.h>

namespace kivo::render {

using device::PrimitiveType;
using Drawing = tests::HeadlessDevice::Drawing;

struct ColorVertex {
    float x, y, z;
    uint32_t color; // red is the lowest byte
};

constexpr uint32_t ToBytes(char letter) {
    // The position in the string is a bit set of red 1, green 2 and blue 4. For example, 'y' is at
    // 3, so the red and green bytes are set: 0xff00ffff.
    const auto bits = uint32_t(std::string_view(".rgybmcw").find(letter));
    return 0xff000000 | (bits & 1 ? 0xff : 0) | (bits & 2 ? 0xff00 : 0) | (bits & 4 ? 0xff0000 : 0);
}

// Divides the window into cells. They are numbered row by row from the top left.
struct Grid {
    uint32_t columns, rows;

    // Returns the corners clockwise from the top left.
    std::array<ColorVertex, 4> Quad(uint32_t cell, char letter) const {
        const float width = 2.f / float(columns), height = 2.f / float(rows);
        // The window is 2 units wide and high, from -1 to 1, with y upwards. In a grid of 4 x 2,
        // cell 5 is in column 1 and row 1, so it spans x from -0.5 to 0 and y from 0 down to -1.
        const float left = float(cell % columns) * width - 1, top = 1 - float(cell / columns) * height;
        const uint32_t color = ToBytes(letter);
        return {{{left, top, 0, color},
                 {left + width, top, 0, color},
                 {left + width, top - height, 0, color},
                 {left, top - height, 0, color}}};
    }
    // For drawing without indices. The corners follow the order of kQuadIndices, so both forms
    // give the same two clockwise triangles.
    std::array<ColorVertex, 6> Triangles(uint32_t cell, char letter) const {
        const auto quad = Quad(cell, letter);
        return {quad[0], quad[1], quad[3], quad[3], quad[1], quad[2]};
    }
};
inline constexpr uint16_t kQuadIndices[] = {0, 1, 3, 3, 1, 2};

// The geometry managers. They are emptied before the device is deleted.
class Managers {
public:
    ~Managers() {
        InstanceInfoList::Instance().DestroyAll();
        VertexBufferMgr::Instance().ReleaseAll();
        // The switches are global too. A test that turns one on would otherwise change the tests
        // after it.
        g_renderSwitches.dynamicBatching = g_renderSwitches.dynamicResolution = false;
    }
    VertexBufferMgr *operator->() const { return &VertexBufferMgr::Instance(); }

    IVertexFormat &GetColorFormat(bool indexed) const {
        return *(*this)->GetVertexFormat({device::GetPosColorStreamAssignment(), indexed});
    }
    void BeginFrame() const {
        (*this)->BeginFrame();
        InstanceStreamPool::Instance().BeginFrame();
        InstanceInfoList::Instance().BeginFrame();
        g_frameCounters = {};
    }
    void CommitAll() const {
        (*this)->CommitAll();
        InstanceStreamPool::Instance().CommitAll();
    }
};

inline std::shared_ptr<rm::KVResource> MakeVertices(const auto &vertices) {
    // The size is counted in bytes, not vertices: four ColorVertex of 16 bytes give 64.
    const auto bytes = std::as_bytes(std::span(vertices));
    return rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{uint32_t(bytes.size()), bytes.data()});
}

inline std::shared_ptr<rm::KVResource> MakeIndices(std::span<const uint16_t> indices) {
    return rm::ResourceManager::Instance().CreateResource(
        rm::IndexBufferDesc{rm::IndexType::Bits16, uint32_t(indices.size_bytes()), indices.data()});
}

// For tests that check the calls of the device.
class RecordedGeometry : public testing::Test {
protected:
    template <class Param = device::DrawIndiceParam>
    const Param &Drawn(size_t draw) const {
        // Too few draws or another type of parameter throw here, so the test fails instead of
        // comparing the wrong data.
        return dynamic_cast<const Param &>(*device.draws.at(draw).param);
    }

    tests::CapturedLog log;
    tests::RecordingDevice device;
    // Declared after the device, and so destroyed before it: the managers let go of their buffers
    // while the device still exists.
    Managers managers;
};

// For tests that check the window's content, with and without the render thread.
class DrawnGeometry : public testing::TestWithParam<Drawing> {
protected:
    ~DrawnGeometry() override {
        for (const auto &line : log.Lines()) EXPECT_LT(line.level, common::LogLevel::Warning) << line.text;
    }

    // Draws a frame with vertex colors.
    std::string Show(const std::function<void()> &fill, const std::function<void()> &draw) {
        managers.BeginFrame();
        fill();
        const tests::Picture picture = gpu.Show([&] {
            // What `fill` wrote has to be committed before `draw` uses it. `effect` is looked up
            // in each frame, so a test may replace it between two calls.
            managers.CommitAll();
            gpu.Use(*effect);
            draw();
        });
        return picture.Letters(grid.columns, grid.rows);
    }
    std::string Show(IVertexSource &source, const DrawRequest &request) {
        return Show([] {}, [&] { source.Draw(request); });
    }
    std::string ShowBlocks(IVertexSource &source, const std::vector<int32_t> &ids) {
        return Show(source, {.indices = ids});
    }

    static constexpr char kPixelShader[] = "in vec4 color; out vec4 result; void main() { result = color; }";

    // A cell has 16 x 16 pixels. Show returns one group of letters per row: ".r.. ..b." means red
    // in cell 1 and blue in cell 6.
    Grid grid{4, 2};
    tests::HeadlessDevice gpu{64, 32, GetParam()};
    tests::CapturedLog log;
    Managers managers;
    std::shared_ptr<fx::Effect> effect =
        gpu.Compile({"in vec3 position; in vec4 diffuse; out vec4 color;"
                     "void main() { gl_Position = vec4(position, 1); color = diffuse; }",
                     kPixelShader});
};

#define KIVO_WITH_AND_WITHOUT_DRAW_LIST(Suite)                                                                         \
    INSTANTIATE_TEST_SUITE_P(, Suite, testing::Values(Drawing::AtOnce, Drawing::OnRenderThread),                       \
                             [](auto info) { return info.param == Drawing::AtOnce ? "AtOnce" : "RenderThread"; })

} // namespace kivo::render
