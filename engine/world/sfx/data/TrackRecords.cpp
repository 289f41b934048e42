/*
 * Reads the track that moves, turns or scales an effect. ReadTrackRecord uses the record's
 * "TrackType" as an index into kTracks, which gives the name of the child element and the reader
 * for it. Read then creates the matching track type with its defaults, lets the overload of Load
 * for that type fill it, and wraps it as SfxTrackData.
 */
#include "engine/world/sfx/data/TrackRecords.h"

#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using utils::XmlDoc;

namespace {

void Load(const XmlDoc &element, SfxTrackDirectionData &track) {
    // Three numbers of direction and one angle in degrees; the initial values mean forward along z
    // without a turn. "0 1 0 90" gives the y axis and about 1.571 radians.
    float numbers[4] = {0, 0, 1, 0};
    ReadFloatList(element, "Forward", numbers);
    track = {{numbers[0], numbers[1], numbers[2]}, numbers[3] * kDegrees.factor};
}

void Load(const XmlDoc &element, SfxTrackLineData &track) {
    ReadFields(element, {
                            {"StartPos", track.startPos},
                            {"EndPos", track.endPos},
                            {"TimeLen", track.timeLen},
                            {"CycleType", track.cycleType},
                            {"RotByTan", track.rotByTan},
                        });
}

void Load(const XmlDoc &element, SfxTrackCircleData &track) {
    ReadFields(element, {
                            {"AxesDir", track.axesDir},
                            {"TimeLen", track.timeLen},
                            {"StartAngle", track.startAngle},
                            {"EndAngle", track.endAngle},
                            {"CycleType", track.cycleType},
                            {"RadiusFrame", track.radius},
                        });
    // Without a curve, the single number "Radius", or 1, becomes a curve with one key. The radius
    // thus has at least one key whichever way the file gives it.
    if (track.radius.GetKeyCount() == 0) track.radius.AddKey(0, ReadField(element, "Radius", 1.f));
}

void Load(const XmlDoc &element, SfxTrackRotateData &track) {
    ReadFields(element, {{"TimeLen", track.timeLen}, {"CycleType", track.cycleType}});
    // Without a positive duration there is no rotation to play, so the axis and angles keep their
    // defaults.
    if (track.timeLen > 0)
        ReadFields(element,
                   {{"AxesDir", track.axesDir}, {"StartAngle", track.startAngle}, {"EndAngle", track.endAngle}});
}

void Load(const XmlDoc &element, SfxTrackScaleData &track) {
    ReadFields(element, {
                            {"TimeLen", track.timeLen},
                            {"CycleType", track.cycleType},
                            {"YZCopyFromX", track.yzCopyFromX},
                            {"XScale", track.xScale},
                        });
    // XScale must have been read by now, because its curve is copied to the other axes. Their own
    // fields in the file are then ignored.
    if (track.yzCopyFromX)
        track.yScale = track.zScale = track.xScale;
    else
        ReadFields(element, {{"YScale", track.yScale}, {"ZScale", track.zScale}});
}

void Load(const XmlDoc &element, SfxTrackSampleData &track) {
    // Comes before ReadFields so that an explicit "CycleType" overrides the mode chosen by
    // "trkLoop".
    if (!ReadField(element, "trkLoop", true)) track.cycleType = PlayMode::Once;
    ReadFields(element, {
                            {"TrackSampledName", track.trackSampledName},
                            {"TimeLen", track.timeLen},
                            {"trkRotate", track.trkRotate},
                            {"trkScale", track.trkScale},
                            {"CycleType", track.cycleType},
                        });
}

void Load(const XmlDoc &element, SfxTrackSplineData &track) {
    ReadFields(element, {{"CycleType", track.cycleType}, {"TimeLen", track.timeLen}, {"Trans", track.trans}});
}

// Adapts the overloads of Load, which fill different types, to the one function type that the
// table stores.
template <class Track>
SfxTrackData Read(const XmlDoc &element) {
    Track track;
    Load(element, track);
    return track;
}

// Indexed by "TrackType".
constexpr struct {
    std::string_view element;
    SfxTrackData (*read)(const XmlDoc &);
} kTracks[] = {
    {"TrackFixPoint", Read<SfxTrackDirectionData>}, {"TrackLine", Read<SfxTrackLineData>},
    {"TrackCircle", Read<SfxTrackCircleData>},      {"TrackRotate", Read<SfxTrackRotateData>},
    {"TrackScale", Read<SfxTrackScaleData>},        {"TrackSampled", Read<SfxTrackSampleData>},
    {"TrackSpline", Read<SfxTrackSplineData>},
};

} // namespace

std::unique_ptr<SfxTrackData> ReadTrackRecord(const XmlDoc &record) {
    // A negative type turns into a huge unsigned number, so the one range check below rejects it
    // too.
    const auto type = size_t(ReadField<int32_t>(record, "TrackType"));
    const XmlDoc element = type < std::size(kTracks) ? record.FindChild(kTracks[type].element) : XmlDoc();
    // An element can only have been found for a type within the table, so the second lookup needs
    // no check of its own.
    return element ? std::make_unique<SfxTrackData>(kTracks[type].read(element)) : nullptr;
}

} // namespace kivo::world
