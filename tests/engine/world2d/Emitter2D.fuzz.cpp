/*
 * Loads arbitrary bytes as an emitter, saves it again if that succeeds, and lets PlayInput run
 * frames with it.
 */
#include "engine/world2d/particle/Emitter2D.h"
#include "tests/engine/world2d/FuzzStage.h"

using namespace kivo::world2d;

std::vector<std::string> FuzzSeeds() {
    kivo::tests::XmlAttributes settings = {{"ParticlePerSec", 300u},  {"CycleType", 1},
                                           {"FollowMode", 1},         {"BlendMode", 1},
                                           {"StartColor", "9,8,7,6"}, {"GravityDir", std::vector{3.f, 4.f}}};
    // Alternative 0 holds a float. The nonzero value puts these attributes into the seeds, where
    // mutation can reach them.
    for (const EmitterSetting &row : GetEmitterSettingTable())
        if (row.member.index() == 0) settings[row.attribute] = 110.f;
    return InBothForms(kivo::tests::MakeEmitter("rgbw.png", settings));
}

void FuzzOne(std::span<const uint8_t> input) {
    PlayInput(input, [](World2DRig &rig, const char *file) {
        Emitter2D &emitter = rig.Add(rig.world.CreateEmitter(nullptr));
        if (emitter.LoadFromFile(file)) emitter.SaveToString();
    });
}
