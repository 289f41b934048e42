#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/vegetation/VegHitter.h"

#include <string>

namespace kivo::world {

// What a model does to its scene, and takes from it: it pushes plants aside, and shows a mirror's picture. Main thread
// only.
class ModelSurroundings {
public:
    explicit ModelSurroundings(Model &model) : model_(model) {}

    void EnterScene(IScene &scene);
    void LeaveScene(IScene &scene);
    void OnMoved() {
        if (hitter_) hitter_->SetPosition(model_.GetSpaceNode()->GetWorldPosition());
    }

    // By its identifier.
    void SetMirror(const char *uuid);
    const char *GetMirror() const { return mirror_.c_str(); }
    void EnableHitter(bool enable);
    void SetHitterRadius(float radius);

private:
    void PlaceHitter();

    Model &model_;
    std::string mirror_;
    VegHitterPtr hitter_;
    float hitterRadius_ = -1;
};

} // namespace kivo::world
