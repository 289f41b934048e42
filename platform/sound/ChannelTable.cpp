#include "platform/sound/ChannelTable.h"

#include "platform/sound/OpenAl.h"
#include "platform/sound/Stream.h"

namespace platform::sound {

static constexpr float kMinPitch = 1.0f / 1024, kMaxPitch = 255;
// If a game starts a song and then loads for seconds, the frame ends by itself, so that the song is heard: when nothing
// has joined the frame for kMaxPause, and at the latest after kMaxWait. That leaves time for the layers of a
// piece of music, which may come one by one from a slow disk. After a click the pause is shorter, because a button that
// loads a level must click at once.
static constexpr std::chrono::milliseconds kMaxPause(100), kMaxWait(300), kPauseAfterClick(15);

static uint32_t MakeSource(ALint resampler) {
    ALuint source = 0;
    alGenSources(1, &source);
    alSourcei(source, AL_SOURCE_RESAMPLER_SOFT, resampler);
    return source;
}

static bool IsLoop(const ChannelTable::Slot *slot) { return slot->sound->mode.isLooped && !slot->playback.isOneShot; }

static void Clear(uint32_t source) {
    alSourceRewind(source);
    alSourcei(source, AL_BUFFER, 0);
}

void ChannelTable::Open() {
    std::lock_guard lock(mutex_);
    reverb_ = room_.Open();
    const ALint resampler = FindResampler();
    for (FadingSource &fading : fadingSources_) fading.source = MakeSource(resampler);
    for (Slot *slot : channels_) {
        slot->source = MakeSource(resampler);
        if (slot->sound) Begin(*slot);
    }
    ApplyFrameChanges();
}

void ChannelTable::OnMixerFailed() {
    std::lock_guard lock(mutex_);
    isRefused_ = true;
    for (Slot &slot : slots_)
        if (slot.sound) Free(slot);
}

ChannelTable::~ChannelTable() {
    feeder_ = {};
    for (const Slot *slot : channels_) alDeleteSources(1, &slot->source);
    for (const FadingSource &fading : fadingSources_) alDeleteSources(1, &fading.source);
}

Result ChannelTable::Play(SoundPtr sound, const Playback &playback, Channel &channel) {
    const bool is3D = sound->mode.is3D, isLooped = sound->mode.isLooped && !playback.isOneShot;
    std::shared_ptr<Stream> stream;
    if (!sound->samples && !playback.waits) {
        stream = std::make_shared<Stream>(files_, sound->file, is3D, isLooped);
        if (Result result = stream->Open(); result != Result::Ok) return result;
    }

    std::lock_guard lock(mutex_);
    if (isRefused_) return Result::Output;
    Slot &slot = Take(playback.waits);
    slot.startOrder = ++startCount_;
    slot.sound = std::move(sound);
    slot.stream = std::move(stream);
    slot.playback = playback;
    slot.isHeld = IsHeld(slot);
    slot.frame = JoinFrame(slot);
    slot.isRunning = false;
    slot.position = 0;
    ++busyCount_;
    if (slot.source) Begin(slot);

    channel.table_ = this;
    channel.slot_ = slot.index;
    channel.generation_ = slot.generation;
    return Result::Ok;
}

// The distances within the limits of the mixer.
static Distances GetDistances(const Playback &playback) {
    const float min = Bound(playback.distances.min, 1e-6f, kFarthest);
    return {min, Bound(playback.distances.max, min, kFarthest)};
}

void ChannelTable::Begin(Slot &slot) {
    const ALuint source = slot.source;
    const Playback &playback = slot.playback;
    const SoundMode &mode = slot.sound->mode;
    const bool hasReverb = playback.group && playback.group->hasReverb_;
    const auto [min, max] = GetDistances(playback);
    slot.playbackSpeed = {};
    slot.isFadedOut = slot.isAudible = false;
    alSourcei(source, AL_DIRECT_CHANNELS_SOFT, !mode.is3D);
    alSourcei(source, AL_LOOPING, IsLoop(&slot) && slot.sound->samples);
    alSource3i(source, AL_AUXILIARY_SEND_FILTER, hasReverb ? ALint(reverb_) : AL_EFFECTSLOT_NULL, 0, AL_FILTER_NULL);
    alSourcef(source, AL_REFERENCE_DISTANCE, min);
    alSourcef(source, AL_MAX_DISTANCE, max);
    if (!slot.sound->samples) {
        if (!slot.stream) slot.stream = std::make_shared<Stream>(files_, slot.sound->file, mode.is3D, IsLoop(&slot));
        isFeedingDue_ = true;
        wake_.notify_one();
    } else {
        // Use a queue, even for one buffer: with a buffer set directly, OpenAL Soft 1.24 plays beyond the end of a
        // short loop.
        const ALuint id = slot.sound->samples->GetId();
        alSourceQueueBuffers(source, 1, &id);
    }
    ApplyPosition(slot);
    ApplyLevels(slot);
}

ChannelTable::Slot &ChannelTable::Take(bool waits) {
    for (Slot *slot : channels_)
        if (!IsBusy(*slot)) return *slot;
    const auto free = std::ranges::find(slots_, nullptr, &Slot::sound);
    Slot &spare = free == slots_.end() ? AddSlot() : *free;
    if (waits) return spare;
    // Among equally important sounds, loops are taken last, unless they use more than half of the channels. Then the
    // softest is taken, because the oldest may be a voice nearby. The newest quarter is spared, or the next footstep
    // would cut off a soft click.
    const bool areMany = 2 * std::ranges::count_if(channels_, IsLoop) > std::ssize(channels_);
    auto worth = [&](const Slot *slot) {
        const bool isNew = startCount_ - slot->startOrder < channels_.size() / 4;
        return std::tuple(-slot->playback.priority, IsLoop(slot) != areMany, isNew, GetLoudness(*slot),
                          slot->startOrder);
    };
    Slot *&taken = *std::ranges::min_element(channels_, {}, worth);
    IsLoop(taken) ? PassChannel(taken, spare) : Free(*taken);
    return *taken;
}

// Moves a channel to another slot. Its sound must be a loop, if it has one.
void ChannelTable::PassChannel(Slot *&channel, Slot &next) {
    Slot &last = *std::exchange(channel, &next);
    if (last.source && !FadeOut(last)) Clear(last.source);
    last.stream.reset();
    next.source = std::exchange(last.source, 0);
}

void ChannelTable::ChooseLoop() {
    std::lock_guard lock(mutex_);
    auto worth = [&](const Slot &slot) { // a paused loop needs no channel
        return std::pair(-slot.playback.priority, slot.isHeld ? 0 : GetLoudness(slot));
    };
    Slot *next = nullptr;
    for (Slot &slot : slots_)
        if (IsWaiting(slot) && !slot.isHeld && (!next || worth(slot) > worth(*next))) next = &slot;
    if (!next) return;

    auto channelWorth = [&](Slot *slot) {
        if (!IsBusy(*slot)) return std::pair(INT_MIN, 0.f);
        // 2D loops keep their channels, even if they are silent or paused.
        return IsLoop(slot) && slot->sound->mode.is3D ? worth(*slot) : std::pair(INT_MAX, 0.f);
    };
    Slot *&least = *std::ranges::min_element(channels_, {}, channelWorth);
    const auto [priority, loudness] = worth(*next);
    // Must be clearly louder. Otherwise, two loops that are equally loud would take turns.
    if (std::pair(priority, 0.8f * loudness) <= channelWorth(least)) return;
    PassChannel(least, *next);
    next->position = std::fmod(next->position, double(next->sound->frameCount));
    Begin(*next);
}

bool ChannelTable::IsBusy(Slot &slot) {
    if (!slot.sound) return false;
    if (!slot.source) return true; // it is waiting for the mixer
    const bool hasEnded =
        slot.stream ? slot.stream->HasEnded(slot.source) : GetSourceInt(slot.source, AL_SOURCE_STATE) == AL_STOPPED;
    if (hasEnded) Free(slot);
    return !hasEnded;
}

void ChannelTable::Free(Slot &slot) {
    if (slot.source && !FadeOut(slot)) Clear(slot.source);
    if (slot.sound) --busyCount_;
    slot.stream.reset();
    slot.sound.reset();
    ++slot.generation;
}

// An audible sound leaves the slot together with its source, and the slot gets a free source. False if the sound can be
// stopped immediately.
bool ChannelTable::FadeOut(Slot &slot) {
    if (GetSourceInt(slot.source, AL_SOURCE_STATE) != AL_PLAYING) return false;
    const auto hold = mixer_.Hold();
    const uint64_t now = mixer_.GetMixedFrames();
    // Nothing has started since SyncWithMixer.
    const bool isAudible = now > pacedFrames_ ? !slot.isFadedOut : slot.isAudible;
    if (!isAudible) return false;
    DropFaded();
    FadingSource &fading = *std::ranges::find(fadingSources_, nullptr, &FadingSource::sound);
    std::swap(fading.source, slot.source);
    fading.sound = slot.sound;
    fading.stream = slot.stream;
    fading.since = now;
    alSourcef(fading.source, AL_GAIN, 0);
    ++busyCount_;
    return true;
}

// Call while the mixer is held.
void ChannelTable::DropFaded() {
    for (FadingSource &fading : fadingSources_) {
        if (!fading.sound || fading.since == mixer_.GetMixedFrames()) continue;
        Clear(fading.source);
        faded_.push_back({std::exchange(fading.sound, nullptr), std::exchange(fading.stream, nullptr)});
    }
}

// Releases the lock while it destroys the sounds.
void ChannelTable::DestroyFaded(std::unique_lock<std::mutex> &lock) {
    if (faded_.empty()) return;
    std::vector<Faded> faded = std::exchange(faded_, {});
    busyCount_ -= int(faded.size());
    lock.unlock();
    faded.clear();
    lock.lock();
}

bool ChannelTable::HasChannelFor(int priority) {
    std::lock_guard lock(mutex_);
    return std::ranges::any_of(channels_,
                               [&](Slot *slot) { return !IsBusy(*slot) || slot->playback.priority >= priority; });
}

int ChannelTable::CountPlaying() {
    std::lock_guard lock(mutex_);
    int count = 0;
    for (Slot *slot : channels_) count += IsBusy(*slot);
    return count;
}

void ChannelTable::StopGroup(const ChannelGroup &stopped) {
    std::lock_guard lock(mutex_);
    for (Slot &slot : slots_)
        for (const ChannelGroup *group = slot.playback.group; group && slot.sound; group = group->parent_)
            if (group == &stopped) Free(slot);
}

// Ends the frame, because a game that is about to load for seconds does not.
void ChannelTable::SetSuspended(bool isSuspended) {
    ChangeAll([&] { isSuspended_ = isSuspended; });
    if (isSuspended) EndFrame();
}

void ChannelTable::SetRolloff(float rolloff) {
    ChangeAll([&] { rolloff_ = Bound(rolloff, 0, 1e6f); });
}

void ChannelTable::ApplyLevels(Slot &slot) {
    const Playback &playback = slot.playback;
    if (const bool isHeld = IsHeld(slot); isHeld != slot.isHeld) {
        slot.isHeld = isHeld;
        slot.frame = JoinFrame(slot);
    }
    if (playback.pitch != slot.pitch) JoinFrame(slot);
    if (!slot.source) return;
    ApplyGain(slot);
    alSourcef(slot.source, AL_ROLLOFF_FACTOR, rolloff_);
}

float ChannelTable::GetGain(const Playback &playback) {
    float gain = playback.isMute ? 0 : Bound(playback.volume, 0, 1);
    for (const ChannelGroup *group = playback.group; group; group = group->parent_)
        gain *= group->isMute_ ? 0 : group->volume_;
    return gain;
}

void ChannelTable::ApplyGain(const Slot &slot) {
    alSourcef(slot.source, AL_GAIN, slot.isFadedOut ? 0 : GetGain(slot.playback));
}

static float DistanceToListener(const Playback &playback) {
    Vector listener;
    alGetListener3f(AL_POSITION, &listener.x, &listener.y, &listener.z);
    return Distance(listener, ToMixer(playback.position));
}

// Uses the mixer's distance model, but also works for paused sounds. 2D loops such as music count as louder than any 3D
// sound, because the player would miss them everywhere.
float ChannelTable::GetLoudness(const Slot &slot) const {
    const float gain = GetGain(slot.playback);
    if (!slot.sound->mode.is3D) return IsLoop(&slot) ? 100 * gain : gain;
    const auto [min, max] = GetDistances(slot.playback);
    return gain * min / (min + rolloff_ * (Bound(DistanceToListener(slot.playback), min, max) - min));
}

// The mixer positions only mono sounds, and pans them for loudspeakers in front. With headphones, a sound halfway to
// the side would be heard in one ear only. So sounds are a third of a circle wide, and those next to the listener, such
// as the player's own steps, surround it.
void ChannelTable::ApplyPosition(Slot &slot) {
    constexpr float kWidth = 0.87f; // of the distance
    if (!slot.source) return;
    const Vector position = ToMixer(slot.playback.position), velocity = ToMixer(slot.playback.velocity);
    alSource3f(slot.source, AL_POSITION, position.x, position.y, position.z);
    alSource3f(slot.source, AL_VELOCITY, velocity.x, velocity.y, velocity.z);
    const float near = Bound(slot.playback.distances.min / 2, 0, 1);
    alSourcef(slot.source, AL_SOURCE_RADIUS, std::max(near, kWidth * DistanceToListener(slot.playback)));
}

// Does not wait for the lock, because freeing a long sound may take long. In that case, SyncWithMixer updates the
// positions.
void ChannelTable::SetListener(const Listener &listener) {
    mixer_.SetListener(listener);
    const std::unique_lock lock(mutex_, std::try_to_lock);
    if (!lock) return;
    for (Slot &slot : slots_)
        if (slot.sound) ApplyPosition(slot);
}

bool ChannelTable::IsHeld(const Slot &slot) const {
    bool isHeld = isSuspended_ || slot.playback.isPaused;
    for (const ChannelGroup *group = slot.playback.group; group; group = group->parent_)
        isHeld |= slot.startOrder <= group->lastHeld_;
    return isHeld;
}

uint64_t ChannelTable::JoinFrame(const Slot &slot) {
    const Sound &sound = *slot.sound;
    const bool isClick = sound.samples && !sound.mode.isLooped && sound.GetLength() <= 1000;
    const auto now = std::chrono::steady_clock::now();
    if (!std::exchange(isFrameOpen_, true)) firstJoined_ = frameEnd_ = now;
    frameEnd_ = std::max(frameEnd_, now + (isClick ? kPauseAfterClick : kMaxPause));
    return frame_;
}

void ChannelTable::EndFrame() {
    std::lock_guard lock(mutex_);
    if (!isFrameOpen_) return;
    CloseFrame();
    ApplyFrameChanges();
}

void ChannelTable::CloseFrame() {
    ++frame_;
    isFrameOpen_ = false;
    for (Slot &slot : slots_) slot.pitch = slot.playback.pitch;
}

// Whether all streams that start in this frame have enough data. Does not wait for streams that cannot be read.
bool ChannelTable::IsReady(uint64_t frame) const {
    return std::ranges::none_of(slots_, [&](const Slot &slot) {
        return slot.frame == frame && slot.stream && !slot.isHeld && !slot.stream->IsPrimed() &&
               !slot.stream->IsExhausted() && GetSourceInt(slot.source, AL_SOURCE_STATE) == AL_INITIAL;
    });
}

// Applies the changes of the frames that have ended, as far as they are ready.
void ChannelTable::ApplyFrameChanges() {
    const auto hold = mixer_.Hold();
    DropFaded();
    SyncWithMixer();
    mixer_.GetPausing().clear();
    uint64_t checkedFrame = 0;
    bool isReady = false;
    for (Slot &slot : slots_) {
        if (!slot.sound || slot.frame == frame_) continue;
        if (!slot.source) {
            slot.isRunning = IsWaiting(slot) && !slot.isHeld;
            continue;
        }
        if (slot.isHeld) {
            PauseSlot(slot);
            continue;
        }
        if (std::exchange(slot.isFadedOut, false)) ApplyGain(slot);
        const ALint state = GetSourceInt(slot.source, AL_SOURCE_STATE);
        if (state != AL_INITIAL && state != AL_PAUSED) continue;
        if (slot.frame != checkedFrame) isReady = IsReady(checkedFrame = slot.frame);
        if (!isReady || (slot.stream && state == AL_INITIAL && !slot.stream->GoTo(slot.source, slot.position)))
            continue;
        if (state == AL_INITIAL && !slot.stream && slot.position > 0) {
            const double position = std::fmod(slot.position, double(slot.sound->frameCount));
            alSourcei(slot.source, AL_SAMPLE_OFFSET, std::max(ALint(position), 1)); // at 0, the mixer would not fade in
        }
        alSourcePlay(slot.source);
        slot.isRunning = true;
    }
}

// Pauses a sound. That takes a block if it is audible, and then the mixer pauses it, because the feeder may be busy for
// a long time. Call while the mixer is held, after SyncWithMixer.
void ChannelTable::PauseSlot(Slot &slot) {
    if (slot.isAudible) {
        if (!std::exchange(slot.isFadedOut, true)) ApplyGain(slot);
        mixer_.GetPausing().push_back(slot.source);
        return;
    }
    if (GetSourceInt(slot.source, AL_SOURCE_STATE) == AL_PLAYING) alSourcePause(slot.source);
    slot.isRunning = false;
}

// Follows what the mixer has played since the last call. Call while the mixer is held.
void ChannelTable::SyncWithMixer() {
    const uint64_t now = mixer_.GetMixedFrames(), passed = now - std::exchange(pacedFrames_, now);
    for (Slot &slot : slots_) {
        if (!slot.sound) continue;
        const double ratio = double(slot.sound->rate) / Mixer::kRate;
        const double speed = ratio * Bound(slot.pitch, kMinPitch, kMaxPitch);
        const ALint state = slot.source ? GetSourceInt(slot.source, AL_SOURCE_STATE) : AL_INITIAL;
        const bool isPlaying = state == AL_PLAYING;
        slot.isAudible = isPlaying && (passed > 0 ? !slot.isFadedOut : slot.isAudible);
        if (slot.isRunning && (isPlaying || state == AL_PAUSED)) { // paused by the mixer, after a block
            slot.playbackSpeed.Advance(isPlaying ? passed : std::min<uint64_t>(passed, Mixer::kBlockFrames));
            slot.position =
                slot.stream ? slot.stream->GetPosition(slot.source) : GetSourceInt(slot.source, AL_SAMPLE_OFFSET);
            slot.isRunning = isPlaying;
        } else if (slot.isRunning) {
            slot.position += double(passed) * speed;
        }
        if (!slot.source) continue;
        ApplyPosition(slot);
        if (slot.playbackSpeed.SetSpeed(speed))
            alSourcef(slot.source, AL_PITCH, float(slot.playbackSpeed.GetStep() / ratio));
    }
}

void ChannelTable::EndLoop(Slot &slot) {
    slot.playback.isOneShot = true;
    if (IsWaiting(slot)) return Free(slot);
    const auto hold = mixer_.Hold();
    if (slot.stream)
        slot.stream->EndLoop(slot.source);
    else if (slot.source)
        alSourcei(slot.source, AL_LOOPING, AL_FALSE);
}

bool ChannelTable::StartFeeder() {
    return feeder_.Start([this](std::stop_token stop) { RunFeeder(stop); });
}

void ChannelTable::RunFeeder(std::stop_token stop) {
    const std::stop_callback wakeToo(stop, [this] {
        std::lock_guard lock(mutex_);
        wake_.notify_one();
    });
    while (!stop.stop_requested()) {
        FeedStreams(stop);
        std::unique_lock lock(mutex_);
        wake_.wait(lock, [&] { return stop.stop_requested() || isFeedingDue_.exchange(false); });
    }
}

// Notifies without the lock, so the feeder may miss it. The next call comes a block later.
void ChannelTable::OnRendered() {
    if (busyCount_ == 0 && !room_.IsGliding()) return;
    isFeedingDue_ = true;
    wake_.notify_one();
}

// Feeds one block to each stream in turn, so that a new stream does not starve the others.
void ChannelTable::FeedStreams(std::stop_token stop) {
    room_.Glide();
    std::unique_lock lock(mutex_);
    const auto now = std::chrono::steady_clock::now();
    if (isFrameOpen_ && (now > frameEnd_ || now - firstJoined_ > kMaxWait)) CloseFrame();
    for (bool hasFed = true; hasFed && !stop.stop_requested();) {
        ApplyFrameChanges();
        DestroyFaded(lock);
        hasFed = false;
        for (Slot *slot : channels_) hasFed |= FeedBlock(*slot, lock);
    }
}

bool ChannelTable::FeedBlock(Slot &slot, std::unique_lock<std::mutex> &lock) {
    const std::shared_ptr<Stream> stream = slot.stream;
    if (!stream || !slot.source || !stream->Reclaim(slot.source)) return false;
    lock.unlock();
    stream->Decode();
    lock.lock();
    if (slot.stream != stream) return false;
    stream->Queue(slot.source);
    return true;
}

} // namespace platform::sound
