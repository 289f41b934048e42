/*
 * Tests what particle systems send to the renderer, by drawing the scene and reading the recorded
 * draw calls, and how OpenGL blend factors are converted.
 */
#include "tests/support/uikit/KitTest.h"
#include "uikit/base/Utils.h"
#include "uikit/particle/ParticleBatchNode.h"
#include "uikit/particle/ParticlePresets.h"

namespace cocos2d {
namespace {

struct Particles : KitTest {
    void draw() {
        renderer.draws.clear();
        scene->visit();
        Director::getInstance()->doRender();
    }
};

TEST_F(Particles, MoveAtTheirAngleAndFollowOnlyIfGrouped) {
    using enum ParticleSystem::PositionType;
    for (auto [type, x] : {std::pair(FREE, 100), {GROUPED, 200}}) {
        ParticleSystemQuad *system = ParticleSystemQuad::createWithTotalParticles(1);
        system->getConfig() = {
            .life = 1, .angle = 90, .speed = 20, .startSize = 4, .startColor = {1, 0, 0, 1}, .endColor = {0, 0, 1, 1}};
        system->setPositionType(type);
        system->setPosition(100, 100);
        system->setScale(2);
        scene->addChild(system);
        tick(1);
        system->setPositionX(200);
        tick(0.5f);
        draw();
        ASSERT_EQ(renderer.draws.size(), 1u);
        const V3F_C4B_T2F bottomLeft = renderer.draws[0].getVertices<V3F_C4B_T2F>()[0];
        // In half a second the particle rises 20 * 0.5 = 10, doubled by the scale, from 100 to
        // 120, and its corner lies 2 to the left and below. Half of its life is over, hence the
        // color in between. A free particle keeps the x at which it was emitted.
        EXPECT_THAT(bottomLeft.vertices, IsNear(x - 2, 118));
        EXPECT_EQ(bottomLeft.colors, Color4B(128, 0, 128, 255));
        system->removeFromParent();
    }
}

TEST_F(Particles, BatchesSystemsAndSplitsLargeOnes) {
    ParticleSystem *fire = ParticleFire::create();
    Node *batch = ParticleBatchNode::createWithTexture(fire->getTexture());
    scene->addChild(batch);
    batch->addChild(fire);
    batch->addChild(ParticleSmoke::create());
    tick(0.5f);
    draw();
    EXPECT_EQ(renderer.draws.size(), 1u);

    fire->setTotalParticles(50000);
    tick(0.6f);
    draw();
    ASSERT_EQ(renderer.draws.size(), 2u);
    // The first draw is full, at two triangles per quad, and the rest goes into the second.
    EXPECT_EQ(renderer.draws[0].primitiveCount, 2 * kMaxQuadsPerDraw);
}

TEST(BlendFactors, ConvertsOpenGLValues) {
    for (auto [gl, own] : {std::pair(0, 1), {1, 2}, {0x300, 3}, {771, 6}, {0x308, 11}, {0x309, 2}, {0x8001, 2}})
        EXPECT_EQ(int(utils::toHalBlendFactor(gl)), own) << gl;
}

} // namespace
} // namespace cocos2d
