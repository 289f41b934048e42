#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/model/IModelLod.h"

#include <string>

namespace kivo::world {

class IModel;
class IScene;
class Model;

// Lets a model give way to a coarse one with the distance, and then vanish. A model that has never been asked to has
// none. Main thread only.
class ModelLod {
public:
    explicit ModelLod(Model &model) : model_(model) {}

    void EnterScene(IScene &scene);
    void OnMoved() const;
    // Nobody is going to ask it for its level any more.
    void End() { Show(true, false); }

    void SetDistances(std::optional<float> farAway, std::optional<float> invisible);
    const LodDistances &GetDistances() const { return distances_; }
    void SetGroup(const char *name);
    const char *GetGroup() const { return group_.c_str(); }
    void SetCoarseModel(const char *path);
    // Null without one.
    IModel *GetCoarseModel() const;
    // To that: whether its model is hidden, how far faded, and whether it receives shadows.
    void PassOnLook() const;
    // And how it stands, if both are characters.
    void PassOnPose() const;
    // The coarse form of a character has been drawn.
    void OnFormDrawn() { isFormDrawn_ = true; }
    // Whether the bones of a model that is not seen itself have to move: for its coarse form, if that has been drawn
    // since the last call, or for what it carries.
    bool TakeNeedOfPose();
    void SetCallback(std::function<void(LodLevel)> callback);
    bool HasCallback() const { return bool(callback_); }
    // That may destroy the model.
    void Choose(const math3d::Vector3 &camera);

private:
    void Show(bool full, bool coarse);

    Model &model_;
    LodDistances distances_ = {-1, -1};
    bool hasPosedForm_ = false, isFormDrawn_ = false;
    math3d::Vector3 place_; // of the model, for which it has chosen
    std::string group_;
    std::function<void(LodLevel)> callback_;
};

} // namespace kivo::world
