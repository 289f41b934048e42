/*
 * Reads sockets from XML and manages the objects attached to them. The version of the format
 * decides whether objects come as a list, whether they are tied to an animation and whether
 * refSocketIdx is read. Reading stores only paths and flags; resources are loaded later on
 * request, so an object often has none. The path determines an object's kind and whether it is a
 * sound, and its hash detects duplicates in a merge, so the two must change together.
 */
#include "engine/world/mesh/SocketData.h"

#include "engine/audio/IAudio.h"
#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Text.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/track/TrackData.h"

#include <algorithm>

namespace kivo::world {

using utils::XmlDoc;

namespace {

constexpr size_t kMaxNameLength = 32, kMaxPathLength = 259;
// Below version 2 there is one object with an animation link, in version 2 a list with one link
// for the socket, and from version 3 a list without it. Version 4 adds refSocketIdx.
constexpr int kVersionWithList = 2, kVersionWithoutLink = 3, kVersionWithRefSocket = 4;

std::string ReadName(const XmlDoc &element, std::string_view attribute) {
    // The limit equals Skeleton::kNameSize, so a long bone name that was cut to that size still
    // matches.
    return xml::String(element, attribute).substr(0, kMaxNameLength);
}

SocketObjectData MakeObject(std::string_view path, bool active) {
    SocketObjectData object = {.path = std::string(path), .active = active};
    object.pathHash = common::HashString(object.path.c_str());
    return object;
}

SocketObjectData ReadObject(const XmlDoc &element, int version) {
    // "Active" takes precedence over "flags", which counts as active if it is above 0. With
    // neither, the object is active.
    const bool active =
        element->HasAttribute({}, "Active") ? xml::Bool(element, "Active", true) : xml::Int(element, "flags", 1) > 0;
    SocketObjectData object = MakeObject(xml::String(element, "Name"), active);
    // The default of -1 becomes 0xFFFF in 16 bits, which is kNoSocket.
    if (version >= kVersionWithRefSocket) object.refSocketIdx = uint16_t(xml::Int(element, "RefSocketIdx", -1));
    return object;
}

void ReadAnimationLink(const XmlDoc &element, SocketData &socket) {
    socket.animationName = ReadName(element, "AnimationName");
    socket.startTime = xml::Float(element, "StartTime");
    socket.hideOnAnimSwitch = xml::Bool(element, "HideOnAnimSwitch", true);
    // Overrides the value that ReadBase took from "MustShow": false if the socket has an
    // animation, true if not.
    socket.mustShow = socket.animationName.empty();
}

void ReadTrack(const XmlDoc &element, SocketData &socket) {
    std::vector<float> times;
    xml::ForEachChild(element, "TrackKeys", [&](const XmlDoc &key) { times.push_back(xml::Float(key, "Time")); });
    // Also covers a socket that has no "Track" element.
    if (times.empty()) return;
    BoneKeyTrack keys;
    keys.ReadXml(element.FindChild("TrackKeys"));
    const auto track = std::make_shared<TrackData>();
    track->settings.loop = xml::Bool(element, "Loop", true);
    // The track is attached only after its times are accepted, so a socket with bad times is kept,
    // but without a track.
    if (!track->SetKeys(times, std::move(keys)))
        return common::LogError("The key times of socket %s do not ascend!", socket.name.c_str());
    socket.track = track;
    socket.syncToMorph = xml::Bool(element, "SyncToMorph");
}

} // namespace

SocketObjectData::Kind SocketObjectData::GetKind() const {
    if (path.empty()) return Kind::None;
    if (sys::EndsWithNoCase(path, ".gim")) return Kind::Model;
    // A sound such as "project:event" has none of these endings and is therefore Other.
    return sys::EndsWithNoCase(path, ".sfx") || sys::EndsWithNoCase(path, ".fx") ? Kind::Sfx : Kind::Other;
}

void SocketData::ReadBase(const XmlDoc &element) {
    name = ReadName(element, "Name");
    // Bone names of the skeleton are in lower case, and LinkSocketsToBones compares them exactly.
    boneName = sys::ToLowerCopy(ReadName(element, "BoneName"));
    bindType = xml::UInt(element, "BindType", kBindAll);
    matrixToBone = xml::Matrix(element, "MatrixToBone", matrixToBone);
    mustShow = xml::Bool(element, "MustShow", true);
    flags = xml::Int(element, "Flag");
}

void SocketData::Read(const XmlDoc &element, int version) {
    ReadBase(element);
    ReadTrack(element.FindChild("Track"), *this);
    const XmlDoc bound = element.FindChild("BoundObject");
    if (!bound) return;
    if (version < kVersionWithList) {
        const std::string path = xml::String(bound, "ObjectFile");
        // Skips the animation link too, so mustShow keeps the value from ReadBase.
        if (path.empty()) return;
        boundObjects.push_back(MakeObject(path, true));
        return ReadAnimationLink(bound, *this);
    }
    if (version < kVersionWithoutLink) ReadAnimationLink(bound, *this);
    xml::ForEachChild(bound, {}, [&](const XmlDoc &child) {
        if (SocketObjectData object = ReadObject(child, version); !object.path.empty())
            boundObjects.push_back(std::move(object));
    });
}

void SocketData::MergeBoundObjects(const XmlDoc &element) {
    xml::ForEachChild(element, "BoundObject", [&](const XmlDoc &child) {
        SocketObjectData object = ReadObject(child, kVersionWithRefSocket);
        // Each addition is visible to the next check, so an object that `element` lists twice is
        // added once.
        if (!object.path.empty() && !std::ranges::count(boundObjects, object.pathHash, &SocketObjectData::pathHash))
            boundObjects.push_back(std::move(object));
    });
}

SocketObjectData *SocketData::GetBoundObject(uint32_t index) {
    // A slot can be empty because SetBoundObject may grow the list by more than one.
    return index < boundObjects.size() && !boundObjects[index].path.empty() ? &boundObjects[index] : nullptr;
}

void SocketData::LoadBoundObject(uint32_t index) {
    SocketObjectData *object = GetBoundObject(index);
    // Sound events are not files; LoadSoundEvents handles them.
    if (!object || object->resource || object->IsSoundEvent()) return;
    common::Held<SharedObject> resource(
        common::g_interfaces.asyncLoader->LoadImmediate(object->path.c_str(), ResType::Unknown));
    // A resource that is still loading has caused this load. The two would keep each other alive forever.
    if (resource && resource->GetLoadState() == LoadState::Loaded) object->resource = std::move(resource);
}

void SocketData::LoadActiveBoundObjects() {
    for (uint32_t i = 0; i < boundObjects.size(); ++i)
        if (boundObjects[i].active) LoadBoundObject(i);
}

void SocketData::LoadSoundEvents() const {
    audio::IAudio *audio = common::g_interfaces.audio;
    for (const SocketObjectData &object : boundObjects)
        if (audio && object.active && object.IsSoundEvent())
            audio->LoadEvents(object.path.substr(0, object.path.rfind(':')).c_str());
}

void SocketData::RemoveBoundObject(uint32_t index) {
    // Later objects move down by one, so their indices change.
    if (index < boundObjects.size()) boundObjects.erase(boundObjects.begin() + index);
}

void SocketData::SetBoundObjectActive(uint32_t index, bool active) {
    // Deactivating keeps a loaded resource, so that activating the object again needs no load.
    if (SocketObjectData *object = GetBoundObject(index)) object->active = active;
    if (active) LoadBoundObject(index);
}

void SocketData::SetBoundObject(uint16_t index, std::string_view path, bool active) {
    // Growing can move the array, which invalidates pointers from GetBoundObject.
    if (index >= boundObjects.size()) boundObjects.resize(index + 1u);
    SocketObjectData &object = boundObjects[index];
    // A rejected path leaves the previous object in the slot, but `active` is still applied to it
    // below.
    if (path.empty() || path.size() > kMaxPathLength) {
        common::LogError("invalid file path for socket object %s", std::string(path).c_str());
    } else if (path != object.path) {
        // The new object starts without a resource, since the old one belongs to the old path. The
        // socket reference stays with the slot. If the path is unchanged, the resource is kept.
        const uint16_t refSocket = object.refSocketIdx;
        object = MakeObject(path, active);
        object.refSocketIdx = refSocket;
    }
    object.active = active;
}

bool SocketData::HasOtherBoundObjects() const {
    return std::ranges::count(boundObjects, SocketObjectData::Kind::Other, &SocketObjectData::GetKind);
}

} // namespace kivo::world
