#include "engine/zidaruz/script/Class.h"
#include "engine/zidaruz/script/Shown.h"
#include "uikit/particle/ParticleBatchNode.h"
#include "uikit/particle/ParticlePresets.h"
#include "uikit/sprite/SpriteFrame.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

template <auto member>
using ValueOf = std::remove_cvref_t<decltype(ParticleConfig().*member)>;
template <auto member>
ValueOf<member> Get(ParticleSystem &self) {
    return self.getConfig().*member;
}
template <auto member>
void Set(ParticleSystem &self, ValueOf<member> value) {
    self.getConfig().*member = value;
}
#define KIVO_ACCESSORS(Name, member)                                                                                   \
    Method<"set" #Name, &Set<&ParticleConfig::member>>, Method<"get" #Name, &Get<&ParticleConfig::member>>
#define KIVO_VARIED(Name, member) KIVO_ACCESSORS(Name, member), KIVO_ACCESSORS(Name##Var, member##Var)

constexpr Methods<ParticleSystem> kParticleSystem = {
    Static<"create", Pick<const std::string &>(&ParticleSystemQuad::create)>,
    Static<"createWithTotalParticles", &ParticleSystemQuad::createWithTotalParticles>,
    Method<"stopSystem", &ParticleSystem::stopSystem>,
    Method<"resetSystem", &ParticleSystem::resetSystem>,
    Method<"isActive", &ParticleSystem::isEmitting>,
    Method<"isFull", [](ParticleSystem &self) { return self.getParticleCount() == self.getTotalParticles(); }>,
    Method<"setTotalParticles", [](ParticleSystem &self, int count) { self.setTotalParticles(count); }>,
    Method<"getTotalParticles", &ParticleSystem::getTotalParticles>,
    Method<"getParticleCount", &ParticleSystem::getParticleCount>,
    Method<"setEmissionRate", &ParticleSystem::setEmissionRate>,
    Method<"getEmissionRate", &ParticleSystem::getEmissionRate>,
    Method<"setAutoRemoveOnFinish", &ParticleSystem::setAutoRemoveOnFinish>,
    Method<"isAutoRemoveOnFinish", &ParticleSystem::isAutoRemoveOnFinish>,
    Method<"setPositionType", &ParticleSystem::setPositionType>,
    Method<"getPositionType", &ParticleSystem::getPositionType>,
    Method<"setTexture", &ParticleSystem::setTexture>,
    Method<"getTexture", &ParticleSystem::getTexture>,
    Method<"setBlendFunc", &ParticleSystem::setBlendFunc>,
    Method<"getBlendFunc", &ParticleSystem::getBlendFunc>,
    Method<"setBlendAdditive", &ParticleSystem::setBlendAdditive>,
    Method<"isBlendAdditive", &ParticleSystem::isBlendAdditive>,
    Method<"update", &ParticleSystem::update>,

    KIVO_ACCESSORS(Duration, duration),
    KIVO_ACCESSORS(Gravity, gravity),
    KIVO_ACCESSORS(SourcePosition, sourcePosition),
    KIVO_ACCESSORS(PosVar, posVar),
    KIVO_VARIED(Life, life),
    KIVO_VARIED(Angle, angle),
    KIVO_VARIED(Speed, speed),
    KIVO_VARIED(RadialAccel, radialAccel),
    KIVO_VARIED(TangentialAccel, tangentialAccel),
    KIVO_VARIED(StartSize, startSize),
    KIVO_VARIED(EndSize, endSize),
    KIVO_VARIED(StartSpin, startSpin),
    KIVO_VARIED(EndSpin, endSpin),
    KIVO_VARIED(StartColor, startColor),
    KIVO_VARIED(EndColor, endColor),
};

constexpr Methods<ParticleSystemQuad> kParticleSystemQuad = {
    Static<"create", Pick<>(&ParticleSystemQuad::create), Pick<const std::string &>(&ParticleSystemQuad::create)>,
    Method<"setTextureWithRect", &ParticleSystemQuad::setTextureWithRect>,
    Method<"setDisplayFrame", &ParticleSystemQuad::setDisplayFrame>,
    Method<"getBatchNode", &ParticleSystemQuad::getBatchNode>,
};

constexpr Methods<ParticleBatchNode> kParticleBatchNode = {
    // The capacity is ignored.
    Static<"create", Defaults<Shown<[](const std::string &file, int) { return ParticleBatchNode::create(file); }>, 0>>,
    Static<"createWithTexture",
           Defaults<+[](Texture2D *texture, int) { return ParticleBatchNode::createWithTexture(texture); }, 0>>,
    Method<"getTexture", &ParticleBatchNode::getTexture>,
    Method<"setBlendFunc", &ParticleBatchNode::setBlendFunc>,
    Method<"getBlendFunc", &ParticleBatchNode::getBlendFunc>,
};

template <class T>
constexpr Methods<T> kPreset = {
    Static<"create", &T::create>,
    Static<"createWithTotalParticles", &T::createWithTotalParticles>,
};

} // namespace

void BindParticles() {
    BindClass<ParticleSystem, Node>(kCore, "ParticleSystem", kParticleSystem);
    BindEnum<ParticleSystem::PositionType>();
    BindClass<ParticleSystemQuad, ParticleSystem>(kCore, "ParticleSystemQuad", kParticleSystemQuad);
    BindClass<ParticleBatchNode, Node>(kCore, "ParticleBatchNode", kParticleBatchNode);
#define KIVO_BIND(name) BindClass<Particle##name, ParticleSystemQuad>(kCore, "Particle" #name, kPreset<Particle##name>);
    KIVO_PARTICLE_PRESETS(KIVO_BIND)
#undef KIVO_BIND
}

} // namespace kivo::zidaruz
