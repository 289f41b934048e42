/*
 * Turns the XML description of a skeletal mesh into animation sets, jiggle bone parameters and
 * triggers. Read loads the animation files first, because the fallback for descriptions without
 * triggers derives its path from the first of them. ReadMusicTriggers runs after Read and does
 * nothing if that left no files. Triggers from all three sources go through ReadTrigger, which
 * resolves sockets and objects against the mesh, and are appended to one list.
 */
#include "engine/world/mesh/MeshAnimEntries.h"

#include "engine/common/Hash.h"
#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/game/ResourceFiles.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"
#include "engine/world/mesh/MeshSkeletalData.h"

namespace kivo::world {

using common::LogError;
using utils::XmlDoc;

namespace {

constexpr int kMaxFiles = 2;

uint32_t Hash(const std::string &name) { return common::HashString(name.c_str()); }

// Reads a list such as "3,17,4".
std::vector<uint16_t> ReadNumbers(const XmlDoc &element, std::string_view name) {
    const std::string text = xml::String(element, name);
    std::vector<uint16_t> numbers;
    // Empty fields are dropped silently. A field that is not entirely a number is reported, but
    // its value is still kept if one could be read.
    for (const std::string &field : sys::SplitPieces(text, ",")) {
        int32_t number;
        const common::ValueRead read = common::ReadNumber(field, number);
        if (read) numbers.push_back(uint16_t(number));
        if (!read.isWhole && !field.empty()) element->Reject({}, name);
    }
    return numbers;
}

// The result has zero, one or two files. Without the first file the second is not even tried, and
// a second one that is missing or too old leaves the first usable on its own.
AnimSets ReadSets(const XmlDoc &list, const char *meshName) {
    const int count = list->GetChildCount();
    if (!list) LogError("%s lost gis file!", meshName);
    if (count > kMaxFiles) LogError("Only support %d gis in one gim %s", kMaxFiles, meshName);
    // An index past the end of the list gives null, the same as a file that fails to load, so the
    // code below needs one check for both.
    const auto load = [&](int i) {
        return i < count ? SkelAnimsDataMgr::Instance().Load(xml::String(list.GetChild({}, i), "value").c_str())
                         : nullptr;
    };
    AnimSets sets;
    SkelAnimsDataPtr file = load(0);
    if (!file) return sets;
    sets.files.push_back(std::move(file));
    if (!(file = load(1))) return sets;
    if (file->GetVersion() < GisVersion::kWithSkeleton) {
        LogError("Animation lib version need to be 0x60000 or newer!");
        return sets;
    }
    sets.files.push_back(std::move(file));
    sets.disabledBones = ReadNumbers(list.GetChild({}, 1), "BonesDisabled");
    const std::vector<uint16_t> remap = ReadNumbers(list.GetChild({}, 1), "Remap");
    // The numbers are taken in pairs, and a last one without a partner is ignored: "3,17,4" gives
    // just the pair (3, 17).
    for (size_t i = 0; i + 1 < remap.size(); i += 2) sets.remap.emplace_back(remap[i], remap[i + 1]);
    return sets;
}

// Names are stored as hashes. The socket is looked up by its name, and the object by its file ID
// among those bound to that socket, so the socket has to be resolved first.
AnimTrigger ReadTrigger(const XmlDoc &element, const std::string &anim, const std::string &event,
                        const MeshSkeletalData &mesh) {
    const std::string spark = xml::String(element, "Spark");
    const auto socket = uint16_t(mesh.FindSocketIndex(xml::String(element, "SocketName")));
    using Action = AnimTrigger::Action;
    // Any other text, including none, gives Action::None. Near misses of the two words are
    // reported as well, since they would otherwise silently do nothing.
    const Action action = spark == "Start" ? Action::Start : spark == "Stop" ? Action::Stop : Action::None;
    if (sys::IsMisspelled(spark, "Start") || sys::IsMisspelled(spark, "Stop")) element->Reject({}, "Spark");
    const std::string endSocket = xml::String(element, "SocketEndName");
    // The default of "Smooth" depends on the action: without the attribute, a Start trigger stops
    // smoothly and a Stop trigger does not. With Action::None the attribute is not read, and the
    // result is false.
    return {.animHash = Hash(anim),
            .eventHash = Hash(event),
            .type = AnimTrigger::Type(xml::UInt(element, "Type")),
            .action = action,
            .respondsToChange = xml::Bool(element, "AnimChangedRespond", true),
            .respondsToStop = xml::Bool(element, "AnimStoppedRespond"),
            .socket = socket,
            .object = mesh.FindSocketBoundObject(socket, xml::UInt(element, "ObjectFileID")),
            .staysInPlace = xml::Bool(element, "AnimStoppedInhertNoSpace"),
            .stopsSmoothly = action != Action::None && xml::Bool(element, "Smooth", action == Action::Start),
            .endSocket = endSocket.empty() ? -1 : mesh.FindSocketIndex(endSocket),
            .createsEvent = xml::Bool(element, "CreateNew", true),
            .parameter = xml::String(element, "Param"),
            .bone = uint16_t(xml::UInt(element, "BoneIndex", kNoBone))};
}

// Older descriptions have no triggers. Theirs are in the .ags file of the first animation file, which refers to sockets
// and objects by index.
void ReadTriggersOfExtras(const SkelAnimsData &file, MeshSkeletalData &mesh, std::vector<AnimTrigger> &triggers) {
    const std::string path = framework::WithExtension(file.GetName().View(), ".ags");
    if (!common::g_interfaces.resFileSystem->Exists(path)) return;
    xml::ForEachChild(game::LoadXmlDocument(path), "AnimationEventTracks", [&](const XmlDoc &track) {
        // Track names carry a prefix of fixed length before the animation's name. It has to go, or
        // the hash would not be that of the animation.
        const std::string anim = xml::Name(track).erase(0, AgsFile::kEventTrackPrefixSize);
        xml::ForEachChild(track, {}, [&](const XmlDoc &event) {
            xml::ForEachChild(event, {}, [&](const XmlDoc &element) {
                const uint32_t socket = xml::UInt(element, "Socket"), slot = xml::UInt(element, "Object");
                const SocketObjectData *object =
                    socket < mesh.GetSockets().size() ? mesh.GetSockets()[socket].GetBoundObject(slot) : nullptr;
                // Elements whose socket or object index is out of range are left out, as are those
                // of "Morph" events. The return ends only this element, and the loop goes on with
                // the next.
                if (!object || xml::Name(event) == "Morph") return;
                AnimTrigger &trigger =
                    triggers.emplace_back(ReadTrigger(element, anim, xml::String(event, "Name"), mesh));
                // ReadTrigger has looked up socket and object by name and file ID. Here the
                // indices count, so they replace its results.
                trigger.socket = uint16_t(socket), trigger.object = uint16_t(slot);
                // The type comes from the extension of the bound object's path, and anything but
                // .sfx and .gim is taken as a speaker.
                trigger.type = object->path.ends_with(".sfx")   ? AnimTrigger::Type::Sfx
                               : object->path.ends_with(".gim") ? AnimTrigger::Type::Model
                                                                : AnimTrigger::Type::Speaker;
            });
        });
    });
}

} // namespace

void MeshAnimEntries::Read(const XmlDoc &document, MeshSkeletalData &mesh) {
    sets = ReadSets(document.FindChild("GisFiles"), mesh.GetName().c_str());
    xml::ForEachChild(document, "JiggleBones", [&](const XmlDoc &element) {
        const math3d::Vector3 stiffness = xml::Vector3(element, "constraint", {0.5f, 0.5f, 0.5f});
        const math3d::Vector3 info = xml::Vector3(element, "info", {1, 0.3f, 1});
        // The name is hashed in lower case, so a lookup must hash it that way, too. The parameters
        // mix both vectors, with y of the constraint before x: a constraint of (1, 2, 3) and the
        // default info give {1, 0.3, 2, 1, 3, 1}.
        jiggleBones.push_back({Hash(sys::ToLowerCopy(xml::String(element, "name"))),
                               {info.x, info.y, stiffness.y, stiffness.x, stiffness.z, info.z}});
    });
    xml::ForEachChild(document, "Triggers", [&](const XmlDoc &anim) {
        xml::ForEachChild(anim, {}, [&](const XmlDoc &event) {
            xml::ForEachChild(event, {}, [&](const XmlDoc &element) {
                triggers.push_back(ReadTrigger(element, xml::Name(anim), xml::Name(event), mesh));
            });
        });
    });
    // An existing but empty "Triggers" element also prevents the fallback.
    if (!document.FindChild("Triggers") && !sets.files.empty()) ReadTriggersOfExtras(*sets.files[0], mesh, triggers);
}

void MeshAnimEntries::ReadMusicTriggers(const XmlDoc &music, const MeshSkeletalData &mesh) {
    if (sets.files.empty()) return;
    SkelAnimsData &file = *sets.files[0];
    xml::ForEachChild(music, "Triggers", [&](const XmlDoc &track) {
        const uint16_t anim = file.FindAnim(xml::Name(track).c_str());
        // An index at or past the count means that the file has no such animation, so its whole
        // track is passed over.
        if (anim >= file.GetAnimCount()) return;
        xml::ForEachChild(track, {}, [&](const XmlDoc &event) {
            const std::string name = xml::Name(event);
            // TimeRatio is a share of the animation's length: 0.25 of a length of 2000 puts the
            // cue at 500. The default of -1 fails the test, so an event without the attribute adds
            // no cue.
            if (const float share = xml::Float(event, "TimeRatio", -1); share > -1 && std::isfinite(share))
                file.AddAnimCue(anim, file.GetAnim(anim).length * share, name);
            // This lookup must follow AddAnimCue, so that an event added just now is found.
            // Triggers for events that the animation still lacks are skipped.
            const bool isThere = file.GetAnimEvents(anim).FindEvent(name);
            xml::ForEachChild(event, {}, [&](const XmlDoc &element) {
                if (!isThere) return element->Skip({});
                triggers.push_back(ReadTrigger(element, xml::Name(track), name, mesh));
            });
        });
    });
}

} // namespace kivo::world
