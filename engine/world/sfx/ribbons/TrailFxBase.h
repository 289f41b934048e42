#pragma once

#include "engine/world/sfx/draw/SfxVertex.h"
#include "engine/world/sfx/draw/Viewpoint.h"
#include "engine/world/sfx/ribbons/ColorTable.h"
#include "engine/world/sfx/ribbons/RibbonFxBase.h"
#include "engine/world/sfx/ribbons/Ring.h"
#include "engine/world/space/ISceneListener.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

// Base class of the two kinds of trails. The points of a trail are in world space, or in the local space of its group's
// node and move with it.
class TrailFxBase : public RibbonFxBase, public ISceneListener {
public:
    void OnEnterScene(IScene &scene) override;

    // As of the last UpdateGeometry.
    uint32_t GetQuadCount() const { return quadCount_; }

protected:
    // These values are stored in files.
    enum ColorStyle : int32_t { kAlongTrail, kOfEffect, kByAge };
    static constexpr int32_t kFacesCamera = 0; // a value of alignment
    static constexpr int32_t kStretched = 0;   // a value of texStyle

    using RibbonFxBase::RibbonFxBase;

    // False if there is no texture; logs an error.
    bool InitTrail(const SfxBatchRule &rule, bool isInGroup, bool clampsTexture);
    void InitColors(const ColorKeyCurve &curve, float count);

    // The effect's transform, and the viewpoint, both in the trail's space.
    Transform GetPlacement() const;
    Viewpoint GetViewpoint() const;
    template <class Node>
    void SetReachOf(Ring<Node> &nodes, float margin);
    // Moves nodes in world space along with the scene. Does nothing and returns false if they are in the group's space.
    template <class Node>
    bool MoveNodesWithScene(Ring<Node> &nodes, const math3d::Vector3 &offset);

    bool CanMergeRender() const override { return !isInGroup_ && RibbonFxBase::CanMergeRender(); }
    void Draw(render::ISceneContext &context) override;

    // The colors of a trail's points in one frame. Hot path.
    struct Colors {
        // A vertex color. `age` is a fraction of the point's life, and `position` a fraction of the trail.
        uint32_t Get(float age, float position) const {
            if (style != kByAge && style != kAlongTrail) return ofEffect;
            return ToVertexColor(WithAlphaTimes(table.AtTime(style == kByAge ? age : position), alpha));
        }

        const ColorTable &table;
        int32_t style;
        float alpha;
        uint32_t ofEffect;
    };
    template <class Record>
    Colors GetColors(const Record &record, float alpha) const {
        const math3d::Color32 ofEffect = record.colorFrame.Sample(LifeFraction());
        return {colors_, record.colorStyle, alpha, ToVertexColor(WithAlphaTimes(ofEffect, alpha))};
    }

    uint32_t quadCount_ = 0;

private:
    const ISpaceNode *GetCarrier() const; // null: world space

    ColorTable colors_;
    bool isInGroup_ = false;
};

template <class Node>
void TrailFxBase::SetReachOf(Ring<Node> &nodes, float margin) {
    math3d::Vector3 min = GetPlacement().position, max = min;
    float longest = 0; // smoothed segments bulge by part of their neighbors' length
    for (uint32_t i = 0; i < nodes.GetCount(); ++i) {
        min = Min(min, nodes[i].position), max = Max(max, nodes[i].position);
        const math3d::Vector3 segment = nodes[i].position - nodes[i - (i > 0)].position;
        longest = std::max(longest, segment.Dot(segment));
    }
    const ISpaceNode *carrier = GetCarrier();
    SetReach(min, max, std::abs(margin) + std::sqrt(longest) / 2, carrier ? &carrier->GetWorldMatrix() : nullptr);
}

template <class Node>
bool TrailFxBase::MoveNodesWithScene(Ring<Node> &nodes, const math3d::Vector3 &offset) {
    if (isInGroup_) return false;
    for (uint32_t i = 0; i < nodes.GetCount(); ++i) nodes[i].position += offset;
    return true;
}

} // namespace kivo::world
