// Reads the extras of an animation file, as text and as binary XML.
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/anim/AgsFile.h"
#include "engine/world/anim/GisFile.h"
#include "tests/engine/world/anim/AnimSeeds.h"
#include "tests/support/Fuzz.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    tests::AnimFile file;
    file.AddEvents("walk", {{"step", 10, "feet"}}, {{"left", 1}})
        .AddSegment("half", "walk", 0, 500)
        .AddGroup("both", {{{"Name", "walk"}, {"SyncTo", 1}}, {{"Name", "run"}, {"Weight", 2.f}}})
        .AddSequence("show", {{{"Name", "both"}, {"IsGroup", true}}, {{"Name", "half"}, {"IsAnimSegment", true}}})
        .AddTransit("walk", "run", 4, 200);
    // Pushes a pair into the section by hand, for the way back from run to walk, so the seeds hold
    // both directions.
    file.Section("TransitInfo").children.push_back({"run", {{"walk", "3,100"}}});
    // The same extras go out in both encodings, so mutation starts from valid input for each.
    return {tests::EncodeTextXml(file.extras), EncodeBinaryXml(file.extras)};
}

// The input stands for the extras alone. They are read against one fixed animation file, which is
// built once and parsed anew for each input. That file is well formed, so a failed Read of it
// aborts instead of returning.
void FuzzOne(std::span<const uint8_t> input) {
    static const std::string bytes = tests::MakeSeedFile(0x60001).Bytes();
    utils::XmlDoc document;
    if (!document.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()})) return;
    world::GisFile file;
    if (!file.Read({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()}, "fuzz.gis")) std::abort();
    world::AgsFile extras;
    extras.Read(document, file);
    // However damaged the names in the input are, a group member that remains after Read must
    // index an existing clip.
    for (const world::AnimGroup &group : extras.groups)
        for (const world::AnimPlayRequest &member : group.members)
            if (member.anim >= file.anims.size()) std::abort();
}
