#pragma once

#include "engine/common/Hash.h"
#include "engine/framework/Text.h"
#include "tests/support/TrackFile.h"
#include "tests/support/XmlFile.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <optional>

namespace kivo::tests {

// One animation.
struct Clip {
    struct Track {
        std::string bone;
        KeyBlock keys;
        std::vector<float> times; // replaces the clip's times, if the file version supports that
    };

    std::string name;
    std::vector<float> times = {0, 1000}; // milliseconds
    std::vector<Track> tracks;
    bool loop = true;
    std::string pivotBone; // the root of the bones that the clip animates
    uint16_t channelMask = 7;
    int32_t attribute = -1;
    std::optional<TrackFile> pivotTrack;
    std::map<uint16_t, std::string> cues; // event names by key, for versions that store events in the record
};

// Writes an animation file (.gis) with its extras (.ags), for tests and for the sample's assets:
//
//     AnimFile{.clips = {{"walk", {0, 1000}, {{"hip", {.positions = {{0, 0, 0}, {0, 1, 0}}}}}}}}
//         .AddEvents("walk", {{"step", 500}})
//         .Save(folder / "hero");
struct AnimFile {
    struct BindPose {
        std::string bone;
        math3d::Vector3 position;
        math3d::Quaternion rotation;
        math3d::Vector3 scale = {1, 1, 1};
    };

    std::vector<Clip> clips;
    uint32_t version = 0x60001; // the top byte is the branch of the format
    std::vector<BindPose> skeleton;
    uint8_t packFlags = 0;   // bits of world::PackFlag
    bool isSeparate = false; // write a file for each clip
    BinaryXmlNode extras = {"Kivo"};

    // Returns a child of the extras' root element. Adds it if it is missing.
    BinaryXmlNode &Section(const std::string &name) {
        const auto found = std::ranges::find(extras.children, name, &BinaryXmlNode::name);
        return found != extras.children.end() ? *found : extras.children.emplace_back(name);
    }
    struct Event {
        std::string name;
        float time;
        std::string group;
    };
    // A morph trigger consists of a name and a key index.
    AnimFile &AddEvents(const std::string &clip, const std::vector<Event> &events,
                        const std::vector<std::pair<std::string, int32_t>> &morphTriggers = {}) {
        BinaryXmlNode &track = Section("AnimationEventTracks").children.emplace_back("EventTrack_" + clip);
        for (const auto &[name, time, group] : events)
            track.children.push_back({"Event", {{"Name", name}, {"Time", time}, {"GroupName", group}}});
        for (const auto &[name, key] : morphTriggers)
            track.children.push_back({"Morph", {{"Name", name}, {"KeyIdx", key}}});
        return *this;
    }
    AnimFile &AddSegment(const std::string &name, const std::string &clip, float start, float end, float rate = 1) {
        Section("AnimationSegments")
            .children.push_back(
                {name, {{"Anim_name", clip}, {"Start_time", start}, {"End_time", end}, {"Speed_rate", rate}}});
        return *this;
    }
    AnimFile &AddGroup(const std::string &name, const std::vector<XmlAttributes> &members, int32_t addType = 0) {
        return AddList("AnimationGroups", {{"Name", name}, {"AddAnimType", addType}}, members);
    }
    AnimFile &AddSequence(const std::string &name, const std::vector<XmlAttributes> &items) {
        return AddList("AnimationSequences", {{"Name", name}}, items);
    }
    AnimFile &AddTransit(const std::string &from, const std::string &to, int32_t type, float time) {
        Section("TransitInfo")
            .children.push_back({from, {}, {}, {{to, {{"transit_type", type}, {"transit_time", time}}}}});
        return *this;
    }

    std::string Bytes() const {
        Writer out;
        out.WriteText("RGIS");
        out.Write<uint32_t>(version);
        Number() >= 0x50000 ? WriteFromMajor5(out) : WriteLegacy(out);
        while (out.Size() < 40) out.Write<uint8_t>(0);
        return out.Take();
    }
    // The content of the clip's own file, see isSeparate.
    std::string RecordBytes(const Clip &clip) const {
        Writer out;
        WriteRecord(out, clip);
        return out.Take();
    }

    // The path has no extension. Creates missing folders.
    void Save(const std::filesystem::path &stem) const {
        const auto save = [](const std::filesystem::path &path, const std::string &bytes) {
            std::filesystem::create_directories(path.parent_path());
            if (!(std::ofstream(path, std::ios::binary) << bytes << std::flush))
                throw std::runtime_error("Cannot write " + path.string());
        };
        save(stem.string() + ".gis", Bytes());
        if (!extras.children.empty()) save(stem.string() + ".ags", EncodeTextXml(extras));
        for (const Clip &clip : clips)
            if (isSeparate) save(stem.string() + "_gis/" + clip.name + ".gis", RecordBytes(clip));
    }

private:
    using Writer = common::ByteWriter;

    uint32_t Number() const { return version & 0xFFFFFF; }
    AnimFile &AddList(const std::string &section, XmlAttributes attributes, const std::vector<XmlAttributes> &entries) {
        BinaryXmlNode &list = Section(section).children.emplace_back("List", std::move(attributes));
        for (const XmlAttributes &entry : entries) list.children.push_back({"Entry", entry});
        return *this;
    }

