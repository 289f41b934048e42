/*
 * Plays recorded keys, with one track for each segment, linked in a chain over the same TrackData.
 * The loading functions get data from TrackDataMgr, bind it, and then keep its reference in
 * ownData_; data_ itself is a plain pointer. Editing functions change the data, which other tracks
 * may share, and then call OnKeysChanged to bring this track's clock in line.
 */
#include "engine/world/track/TrackSampled.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/world/track/SfxTrackData.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackParams.h"

namespace kivo::world {

namespace {

template <class Value>
bool FillChannel(KeyChannel<Value> &channel, std::span<const Value> values, size_t keyCount) {
    // A single value becomes the constant even if there is only one key. No values leave the
    // channel without keys. Three values for five keys are refused; the channel is filled by then,
    // but Init discards the whole segment.
    if (values.size() == 1)
        channel.constant = values.front();
    else
        channel.keys.assign(values.begin(), values.end());
    return values.size() <= 1 || values.size() == keyCount;
}

} // namespace

TrackSampled::~TrackSampled() = default;

void TrackSampled::GetMotion(float time, Transform &motion) {
    // Leaves `motion` as the caller set it.
    if (!data_ || segment_ >= data_->GetSegments().size()) return;
    // If the clock has the length of the data, do not convert the time, so that a key's time gives exactly that key.
    float keyTime = sampleSpan_ == GetDuration() ? time : GetFraction(time) * sampleSpan_;
    // The span covers both ways. With keys from 0 to 1000 it is 2000, so key time 1500 samples the
    // keys at 500.
    if (playMode_ == PlayMode::PingPong) keyTime = std::min(keyTime, sampleSpan_ - keyTime);
    // The key found last time is the hint for this search, since playback usually stays near it.
    const utils::KeyTimeList::Place place = data_->GetKeyTimes().Locate(keyTime, keyHint_);
    keyHint_ = place.key;
    TransInfo sample;
    data_->GetSegments()[segment_].Sample(place.key, place.fraction, sample);
    sample.ToTransform(motion);
}

// --- Getting data

void TrackSampled::UseSegment(TrackData &data, uint16_t segment) {
    // Takes no reference; the caller has to keep the data alive. Dropping the chain link matters
    // when a track is bound again, because the old links point to the old data.
    data_ = &data;
    segment_ = segment;
    orientation_ = data.settings.orientation;
    SetChainLink(nullptr);
}

void TrackSampled::BindSegment(TrackData &data, uint16_t segment) {
    UseSegment(data, segment);
    clock_.loop = data.settings.loop;
    playMode_ = data.settings.playMode;
    // Each link binds the rest of the chain before it is attached. With three segments, track 0
    // holds the link for 1, which holds the link for 2.
    if (segment + 1u < data.GetSegments().size()) {
        common::Held<TrackSampled> link = TrackFactory::Instance().CreateSampledTrack();
        link->BindSegment(data, uint16_t(segment + 1));
        SetChainLink(std::move(link));
    }
    // Needs the play mode and the complete chain from above. The accumulated motion is set after
    // it, because it depends on the first and last key.
    FitClockToData();
    SetAccumulate(data.settings.accumulate);
    Recompute();
}

// Needs data_. Keys that end at 1000 give 2000 for ping-pong.
float TrackSampled::GetSpanOfData() const { return data_->GetLength() * (playMode_ == PlayMode::PingPong ? 2 : 1); }

void TrackSampled::FitClockToData() {
    const float span = GetSpanOfData();
    // The segments share their key times, so all links get the same span. The casts hold because
    // BindSegment creates the links as sampled tracks.
    for (TrackBase *link = this; link; link = static_cast<TrackSampled *>(link)->GetChainLink())
        static_cast<TrackSampled *>(link)->sampleSpan_ = span;
    SetLength(span);
}

bool TrackSampled::LoadFromFile(const char *path) {
    TrackDataPtr data = TrackDataMgr::Instance().Load(path);
    if (!data) return false;
    SetFileName(path);
    // Binding comes before the new reference is stored. If the track had other data, data_ and the
    // links have left it by the time ownData_ lets it go.
    BindSegment(*data);
    ownData_ = std::move(data);
    return true;
}

bool TrackSampled::Init(const TrackParams &params) {
    const auto *keys = std::get_if<TrackSampledParams>(&params);
    if (!keys || keys->times.empty()) return false;
    const size_t count = keys->times.size();
    BoneKeyTrack segment = {.keyCount = uint16_t(count)};
    if (!FillChannel(segment.positions, keys->positions, count) ||
        !FillChannel(segment.rotations, keys->rotations, count) || !FillChannel(segment.scales, keys->scales, count))
        return false;

    TrackDataPtr data = TrackDataMgr::Instance().CreateEmpty();
    data->settings = {keys->loop, keys->playMode, keys->orientation};
    // Times that are not ascending end here, before anything is bound, so the track keeps what it
    // had.
    if (!data->SetKeys(keys->times, std::move(segment))) return false;
    BindSegment(*data);
    ownData_ = std::move(data);
    return true;
}

bool TrackSampled::InitFromEffectData(const SfxTrackData &record) {
    const auto *sampled = std::get_if<SfxTrackSampleData>(&record);
    if (!sampled) return false;
    if (sampled->trackSampledName.empty()) {
        common::LogError("TrackSampled created failed, TrackSampledName, key element created from xmlDoc, is empty");
        return false;
    }
    TrackDataPtr data = TrackDataMgr::Instance().Load(sampled->trackSampledName.c_str());
    if (!data) return false;
    // BindSegment is not used, because the record brings its own play mode, loop and length. Of
    // the settings in the file, only the orientation applies.
    UseSegment(*data, 0);
    ownData_ = std::move(data);

    playMode_ = sampled->cycleType;
    clock_.loop = playMode_ != PlayMode::Once;
    components_ = TransChannel::kPosition | TransChannel::kRotation;
    // The span comes from the keys and the clock's length from the record, in seconds; GetMotion
    // stretches one onto the other. A ping-pong of 1.5 seconds gets a clock of 3000 ms, whatever
    // the length of the recording.
    sampleSpan_ = GetSpanOfData();
    SetLength(sampled->timeLen * (playMode_ == PlayMode::PingPong ? 2000 : 1000));

    const math3d::Vector3 &angles = sampled->trkRotate;
    const TransInfo placement = {
        sampled->trkPosition, {angles.x, angles.y, angles.z}, sampled->trkScale, uint8_t(math3d::EulerOrder::YZX)};
    // The record's placement is combined with the offset the track already has, and does not
    // replace it.
    Transform frame, offset = GetOffset();
    placement.ToTransform(frame);
    offset.Combine(frame);
    SetOffset(offset);
    return true;
}

// Scales the positions in the data itself, so other tracks that play the same data change too.
void TrackSampled::ScaleOffset(float factor) {
    TrackBase::ScaleOffset(factor);
    // ScalePositions scales all segments, so only the first one calls it.
    if (data_ && segment_ == 0) data_->ScalePositions(factor);
}

void TrackSampled::SetLoop(bool loop) {
    TrackBase::SetLoop(loop);
    // Also kept in the data, where BindSegment reads it for tracks that are bound later.
    if (data_) data_->settings.loop = loop;
}

// --- Keys

uint16_t TrackSampled::GetKeyCount() const { return data_ ? data_->GetKeyCount() : 0; }

float TrackSampled::GetKeyTime(int key) const {
    // 0 is also the time of a missing key, so check GetKeyCount to tell them apart.
    return data_ && data_->HasKey(key) ? data_->GetKeyTimes().GetKeys()[size_t(key)] : 0;
}

int TrackSampled::GetKeyIndex(float time) const { return GetKeyCount() ? data_->GetKeyTimes().Locate(time).key : -1; }

void TrackSampled::GetKeyTransform(math3d::Matrix &out, int key) const {
    if (data_) data_->GetKeyMatrix(out, key);
}

// The last key determines the length. Together with the first, it also determines how far a loop moves.
void TrackSampled::OnKeysChanged() {
    // Read before the clock is fitted again, and set at the end, limited to the new range.
    const float time = GetTime();
    // If only an inner key has moved, the span is the same and the clock keeps its length, which
    // InitFromEffectData may have set to something other than the span.
    if (sampleSpan_ != GetSpanOfData()) FitClockToData();
    // Setting the same bits again makes the track use the changed keys.
    SetAccumulate(GetAccumulate());
    SetTime(std::min(time, float(clock_.GetRangeEnd())));
}

void TrackSampled::SetKeyTransform(int key, const math3d::Matrix &matrix) {
    // OnKeysChanged reads data_, so the editing functions call it only after they have found data
    // and made a change.
    if (!data_ || !data_->HasKey(key)) return;
    data_->SetKeyTransform(key, matrix, TransChannel::kAll);
    OnKeysChanged();
}

std::optional<uint16_t> TrackSampled::AddKey(float time) {
    const std::optional<uint16_t> key = data_ ? data_->AddKey(time) : std::nullopt;
    if (key) OnKeysChanged();
    return key;
}

void TrackSampled::RemoveKey(int key) {
    if (data_ && data_->RemoveKey(key)) OnKeysChanged();
}

bool TrackSampled::SetKeyTime(int key, float time) {
    if (!data_ || !data_->MoveKey(key, time)) return false;
    OnKeysChanged();
    return true;
}

void TrackSampled::ScaleKeyTimes(float factor) {
    if (data_ && data_->ScaleKeyTimes(factor)) OnKeysChanged();
}

bool TrackSampled::Save(const char *path) const {
    game::IResFileSystem &files = *common::g_interfaces.resFileSystem;
    std::string machinePath;
    // The order counts: the file is written only once its path has been resolved.
    if (!data_ || !path || !files.GetAbsolutePath(machinePath, path) || !data_->SaveFile(machinePath)) return false;
    // Make sure that the next load reads the new file, whatever resource names it has.
    for (int i = 0; const char *root = files.GetResourceRoot(i); ++i) {
        std::string folder;
        // Roots can overlap, so the loop goes on after a match. The slash keeps the root /game/res
        // from matching /game/res2/a. A root that cannot be resolved is skipped.
        if (!files.GetAbsolutePath(folder, root) || !machinePath.starts_with(folder + '/')) continue;
        // Skips the folder and its slash: /game/res/tracks/a under /game/res becomes tracks/a.
        const char *name = machinePath.c_str() + folder.size() + 1;
        files.RemoveResCache(name, "");
        TrackDataMgr::Instance().OnFileSaved(name, *data_);
    }
    return true;
}

} // namespace kivo::world
