/*
 * Fuzzes the path from bytes to a particle configuration: the property list is parsed first, then
 * read as a map. The seed gives a count as a real number and a huge angle.
 */
#include "tests/support/Fuzz.h"
#include "uikit/file/PropertyList.h"
#include "uikit/particle/ParticleConfig.h"

std::vector<std::string> FuzzSeeds() {
    return {
        "<plist><dict><key>maxParticles</key><real>50</real><key>angle</key><real>1e38</real>"
        "<key>blendFuncSource</key><integer>770</integer><key>textureFileName</key><string>a</string></dict></plist>"};
}

void FuzzOne(std::span<const uint8_t> input) {
    using namespace cocos2d;
    ParticleFile::parse(
        parsePropertyList({reinterpret_cast<const char *>(input.data()), input.size()}, "fuzz").asValueMap(), "fuzz");
}
