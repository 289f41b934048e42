#include "engine/script/Extend.h"
#include "engine/world/anim/graph/LayerNode.h"
#include "engine/world/anim/graph/SourceNode.h"
#include "engine/world/script/ModelArguments.h"

namespace kivo::world {

using namespace python;

namespace {

template <auto field>
struct FieldOf;
template <class Owner, class Type, Type Owner::*field>
struct FieldOf<field> {
    static Type Get(const Owner &self) { return self.*field; }
    static void Set(Owner &self, Type value) { self.*field = std::move(value); }
};
// A property whose error messages contain its name.
template <auto field>
consteval auto ObjectField(const char *name) {
    return ObjectProperty<FieldOf<field>::Get, FieldOf<field>::Set>(name, name);
}

constexpr Methods<Animator> kAnimator = {
    ObjectMethod<&Animator::CreateNode, "CreateNode(std::string)">(),
    ObjectMethod<&Animator::SetAnimationTree, "SetAnimationTree(IAnimationNode *, bool)">(),
    ObjectMethod<&Animator::ActivateAnimationTree, "ActivateAnimationTree()">(),
    ObjectMethod<&Animator::DeactivateAnimationTree, "DeactivateAnimationTree()">(),
    ObjectMethod<&Animator::IsAnimationTreeActive, "IsAnimationTreeActive()">(),
};

float GetPhase(const IAnimationNode &self) { return self.GetDurationAndPhase().phase; }
float GetDuration(const IAnimationNode &self) { return self.GetDurationAndPhase().duration; }

constexpr Methods<IAnimationNode> kNode = {
    ObjectMethod<&IAnimationNode::SetExitTimeCallback, "SetExitTimeCallback(Float, PyObject *)">(),
};
constexpr Attributes<IAnimationNode> kNodeAttributes = {
    ObjectField<&IAnimationNode::nodeName>("nodeName"),
    ObjectProperty<&IAnimationNode::GetTimeScale, &IAnimationNode::SetTimeScale>("timeScale"),
    ObjectReadOnly<&IAnimationNode::IsActive>("active"),
    ObjectProperty<GetPhase, &IAnimationNode::SetPhase>("phase"),
    ObjectReadOnly<GetDuration>("duration"),
};

void SetClipName(SourceNode &self, std::string name) {
    self.clipName = std::move(name);
    self.BindClip();
}

constexpr Methods<SourceNode> kSource = {ObjectMethod<&SourceNode::SetLoop, "SetLoop(bool)">()};
constexpr Attributes<SourceNode> kSourceAttributes = {
    ObjectProperty<FieldOf<&SourceNode::clipName>::Get, SetClipName>("clipName"),
    ObjectReadOnly<&SourceNode::GetLength>("length"),
    ObjectField<&SourceNode::ignoreEvent>("ignoreEvent"),
    ObjectField<&SourceNode::allowMissingAsset>("allowMissingAsset"),
};

constexpr Methods<BlendNode> kBlend = {
    ObjectMethod<&BlendNode::AddChild, "AddChild(IAnimationNode *)">(),
    ObjectMethod<&BlendNode::SynchronizeChildren, "SynchronizeChildren()">(),
};
constexpr Attributes<BlendNode> kBlendAttributes = {
    ObjectField<&BlendNode::smoothWeightsDuration>("smoothWeightsDuration"),
    ObjectProperty<&BlendNode::GetDeactivateZeroWeightChild, &BlendNode::SetDeactivateZeroWeightChild>(
        "deactivateZeroWeightChild"),
};

constexpr Methods<BlendNodeChildState> kChild = {
    ObjectMethod<&BlendNodeChildState::SetBoneWeight, "SetBoneWeight(char *, Float)">(),
    ObjectMethod<&BlendNodeChildState::SetBoneTreeWeight, "SetBoneTreeWeight(char *, Float)">(),
    ObjectMethod<&BlendNodeChildState::SetAsSyncMaster, "SetAsSyncMaster()">(),
};
constexpr Attributes<BlendNodeChildState> kChildAttributes = {
    ObjectProperty<&BlendNodeChildState::GetTargetWeight, &BlendNodeChildState::SetTargetWeight>("targetWeight"),
};

int GetBlendingMode(const LayerNodeChildState &self) { return int(self.blendingMode); }
void SetBlendingMode(LayerNodeChildState &self, int mode) {
    if (mode != 0 && mode != 1) Raise(PyExc_ValueError, "Unknown blending mode.");
    self.blendingMode = LayerBlendingMode(mode);
}

constexpr Attributes<LayerNodeChildState> kLayerAttributes = {
    ObjectProperty<GetBlendingMode, SetBlendingMode>("blendingMode"),
    ObjectField<&LayerNodeChildState::additiveBasePhase>("additiveBasePhase"),
};

Ref GetAnimator(IModel &self) {
    const ModelSkeletal *character = ModelSkeletal::Of(&self);
    if (!character) Raise(PyExc_TypeError, "Non-skeletal model has no animator.");
    return character->GetAnimPlayer().Share();
}

constexpr Methods<PyModel> kModel = {Method<GetAnimator>(
    "get_animator", "get_animator() -> Animator\n"
                    "Returns the object that makes animation graphs. Raises TypeError for a model without bones.")};

} // namespace

bool AddAnimationGraphTypes(PyObject *) {
    RegisterObjectType<Animator>({.name = "Animator", .methods = kAnimator});
    RegisterObjectType<IAnimationNode>({.name = "IAnimationNode", .methods = kNode, .attributes = kNodeAttributes});
    RegisterObjectType<SourceNode, IAnimationNode>(
        {.name = "SourceNode", .methods = kSource, .attributes = kSourceAttributes});
    RegisterObjectType<BlendNode, IAnimationNode>(
        {.name = "BlendNode", .methods = kBlend, .attributes = kBlendAttributes});
    RegisterObjectType<LayerNode, BlendNode>({.name = "LayerNode"});
    RegisterObjectType<BlendNodeChildState>(
        {.name = "BlendNodeChildState", .methods = kChild, .attributes = kChildAttributes});
    RegisterObjectType<LayerNodeChildState, BlendNodeChildState>(
        {.name = "LayerNodeChildState", .attributes = kLayerAttributes});
    return AddMethods<PyModel>(kModel);
}

} // namespace kivo::world
