#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/scene/ILODGroup.h"

#include <cstdint>
#include <limits>
#include <map>
#include <string>

namespace kivo::world {

class ICamera;
class IScene;

class LODGroup final : public ILODGroup {
public:
    explicit LODGroup(IScene &scene) : scene_(scene) {}

    // Call once in each update of the scene.
    void Update(const ICamera &camera);
    // Call before a view is rendered, because it may have another camera than the last one.
    void LookFrom(const ICamera &camera);
    // Chooses the model's level in the next update. Call when a model of the group has moved or has new distances.
    // Models that are added get their level in the next update, too.
    void ChooseSoon(IModel &model);
    // Removes all models and levels.
    void Clear();

    // How far the camera, or a model with these distances, can move before its level has to be chosen again.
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
    math3d::Vector3 eye_;                                      // camera position for which all levels were chosen
    float tolerance_ = std::numeric_limits<float>::infinity(); // the smallest tolerance of all models
    bool isEnabled_ = true;
    int countdown_ = kUpdatesBetweenChoices;
    OrderedSet<IModel> models_, waiting_; // waiting_ is a subset of models_
    std::map<int32_t, Level> levels_;
};

} // namespace kivo::world
