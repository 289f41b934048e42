#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/scene/ILODGroup.h"

#include <cstdint>
#include <map>
#include <string>

namespace kivo::world {

class ICamera;
class IScene;

class LODGroup final : public ILODGroup {
public:
    explicit LODGroup(IScene &scene) : scene_(scene) {}

    // Once in each update of the scene.
    void Update(const ICamera &camera);
    // Before a view, which may be another camera's than the last.
    void LookFrom(const ICamera &camera);
    // With the next update: for a model of the group that has moved, or got other distances. One that joins does so,
    // too.
    void ChooseSoon(IModel &model);
    // Models and levels.
    void Clear();

    // So far the eye or a model with these distances may move until the level that was chosen is in doubt.
    static float GetTolerance(const LodDistances &distances);

    void SetEnable(bool enable) override { isEnabled_ = enable; }
    bool IsEnable() const override { return isEnabled_; }
    bool AddModel(IModel *model, const char *level = nullptr) override;
    bool RemoveModel(IModel *model) override;
    bool AddLevel(const char *name, const LodDistances &distances) override;
    bool SetLevel(const char *name, const LodDistances &distances) override;
    bool RemoveLevel(const char *name) override;
    int GetLevelCount() const override { return int(levels_.size()); }
    const char *GetLevel(int index, LodDistances &out) const override;
    bool GetLevelByName(const char *name, LodDistances &out) const override;

private:
    static constexpr int kUpdatesBetweenChoices = 60;

    struct Level {
        std::string name;
        LodDistances distances;
    };

    bool IsTooFar(const math3d::Vector3 &eye) const;
    template <class Choose>
    void ChooseAll(const math3d::Vector3 &eye, Choose choose);

    IScene &scene_;
    math3d::Vector3 eye_;                                      // for which all have chosen
    float tolerance_ = std::numeric_limits<float>::infinity(); // the least of theirs
    bool isEnabled_ = true;
    int countdown_ = kUpdatesBetweenChoices;
    OrderedSet<IModel> models_, waiting_; // the latter are some of the former
    std::map<int32_t, Level> levels_;
};

} // namespace kivo::world
