#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/math3d/Matrix.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/IRenderContext.h"

#include <algorithm>
#include <bit>
#include <vector>

namespace kivo::render {

// Collects debug lines in each frame, and draws them as one batch, which grows as needed. Main thread.
class LineDrawer {
public:
    explicit LineDrawer(size_t mostLines) : most_(mostLines) {}
    LineDrawer(const LineDrawer &) = delete;
    ~LineDrawer() {
        if (batch_ && common::g_interfaces.renderer) common::g_interfaces.renderer->ReleasePrimitives(batch_);
    }

    size_t GetRoom() const { return most_ - lines_.size(); }
    // Does nothing if there is no room.
    void Add(const math3d::Vector3 &from, const math3d::Vector3 &to, const math3d::Color &color) {
        if (GetRoom() > 0) lines_.push_back({from, to, math3d::TruncateColor(color)});
    }
    // Draws the lines added since the last call, in the current render step. If there is none, or if `overMainView`,
    // draws them on top of the main view.
    void Draw(bool overMainView = false) {
        IRenderer *renderer = common::g_interfaces.renderer;
        if (renderer && !lines_.empty() && MakeRoom(*renderer)) {
            for (int index = 0; const Line &line : lines_) batch_->SetLine(index++, line.from, line.to, line.color);
            batch_->SetPrimitiveCount(int(lines_.size()));
            batch_->UnlockStreamVertices(0);
            if (!overMainView && renderer->GetCurrentSceneContext()) {
                batch_->GetRenderContext()->SetSortLayer(layer::Opaque);
                batch_->Render();
            } else {
                batch_->RenderOverMainView();
            }
        }
        lines_.clear();
    }

private:
    struct Line {
        math3d::Vector3 from, to;
        math3d::Color32 color;
    };

    bool MakeRoom(IRenderer &renderer) {
        constexpr size_t kMinRoom = 1024;
        if (lines_.size() <= room_) return true;
        if (!batch_) {
            batch_ = renderer.CreatePrimitives(PrimitiveKind::LineList, MaskPosition | MaskColor);
            if (!batch_) return false;
            batch_->SetTechnique(renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Vertex).get());
            batch_->SetWorldMatrix(math3d::kIdentity);
        }
        const size_t room = std::min(std::max(std::bit_ceil(lines_.size()), kMinRoom), most_);
        room_ = batch_->Create(int(room), -1) ? room : 0;
        return room_ != 0;
    }

    const size_t most_;
    std::vector<Line> lines_;
    IPrimitives *batch_ = nullptr;
    size_t room_ = 0; // lines that fit into the batch
};

} // namespace kivo::render
