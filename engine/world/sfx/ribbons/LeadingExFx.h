#pragma once

#include "engine/world/sfx/ribbons/ColorTable.h"
#include "engine/world/sfx/ribbons/LeadingFxBase.h"

namespace kivo::world {

class RibbonUv;
class Viewpoint;

// A stream of ribbons that face the camera and fly from start to end. Each winds around that line like the record's
// track. Positions on the way are fractions: 0 at the start, 1 at the end.
class LeadingExFx final : public LeadingFxBase {
public:
    static constexpr uint32_t kMaxPoints = 100'000; // of all its ribbons

    LeadingExFx() : LeadingFxBase(SfxType::LeadingEx) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void Restart() override;
    void SetCurTime(float time) override;
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;

    size_t GetRibbonCount() const { return ribbons_.size(); }

private:
    // Its points follow the head at equal distances.
    struct Ribbon {
        float head, length; // fractions of the way
        float speed;        // fractions per second
        float age, lastAge;
        float size; // half its width
        float angle, trackScale, repeats;
        int32_t noiseSeed, shakeSeed;
    };
    struct Point {
        math3d::Vector3 position;
        float place;
    };

    void AdvanceTime() override;
    bool CanFinish() const override;
    bool CanMergeRender() const override { return false; }
    void Draw(render::ISceneContext &context) override { Submit(context, uint32_t(vertices_.size() / 6)); }
    uint32_t FillVertices(std::span<std::byte> out, uint32_t first) override;

    void ChooseCapacity();
    void SampleTrack();
    void ArmEmission(float time);
    void Emit();
    Ribbon RandomRibbon() const;
    math3d::Vector2 GetDetour(const Ribbon &ribbon, float position, float distance) const;
    void FindPoints(const Ribbon &ribbon);
    void AddQuads(const Ribbon &ribbon, const Viewpoint &viewpoint, const RibbonUv &uv);

    std::vector<Ribbon> ribbons_;        // the oldest first
    std::vector<math3d::Vector2> guide_; // the track's offsets from the line; empty without a track
    ColorTable colors_;
    std::vector<Point> points_; // of one ribbon, from head to tail
    std::vector<SfxVertex> vertices_;
    uint32_t density_ = 1; // points on the whole way
    uint32_t capacity_ = 0;
    double lastEmission_ = 0;
};

} // namespace kivo::world
