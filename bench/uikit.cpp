// The node tree and the actions of the UI, each compared with a simple loop that does the same work.

#include "uikit/action/Scheduler.h"
#include "uikit/action/Tweens.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/node/Node.h"

#include <benchmark/benchmark.h>

namespace {

using namespace cocos2d;

constexpr size_t kNodes = 10000;

struct Tree {
    Tree() {
        for (size_t i = 0; i < kNodes; ++i) {
            nodes.push_back(Node::create());
            nodes.back()->setPosition(float(i % 100), float(i / 100));
            nodes.back()->setRotation(float(i));
            root->addChild(nodes.back());
        }
        root->onEnter();
        AutoreleasePool::getCurrent()->clear();
    }
    RefPtr<Node> root = makeRef<Node>();
    std::vector<Node *> nodes;
};

void VisitUnderAMovingParent(benchmark::State &state) {
    const Tree tree;
    for (auto _ : state) {
        tree.root->setPositionX(1 - tree.root->getPositionX());
        tree.root->visit(nullptr, Mat4::IDENTITY, 0);
    }
}
BENCHMARK(VisitUnderAMovingParent)->Unit(benchmark::kMicrosecond);

void VisitWhileNothingMoves(benchmark::State &state) {
    const Tree tree;
    for (auto _ : state) tree.root->visit(nullptr, Mat4::IDENTITY, 0);
}
BENCHMARK(VisitWhileNothingMoves)->Unit(benchmark::kMicrosecond);

void FlatMatrixProducts(benchmark::State &state) {
    std::vector<Mat4> locals(kNodes, Mat4::createTranslation(1, 2, 3)), worlds(kNodes);
    Mat4 parent;
    for (auto _ : state) {
        benchmark::DoNotOptimize(parent);
        const Mat4 moved = parent;
        for (size_t i = 0; i < kNodes; ++i) worlds[i] = moved * locals[i];
        benchmark::DoNotOptimize(worlds.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(FlatMatrixProducts)->Unit(benchmark::kMicrosecond);

constexpr float kFrame = 1.f / 60, kDuration = 1e6f;
constexpr Vec2 kGoal{1e8f, 2e8f};

template <class Move>
void RunningActions(benchmark::State &state) {
    const Tree tree;
    for (Node *node : tree.nodes) node->runAction(Move::create(kDuration, kGoal));
    AutoreleasePool::getCurrent()->clear();
    for (auto _ : state) Scheduler::getInstance()->update(kFrame);
}
BENCHMARK(RunningActions<MoveTo>)->Unit(benchmark::kMicrosecond);
BENCHMARK(RunningActions<MoveBy>)->Unit(benchmark::kMicrosecond);

void PlainLoopOfPositions(benchmark::State &state) {
    const Tree tree;
    std::vector<Vec2> starts;
    for (const Node *node : tree.nodes) starts.push_back(node->getPosition());
    float progress = 0;
    for (auto _ : state) {
        progress += kFrame / kDuration;
        for (size_t i = 0; i < kNodes; ++i) tree.nodes[i]->setPosition(starts[i] + (kGoal - starts[i]) * progress);
    }
}
BENCHMARK(PlainLoopOfPositions)->Unit(benchmark::kMicrosecond);

} // namespace
