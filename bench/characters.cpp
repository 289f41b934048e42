// A skeleton of 64 bones that plays an animation, or cross-fades between two, compared with a hand-written loop over
// the same keys.

#include "engine/common/FrameTimeControl.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"
#include "engine/world/anim/graph/LayerNode.h"
#include "engine/world/anim/graph/SourceNode.h"
#include "tests/support/AnimFile.h"
#include "tests/support/ResourceFolder.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using namespace kivo::world;
using math3d::Matrix;

constexpr size_t kBones = 64;
constexpr Matrix kIdentity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

// Lays the bones out as a binary tree: bones 1 and 2 hang from bone 0, and bone 63 from bone 31. A
// parent has a lower number than its children, and the loop in Floor needs that.
uint8_t ParentOf(size_t bone) { return bone == 0 ? kNoBone : uint8_t((bone - 1) / 2); }

// An animation in which every bone moves and rotates.
tests::Clip MakeClip(std::string name, int64_t keyCount, float pace) {
    tests::Clip clip = {std::move(name), {}};
    // Keys are 33 apart, so 30 keys end at 957. The start of each key is shared by all tracks of
    // the clip.
    for (int64_t key = 0; key < keyCount; ++key) clip.times.push_back(float(key) * 33);
    for (size_t bone = 0; bone < kBones; ++bone) {
        tests::KeyBlock keys = {{}, {}};
        for (const float time : clip.times) {
            // The bone's number shifts the phase, so the bones differ from each other at the same
            // key.
            const float swing = std::sin(time * pace + float(bone));
            keys.positions.push_back({1, swing, 0});
            keys.rotations.emplace_back().SetAxisAngle({0, 0, 1}, swing / 2);
        }
        clip.tracks.push_back({std::to_string(bone), keys});
    }
    return clip;
}

// The lower bound for the players below. Both keys of each bone are picked before the loop and the
// blend factor is fixed, so neither advancing the time nor searching for keys is part of the
// result.
void Floor(benchmark::State &state) {
    const tests::Clip clip = MakeClip("walk", 2, 0.005f);
    std::vector<TransInfo> from, to;
    for (const auto &[bone, keys, times] : clip.tracks) {
        from.push_back({keys.positions[0], keys.rotations[0]});
        to.push_back({keys.positions[1], keys.rotations[1]});
    }
    std::vector<Matrix> bones(kBones), skin(kBones), inverses(kBones, kIdentity);
    float t = 0.4f;
    for (auto _ : state) {
        // Makes the compiler assume that t may have changed. Otherwise it could compute the pose
        // once and move it out of the loop.
        benchmark::DoNotOptimize(t);
        for (size_t i = 0; i < kBones; ++i) {
            math3d::Quaternion turn;
            turn.Slerp(from[i].rotation, to[i].rotation, t, true);
            math3d::QuaternionToMatrix(turn, bones[i]);
            // Row 3 holds the translation. It has to be set while the matrix is still relative to
            // the parent, before the multiplication below.
            bones[i].SetRow(3, from[i].position + (to[i].position - from[i].position) * t);
            // The parent's matrix is already complete in this pass, because its index is lower. In
            // another order this would read the parent's matrix from the pass before.
            if (i > 0) bones[i].PostMultiply(bones[ParentOf(i)]);
            // The inverses are identities, so the result equals the bone's matrix. The
            // multiplication stays because real skinning has to do it.
            math3d::Multiply(inverses[i], bones[i], skin[i]);
        }
        benchmark::DoNotOptimize(skin.data());
    }
}
BENCHMARK(Floor);

// Writes walk and run to a file, loads them through the manager and builds a rig on them. The
// folder object ends with this function, while the rig lives on in the shared pointer.
std::shared_ptr<Rig> LoadRig(int64_t keyCount) {
    const tests::ResourceFolder folder;
    tests::AnimFile{{MakeClip("walk", keyCount, 0.005f), MakeClip("run", keyCount, 0.008f)}}.Save(folder.Path() /
                                                                                                  "hero");
    AnimSets sets;
    sets.files.push_back(SkelAnimsDataMgr::Instance().Load("hero.gis"));

    Skeleton skeleton;
    for (size_t bone = 0; bone < kBones; ++bone) {
        skeleton.parents.push_back(ParentOf(bone));
        // Bones are named by their decimal number, exactly as MakeClip names its tracks, so that
        // the two can be matched.
        skeleton.nameHashes.push_back(common::HashString(skeleton.names.emplace_back(std::to_string(bone)).c_str()));
    }
    skeleton.bindMatrices = skeleton.inverseBindMatrices = std::vector(kBones, kIdentity);
    return std::make_shared<Rig>(skeleton, sets);
}

// The argument is the number of keys of the animations.
void Play(benchmark::State &state, bool fades) {
    FrameTimeControl::Instance().SetFixedFrameTime(16);
    SkeletalAnim player;
    player.SetRig(LoadRig(state.range(0)));
    player.PlayAnimation(0);
    // The fade is so long that it cannot finish while the loop runs, so every tick has two
    // animations to blend.
    if (fades) player.PlayAnimation(1, {{1e12f, TransitType::Cross}});
    for (auto _ : state) {
        player.Tick(true, kIdentity);
        benchmark::DoNotOptimize(player.GetSkinMatrices().data());
    }
}
// The two key counts show whether the cost of a tick grows with the length of the clip.
BENCHMARK_CAPTURE(Play, one, false)->Arg(30)->Arg(3000);
BENCHMARK_CAPTURE(Play, cross_fade, true)->Arg(30)->Arg(3000);

// The same through an animation graph: one source, or four below another node. Nothing is freed, because that needs a
// Python interpreter.
void Graph(benchmark::State &state, std::string kind, LayerBlendingMode mode = {}) {
    FrameTimeControl::Instance().SetFixedFrameTime(16);
    Animator &animator = *new Animator;
    animator.SetRig(LoadRig(30));
    const auto makeSource = [&](const char *clip) {
        Animator::NodeRef node = animator.CreateNode("Source");
        static_cast<SourceNode *>(node.Get())->clipName = clip;
        // BindClip takes no argument, so the name of the clip has to be set before it.
        static_cast<SourceNode *>(node.Get())->BindClip();
        return node;
    };
    const Animator::NodeRef root = kind == "Source" ? makeSource("walk") : animator.CreateNode(kind);
    // A lone source fails this cast and plays walk by itself. The other kinds get four sources,
    // whose weights of 0.25 add up to 1.
    if (auto *parent = dynamic_cast<BlendNode *>(root.Get()))
        for (const char *clip : {"walk", "run", "walk", "run"}) {
            const BlendNode::StateRef child = parent->AddChild(makeSource(clip));
            child->SetTargetWeight(0.25f);
            // Plain blend children have no blending mode. The cast gives null for them and mode is
            // ignored.
            if (auto *layer = dynamic_cast<LayerNodeChildState *>(child.Get())) layer->blendingMode = mode;
        }
    animator.SetAnimationTree(root);
    for (auto _ : state) {
        animator.Update(true, kIdentity);
        benchmark::DoNotOptimize(animator.GetSkinMatrices().data());
    }
}
BENCHMARK_CAPTURE(Graph, source, "Source");
BENCHMARK_CAPTURE(Graph, blend, "Blend");
BENCHMARK_CAPTURE(Graph, layers, "Layer");
BENCHMARK_CAPTURE(Graph, added_layers, "Layer", LayerBlendingMode::Additive);

} // namespace
