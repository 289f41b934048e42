#include "engine/world2d/tree/SpaceObject2D.h"

#include "engine/world2d/tree/Canvas.h"

namespace kivo::world2d {

using math3d::Matrix;
using math3d::Vector3;

SpaceObject2D::SpaceObject2D(const char *name, ObjectKind kind) : kind_(kind) {
    if (name) name_ = name;
}

bool SpaceObject2D::SetName(const char *name) {
    if (!node_) name_ = name;
    return name_ == name;
}

void SpaceObject2D::SetRotation(const Matrix &rotation) { node_->SetRotation(math3d::QuaternionFromMatrix(rotation)); }

Matrix SpaceObject2D::GetRotation() const {
    Matrix rotation;
    math3d::QuaternionToMatrix(node_->GetLocalTransform().rotation, rotation);
    return rotation;
}

Matrix SpaceObject2D::GetWorldRotation() const {
    Vector3 translation, scale;
    Matrix rotation;
    node_->GetWorldMatrix().Decompose(translation, rotation, scale);
    return rotation;
}

Vector3 SpaceObject2D::GetWorldScale() const {
    Vector3 scale;
    node_->GetWorldMatrix().GetScale(scale);
    return scale;
}

void SpaceObject2D::SetColor(math3d::Color32 color) {
    TakeColor(color);
    if (!node_) return;
    node_->ForEachDescendant([color](SpaceNode2D &node) {
        if (!(node.GetInheritFlags() & InheritColor)) return false;
        node.GetObject().TakeColor(color);
        return true;
    });
}

void SpaceObject2D::TakeColor(math3d::Color32 color) {
    if (std::exchange(color_, color) != color) OnColorChanged();
}

void SpaceObject2D::SetRenderLevel(int32_t level) {
    renderLevel_ = level;
    if (node_) node_->GetCanvas().InvalidateDrawList();
}

} // namespace kivo::world2d
