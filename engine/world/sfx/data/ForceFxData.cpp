/*
 * Loads the records of the particle forces, the vegetation collision and the physics explosion.
 * Each Load runs its base class first and then reads its own table. The four particle forces share
 * a base that reads the emitters they affect, while the last two records build directly on
 * SfxBaseData. All of them return true, so missing fields mean defaults, not failure.
 */
#include "engine/world/sfx/data/ForceFxData.h"

#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using utils::XmlDoc;

bool ParticleForceBaseData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    // Allows more text than the usual 259 characters; anything beyond 2047 is cut.
    ReadFields(element, {{"AffectEmitters", affectEmitters, Longest(2047)}});
    return true;
}

bool ParticleForceMagnetData::Load(const XmlDoc &element) {
    ParticleForceBaseData::Load(element);
    ReadFields(element,
               {{"AffectRangeType", affectRangeType}, {"AffectRange", affectRange}, {"StrengthFrame", strengthFrame}});
    return true;
}

bool ParticleForceVortexData::Load(const XmlDoc &element) {
    ParticleForceBaseData::Load(element);
    ReadFields(element, {
                            {"AffectRangeType", affectRangeType},
                            {"AffectRange", affectRange},
                            {"VortexForce", vortexForce},
                            {"RadialForce", radialForce},
                        });
    return true;
}

bool ParticleForceWaveData::Load(const XmlDoc &element) {
    ParticleForceBaseData::Load(element);
    ReadFields(element, {
                            {"WaveShape", waveShape},
                            {"AttenuationMode", attenuationMode},
                            {"AffectRange", affectRange},
                            {"StrengthFrame", strengthFrame},
                            {"WaveLengthFrame", waveLengthFrame},
                        });
    // Follows the table so that it sees the final value. A range of 0 or -3 becomes 0.1, but 0.05
    // stays, so the result is above 0.
    if (affectRange <= 0) affectRange = 0.1f;
    return true;
}

bool ParticleForceScaleData::Load(const XmlDoc &element) {
    ParticleForceBaseData::Load(element);
    ReadFields(element, {{"AffectType", affectType}, {"ScaleForce", scaleForce}});
    return true;
}

bool VegCollisionSfxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"ScaleFrame", scaleFrame}});
    return true;
}

bool PhyExplodeSfxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"StrengthType", strengthType}, {"AffectRadius", affectRadius}});
    return true;
}

} // namespace kivo::world
