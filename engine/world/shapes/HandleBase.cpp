/*
 * Keeps what the handles share: their lines and the state of a drag. Visibility and the node both
 * come from the lines that Init creates, and StartDragging takes a snapshot of hovered part,
 * pointer and matrix for the derived class.
 */
#include "engine/world/shapes/HandleBase.h"

#include "engine/world/scene/IScene.h"
#include "engine/world/shapes/ISpaceLines.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/ISpaceNode.h"

namespace kivo::world {

void HandleBase::Init(IScene &scene) {
    scene_ = &scene;
    lines_ = scene.CreateSpaceLines(LineType::Indexed, true, 0xFFFFFFFF);
}

void HandleBase::SetVisible(bool visible) { lines_->SetVisible(visible); }
bool HandleBase::IsVisible() const { return lines_->IsVisible(); }
ISpaceNode *HandleBase::GetNode() const { return lines_->GetSpaceNode(); }

void HandleBase::StartDragging(const math3d::Vector2 &pointer) {
    if (hoverAxis_ == 0) return;
    dragging_ = true;
    // For these two parts, the derived class sets the drag axis itself.
    if (hoverAxis_ != 24 && hoverAxis_ != 32) dragAxis_ = hoverAxis_;
    dragStart_ = pointer;
    startMatrix_ = GetNode()->GetWorldMatrix();
}

bool HandleBase::Attach(ISpaceObject *object) {
    ISpaceNode *node = object ? object->GetSpaceNode() : nullptr;
    if (!node) return false;
    GraphOperation operation;
    // The node leaves its old parent first, and is not put back there if AddChild then fails.
    node->RemoveFromParent();
    return GetNode()->AddChild(node, false);
}

} // namespace kivo::world