    static void WriteName(Writer &out, const std::string &name, size_t size = 32) {
        out.WriteText((name + std::string(size, '\0')).substr(0, size));
    }
    // Writes floats, or integers if `ticks` per millisecond are given.
    static void WriteTimes(Writer &out, const std::vector<float> &times, float ticks = 0) {
        out.Write<uint16_t>(uint16_t(times.size()));
        for (const float time : times)
            ticks ? out.Write<int32_t>(int32_t(time * ticks + 0.5f)) : out.Write<float>(time);
    }
    static void WriteBoneNames(Writer &out, const Clip &clip) {
        out.Write<uint16_t>(uint16_t(clip.tracks.size()));
        for (const Clip::Track &track : clip.tracks) WriteName(out, track.bone);
    }
    static void WritePivotTrack(Writer &out, const Clip &clip) {
        out.Write<uint8_t>(clip.pivotTrack.has_value());
        if (!clip.pivotTrack) return;
        out.Write<uint32_t>(clip.pivotTrack->version);
        clip.pivotTrack->WriteBody(out);
    }
    bool HasOwnTimes(const Clip &clip) const {
        return Number() < 0x50003 || std::ranges::any_of(clip.tracks, [](auto &track) { return !track.times.empty(); });
    }
    void WriteOptions(Writer &out, const Clip &clip) const {
        if (Number() >= 0x50004) out.Write<int32_t>(clip.attribute);
        out.Write<uint8_t>(clip.loop);
        out.Write<uint8_t>(0);
        if (Number() >= 0x40003) out.Write<uint16_t>(clip.channelMask);
        out.Write<uint32_t>(clip.pivotTrack ? 0x800 : 0);
        if (Number() >= 0x50002) out.Write<uint8_t>(packFlags);
        if (Number() >= 0x50003) out.Write<uint8_t>(HasOwnTimes(clip));
    }

    void WriteRecord(Writer &out, const Clip &clip) const {
        WriteName(out, clip.name);
        WriteName(out, clip.pivotBone);
        WriteBoneNames(out, clip);
        WriteOptions(out, clip);
        const bool isNew = Number() >= 0x50002;
        if (!HasOwnTimes(clip)) WriteTimes(out, clip.times);
        for (const Clip::Track &track : clip.tracks) {
            if (HasOwnTimes(clip)) WriteTimes(out, track.times.empty() ? clip.times : track.times, isNew ? 0 : 4.8f);
            track.keys.Write(out, isNew ? packFlags : 0);
        }
        WritePivotTrack(out, clip);
    }
    void WriteHeader(Writer &out, const Clip &clip) const {
        WriteName(out, clip.name);
        WriteName(out, clip.pivotBone);
        out.Write<uint16_t>(uint16_t(clip.tracks.size()));
        for (const Clip::Track &track : clip.tracks)
            out.Write<uint32_t>(common::HashString(sys::ToLowerCopy(track.bone).c_str()));
        out.WriteZeros(4 * (255 - clip.tracks.size()));
        WriteOptions(out, clip);
        out.Write<float>(clip.times.back());
        out.Write<uint32_t>(uint32_t(RecordBytes(clip).size()));
    }
    void WriteFromMajor5(Writer &out) const {
        out.Write<uint16_t>(uint16_t(clips.size()));
        if (Number() >= 0x60000) {
            out.Write<uint32_t>(uint32_t(skeleton.size()));
            for (const BindPose &pose : skeleton) WriteName(out, pose.bone);
            for (const auto &[bone, p, q, s] : skeleton)
                for (const float number : {p.x, p.y, p.z, q.x, q.y, q.z, q.w, s.x, s.y, s.z}) out.Write<float>(number);
            out.Write<uint32_t>(isSeparate);
        }
        const bool hasHeaders = isSeparate && Number() == 0x60001;
        if (hasHeaders) out.Write<uint32_t>(1108);
        for (const Clip &clip : clips)
            hasHeaders ? WriteHeader(out, clip) : isSeparate ? WriteName(out, clip.name) : WriteRecord(out, clip);
    }

    // Before major version 4, each clip must have a track for every bone of the mesh, in the mesh's order.
    void WriteLegacy(Writer &out) const {
        if (Number() < 0x40000) {
            const size_t bones = clips.empty() ? 1 : clips[0].tracks.size();
            out.Write<uint16_t>(uint16_t(bones));
            out.WriteZeros(33 * bones);
            for (size_t i = 0; version < 0x30004 && i < 16 * bones; ++i) out.Write<float>(i % 16 % 5 == 0);
        }
        if (version >= 0x30003 && Number() < 0x40005) out.Write<uint8_t>(0);
        out.Write<uint16_t>(uint16_t(clips.size()));
        for (const Clip &clip : clips) WriteLegacyRecord(out, clip);
    }
    void WriteLegacyRecord(Writer &out, const Clip &clip) const {
        WriteName(out, clip.name);
        Number() >= 0x40000 ? WriteName(out, clip.pivotBone) : out.Write<uint16_t>(255);
        WriteOptions(out, clip);
        if (Number() < 0x30002) out.WriteZeros(64);
        WriteTimes(out, clip.times, Number() < 0x30001);
        if (Number() >= 0x40000) WriteBoneNames(out, clip);
        for (const Clip::Track &track : clip.tracks) track.keys.Write(out);
        if (Number() >= 0x40001) WritePivotTrack(out, clip);
        if (Number() >= 0x40004 && version >> 24 != 1 && version >> 24 != 2) return;
        out.Write<uint16_t>(uint16_t(clip.cues.size()));
        for (const auto &[key, name] : clip.cues) out.Write<uint16_t>(key);
        for (const auto &[key, name] : clip.cues) WriteName(out, name, Number() >= 0x40004 ? 128 : 32);
    }
};

} // namespace kivo::tests
