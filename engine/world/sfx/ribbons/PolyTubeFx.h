#pragma once

#include "engine/world/sfx/EndFade.h"
#include "engine/world/sfx/ribbons/TrailFxBase.h"

namespace kivo::world {

// A trail: a ribbon through the places where its node has been, which expire one by one.
class PolyTubeFx final : public TrailFxBase {
public:
    PolyTubeFx() : TrailFxBase(SfxType::PolyTube) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void Restart() override;
    void SetCurTime(float time) override;
    void OnSceneMoved(const math3d::Vector3 &offset) override { MoveNodesWithScene(nodes_, offset); }
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;
    uint32_t FillVertices(std::span<std::byte> out, uint32_t first) override;

private:
    struct Node {
        math3d::Vector3 position;
        math3d::Vector3 direction; // along a trail that faces the camera; else across it
        float length;              // distance from the very first node
        double birth;
        float u; // only for texture styles that do not use the length
        float halfWidth;
    };

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    bool CanFinish() const override { return !fade_.IsRunning(); }

    bool ChooseLimit();
    float GetLength();
    void AddNode(const Transform &placement, float step);
    void Smooth();
    void AddCurve(const Node &from, const math3d::Vector3 &leaving, const math3d::Vector3 &arriving, const Node &to);

    Ring<Node> nodes_;
    std::vector<Node> points_; // the smoothed trail, as it is drawn
    EndFade fade_;
    Viewpoint viewpoint_;
    float nodeLength_ = 0; // a shorter step only moves the newest node
    float shakePhase_ = 0;
    uint32_t maxNodes_ = 0;
    uint32_t samples_ = 0; // between two nodes
};

} // namespace kivo::world
