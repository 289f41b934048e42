/*
 * Reads the sound records, each Load adding its own fields to those of the class above it. Files
 * and events are only stored by name here and not opened, so these methods have no missing
 * resource to report and return true.
 */
#include "engine/world/sfx/data/SoundFxData.h"

#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using utils::XmlDoc;

bool SoundBaseFxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"Velocity", velocity}, {"FileName", fileName}});
    return true;
}

bool SoundWavFxData::Load(const XmlDoc &element) {
    SoundBaseFxData::Load(element);
    // The volume is one number for the whole life, unlike the curve of SoundFmodFxData.
    ReadFields(element, {{"Volume", volume}, {"IsStream", isStream}, {"IsHDAccelerate", isHDAccelerate}});
    return true;
}

bool SoundFmodFxData::Load(const XmlDoc &element) {
    SoundBaseFxData::Load(element);
    ReadFields(element, {
                            {"EventName", eventName},
                            {"MinDis", minDis},
                            {"MaxDis", maxDis},
                            {"UseFmodSetting", useFmodSetting},
                            {"VolumeFrame", volumeFrame},
                        });
    return true;
}

} // namespace kivo::world
