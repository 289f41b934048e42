#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/model/IModelLod.h"

#include <string>

namespace kivo::world {

class IModel;
class IScene;
class Model;

// Replaces a model by a coarse one at a distance, and hides it farther away. Created when a model first uses it. Main
// thread only.
class ModelLod {
public:
    explicit ModelLod(Model &model) : model_(model) {}

    void EnterScene(IScene &scene);
    void OnMoved() const;
    // Call when the level is no longer updated. Shows the full model.
    void End() { Show(true, false); }

    void SetDistances(std::optional<float> farAway, std::optional<float> invisible);
    const LodDistances &GetDistances() const { return distances_; }
    void SetGroup(const char *name);
    const char *GetGroup() const { return group_.c_str(); }
    void SetCoarseModel(const char *path);
    // Null without one.
    IModel *GetCoarseModel() const;
    // Passes on to the coarse model whether the model is hidden, how far it has faded, and whether it receives shadows.
    void SyncCoarseVisibility() const;
    // Passes the pose on to the coarse model, if both are characters.
    void SyncCoarsePose() const;
    // Call when the coarse model of a character has been drawn.
    void OnCoarseModelDrawn() { wasCoarseModelDrawn_ = true; }
    // True if the bones have to move although the model itself is not visible: because its coarse model has been drawn
    // since the last call, or because something is attached to the model.
    bool TakePoseRequest();
    void SetCallback(std::function<void(LodLevel)> callback);
    bool HasCallback() const { return bool(callback_); }
    // May destroy the model, because it calls the callback.
    void Choose(const math3d::Vector3 &camera);

private:
    void Show(bool full, bool coarse);

    Model &model_;
    LodDistances distances_ = {-1, -1};
    bool hasSkeletalCoarseModel_ = false, wasCoarseModelDrawn_ = false;
    math3d::Vector3 lastPosition_; // the model's position at the last choice
    std::string group_;
    std::function<void(LodLevel)> callback_;
};

} // namespace kivo::world
