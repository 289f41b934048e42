#pragma once

#include "engine/world/track/TrackBase.h"
#include "engine/world/track/TrackDataMgr.h"

namespace kivo::world {

// Plays one segment of a TrackData. Its chain link plays the next segment. Without data, it does not move and has no
// keys.
class TrackSampled final : public TrackBase {
public:
    // Plays the segment and those after it. The data must outlive the track.
    void BindSegment(TrackData &data, uint16_t segment = 0);

    bool Init(const TrackParams &params) override;
    // Uses only the file's first segment, without its scale.
    bool InitFromEffectData(const SfxTrackData &record) override;
    bool LoadFromFile(const char *path) override;
    void ScaleOffset(float factor) override;
    void SetLoop(bool loop) override;

    uint16_t GetKeyCount() const override;
    float GetKeyTime(int key) const override;
    int GetKeyIndex(float time) const override;
    void GetKeyTransform(math3d::Matrix &out, int key) const override;
    void SetKeyTransform(int key, const math3d::Matrix &matrix) override;
    std::optional<uint16_t> AddKey(float time) override;
    void RemoveKey(int key) override;
    bool SetKeyTime(int key, float time) override;
    void ScaleKeyTimes(float factor) override;
    bool Save(const char *path) const override;

private:
    ~TrackSampled() override;
    void GetMotion(float time, Transform &motion) override;

    void UseSegment(TrackData &data, uint16_t segment);
    float GetSpanOfData() const;
    void FitClockToData();
    void OnKeysChanged();

    TrackData *data_ = nullptr;
    float sampleSpan_ = 0; // range of key times that the clock's length covers; both ways for ping-pong
    uint16_t segment_ = 0;
    uint16_t keyHint_ = 0;
    TrackDataPtr ownData_; // null in chain links, and if the data has another owner
};

} // namespace kivo::world
