#pragma once

#include "engine/world/sfx/draw/SfxVertex.h"
#include "engine/world/sfx/draw/Sight.h"
#include "engine/world/sfx/ribbons/ColorTable.h"
#include "engine/world/sfx/ribbons/RibbonFxBase.h"
#include "engine/world/sfx/ribbons/Ring.h"
#include "engine/world/space/ISceneFollower.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

// What both kinds of trails share. A trail's space is the world, or that of its group's node, which then carries it.
class TrailFxBase : public RibbonFxBase, public ISceneFollower {
public:
    void OnEnterScene(IScene &scene) override;

    // As of the last UpdateGeometry.
    uint32_t GetQuadCount() const { return quadCount_; }

protected:
    // Files know the numbers.
    enum ColorStyle : int32_t { kAlongTrail, kOfEffect, kByAge };
    static constexpr int32_t kFacesCamera = 0; // of the alignments
    static constexpr int32_t kStretched = 0;   // of the texture styles

    using RibbonFxBase::RibbonFxBase;

    // False, with an error in the log, without a texture.
    bool InitTrail(const SfxBatchRule &rule, bool isInGroup, bool clampsTexture);
    void InitColors(const ColorKeyCurve &curve, float count);

    // In the trail's space: its node, and from where it is seen.
    Transform GetPlacement() const;
    Sight GetSight() const;
    template <class Node>
    void SetReachOf(Ring<Node> &nodes, float margin);
    // True for nodes in the world's space, which had to follow.
    template <class Node>
    bool FollowScene(Ring<Node> &nodes, const math3d::Vector3 &offset);

    bool CanMergeRender() const override { return !isInGroup_ && RibbonFxBase::CanMergeRender(); }
    void Draw(render::ISceneContext &context) override;

    // What the points of a trail look like in one frame. Hot.
    struct Colors {
        // For vertices; both are shares: of a point's life, and of the trail.
        uint32_t Get(float age, float place) const {
            if (style != kByAge && style != kAlongTrail) return ofEffect;
            return ToVertexColor(WithAlphaTimes(table.AtTime(style == kByAge ? age : place), alpha));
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
    const ISpaceNode *GetCarrier() const; // null: the world

    ColorTable colors_;
    bool isInGroup_ = false;
};

template <class Node>
void TrailFxBase::SetReachOf(Ring<Node> &nodes, float margin) {
    math3d::Vector3 min = GetPlacement().position, max = min;
    float longest = 0; // a smoothed segment bulges by a part of its neighbours' length
    for (uint32_t i = 0; i < nodes.GetCount(); ++i) {
        min = Min(min, nodes[i].position), max = Max(max, nodes[i].position);
        const math3d::Vector3 segment = nodes[i].position - nodes[i - (i > 0)].position;
        longest = std::max(longest, segment.Dot(segment));
    }
    const ISpaceNode *carrier = GetCarrier();
    SetReach(min, max, std::abs(margin) + std::sqrt(longest) / 2, carrier ? &carrier->GetWorldMatrix() : nullptr);
}

template <class Node>
bool TrailFxBase::FollowScene(Ring<Node> &nodes, const math3d::Vector3 &offset) {
    if (isInGroup_) return false;
    for (uint32_t i = 0; i < nodes.GetCount(); ++i) nodes[i].position += offset;
    return true;
}

} // namespace kivo::world
