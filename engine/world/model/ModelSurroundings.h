#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/vegetation/VegHitter.h"

#include <string>

namespace kivo::world {

// How a model interacts with its scene: it pushes plants aside, and shows the image of a mirror. Main thread only.
class ModelSurroundings {
public:
    explicit ModelSurroundings(Model &model) : model_(model) {}

    void EnterScene(IScene &scene);
    void LeaveScene(IScene &scene);
    void OnMoved() {
        if (hitter_) hitter_->SetPosition(model_.GetSpaceNode()->GetWorldPosition());
    }

    // `uuid` is the identifier of the mirror.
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
