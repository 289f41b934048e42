#pragma once

#include "engine/world/sfx/ribbons/TrailFxBase.h"

namespace kivo::world {

// A trail whose nodes keep moving after they have been placed: with part of the effect's velocity, outwards in curves,
// and with the wind. The newest node stays with the effect until its segment is long enough.
class PolyTubeExFx final : public TrailFxBase {
public:
    static constexpr uint32_t kMaxNodes = 4096, kMaxSections = 20'000;

    PolyTubeExFx() : TrailFxBase(SfxType::PolyTubeEx) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void Restart() override;
    void OnEnterScene(IScene &scene) override;
    void OnSceneMoved(const math3d::Vector3 &offset) override {
        if (MoveNodesWithScene(nodes_, offset)) lastPlacement_.position += offset;
    }
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;
    uint32_t FillVertices(std::span<std::byte> out, uint32_t first) override;

private:
    struct Node {
        math3d::Vector3 position, velocity;
        math3d::Vector3 direction; // across the trail
        float width, age;
    };
    struct Section {
        math3d::Vector3 position, direction;
        float width, age;
        float length; // distance from the newest node
    };

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    bool CanFinish() const override { return nodes_.GetCount() < 2; }

    math3d::Vector3 GetAxis(const Transform &placement) const;
    void MoveNodes(float step);
    void Follow(const Transform &placement, float step);
    float GetBend(const Node &newer, const Node &older) const;
    void FaceCamera(const Viewpoint &viewpoint);
    math3d::Vector3 GetTangent(uint32_t node);
    uint32_t CountDivisions(const Node &newer, const Node &older);

    Ring<Node> nodes_;
    std::vector<Section> sections_; // the newest first
    Transform lastPlacement_;
    float splitLength_ = 0;
    bool hasLoggedNodes_ = false, hasLoggedDivisions_ = false;
};

} // namespace kivo::world
