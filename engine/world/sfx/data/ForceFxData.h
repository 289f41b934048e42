/*
 * Holds the settings of effect records that act on other things: four forces on particles, one
 * record for vegetation and one for rigid bodies. Each constructor hands its SfxType to the base
 * class, and the Load override then fills the public fields from an XML element. The member
 * initializers are the values a field has before Load runs.
 */
#pragma once

#include "engine/world/sfx/data/SfxBaseData.h"

namespace kivo::world {

// Base class of the records of forces, which act on the particles of other records.
class ParticleForceBaseData : public SfxBaseData {
public:
    std::string affectEmitters; // names of records

protected:
    using SfxBaseData::SfxBaseData;
    // Protected, so the Load of a derived force can call it for the shared part; the final classes
    // keep their own override private, so it is reached through the base class.
    bool Load(const utils::XmlDoc &element) override;
};

class ParticleForceMagnetData final : public ParticleForceBaseData {
public:
    ParticleForceMagnetData() : ParticleForceBaseData(SfxType::ForceMagnet) {}

    int32_t affectRangeType = 0;
    float affectRange = 1000;
    KeyCurve strengthFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

class ParticleForceVortexData final : public ParticleForceBaseData {
public:
    ParticleForceVortexData() : ParticleForceBaseData(SfxType::ForceVortex) {}

    int32_t affectRangeType = 0;
    float affectRange = 1000;
    KeyCurve vortexForce;
    KeyCurve radialForce;

private:
    bool Load(const utils::XmlDoc &element) override;
};

class ParticleForceWaveData final : public ParticleForceBaseData {
public:
    ParticleForceWaveData() : ParticleForceBaseData(SfxType::ForceWave) {}

    int32_t waveShape = 0;
    int32_t attenuationMode = 0;
    float affectRange = 100; // above 0
    KeyCurve strengthFrame;
    KeyCurve waveLengthFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Has no range field, unlike the magnet, vortex and wave records.
class ParticleForceScaleData final : public ParticleForceBaseData {
public:
    ParticleForceScaleData() : ParticleForceBaseData(SfxType::ForceScale) {}

    int32_t affectType = 0;
    KeyCurve scaleForce;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Bends vegetation.
class VegCollisionSfxData final : public SfxBaseData {
public:
    VegCollisionSfxData() : SfxBaseData(SfxType::VegCollision) {}

    KeyCurve scaleFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Pushes rigid bodies.
class PhyExplodeSfxData final : public SfxBaseData {
public:
    PhyExplodeSfxData() : SfxBaseData(SfxType::PhyExplode) {}

    int32_t strengthType = 0;
    float affectRadius = 50;

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
