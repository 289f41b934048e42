#pragma once

#include "engine/math3d/Forward.h"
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
    // Before a view. Another camera than the last needs levels of its own: then it is true.
    bool LookFrom(const ICamera &camera);
    // Models and levels.
    void Clear();

    void SetEnable(bool enable) override { isEnabled_ = enable; }
    bool IsEnable() const override { return isEnabled_; }
    bool AddModel(IModel *model, const char *level = nullptr) override;
    bool RemoveModel(IModel *model) override { return models_.Remove(model); }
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

    IScene &scene_;
    const ICamera *camera_ = nullptr; // the last; only compared
    bool isEnabled_ = true;
    int countdown_ = kUpdatesBetweenChoices;
    OrderedSet<IModel> models_;
    std::map<int32_t, Level> levels_;
};

} // namespace kivo::world
