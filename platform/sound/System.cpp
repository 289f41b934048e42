#include "platform/sound/System.h"

#include "platform/sound/ChannelTable.h"
#include "platform/sound/Output.h"
#include "platform/sound/PcmStream.h"

namespace platform::sound {

uint32_t System::GetVersion() { return 0x00044457; }

System::System(const FileCallbacks &files) : files_(files) {}
System::~System() {
    if (channels_) PcmStream::SetMixer(nullptr); // otherwise, another System has the mixer
}

Result System::Create(const SystemSetup &setup, std::unique_ptr<System> &system) {
    if (setup.channelCount < 1) return Result::InvalidParameter;
    const int count = std::min(setup.channelCount, kMaxChannels);
    std::unique_ptr<System> made(new System(setup.files));
    if (!made->mixer_.Open()) return Result::Output;
    made->channels_ = std::make_unique<ChannelTable>(count, setup.files, made->mixer_, made->room_);

    if (setup.hasOutput) {
        made->output_ = std::make_unique<Output>([self = made.get()](std::span<int16_t> samples) {
            self->mixer_.Render(samples);
            self->channels_->OnRendered();
        });
        if (!made->output_->Open() || !made->channels_->StartFeeder()) return Result::Output;
    }
    PcmStream::SetMixer([output = made->output_.get()] {
        if (output) output->Start();
    });
    system = std::move(made);
    return Result::Ok;
}

bool System::StartMixer() {
    std::call_once(start_, [this] {
        if (!output_ || !starter_.Start([this](std::stop_token) { OpenMixer(); })) OpenMixer();
    });
    return !hasFailed_;
}

void System::OpenMixer() {
    hasFailed_ = !mixer_.Start(channels_->GetSourceCount());
    if (hasFailed_) return channels_->OnMixerFailed();
    channels_->Open();
    if (output_) output_->Start(); // last, so that the first thing heard is the first sound's beginning
}

void System::Update() {
    if (output_) output_->UpdateDevice();
    UpdateRoom();
    channels_->ChooseLoop();
    channels_->CountPlaying(); // this also releases the sounds and files of channels that have ended
}

void System::EndFrame() { channels_->EndFrame(); }

void System::Render(std::span<int16_t> samples) {
    constexpr size_t kBlock = Mixer::kBlockFrames * Mixer::kChannels;
    channels_->EndFrame();
    for (size_t at = 0; at < samples.size(); at += kBlock) {
        channels_->FeedStreams();
        mixer_.Render(samples.subspan(at, std::min(kBlock, samples.size() - at)));
    }
}

void System::SetSuspended(bool isSuspended) { channels_->SetSuspended(isSuspended); }

void System::GetBufferSize(uint32_t &frames, int &count) const {
    frames = Mixer::kBlockFrames;
    count = Output::kBufferCount;
}

Result System::CreateSound(const FileSlice &file, SoundMode mode, SoundPtr &sound) {
    return StartMixer() ? LoadSound(files_, file, mode, sound) : Result::Output;
}

Result System::CreateSound(std::span<const std::byte> samples, Format format, SoundPtr &sound) {
    return StartMixer() ? MakeSound(samples, format, sound) : Result::Output;
}

Result System::PlaySound(SoundPtr sound, const Playback &playback, Channel &channel) {
    return sound ? channels_->Play(std::move(sound), playback, channel) : Result::InvalidParameter;
}

bool System::HasChannelFor(int priority) const { return channels_->HasChannelFor(priority); }
int System::GetChannelsPlaying() const { return channels_->CountPlaying(); }

ChannelGroup &System::CreateChannelGroup(const ChannelGroup *parent, bool hasReverb) {
    return groups_.emplace_back(*channels_, parent, hasReverb);
}

Result System::SetListener(const Listener &listener) {
    for (const Vector &vector : {listener.position, listener.velocity, listener.forward, listener.up})
        if (!IsNumber(vector)) return Result::InvalidParameter;
    channels_->SetListener(listener_ = listener);
    return Result::Ok;
}

Result System::SetSpace(const SpaceSettings &settings) {
    if (!(settings.dopplerScale >= 0 && settings.distanceFactor > 0 && settings.rolloffScale >= 0))
        return Result::InvalidParameter;
    mixer_.SetSpace(space_ = settings);
    channels_->SetRolloff(settings.rolloffScale);
    return Result::Ok;
}

Result System::SetGlobalReverb(int preset) {
    if (preset < kNoReverb || preset >= kReverbPresetCount) return Result::InvalidParameter;
    room_.SetGlobal(preset);
    UpdateRoom();
    return Result::Ok;
}

void System::UpdateRoom() { room_.Update(listener_.position, mixer_.IsQuiet()); }

bool System::HasRecordDriver() const { return output_ && output_->HasMicrophone(); }
bool System::IsRecording() const { return output_ && output_->IsMicrophoneOpen(); }

Result System::RecordStart(RecordBuffer &buffer) {
    return output_ && output_->OpenMicrophone(buffer) ? Result::Ok : Result::Record;
}

void System::RecordStop() {
    if (output_) output_->CloseMicrophone();
}

} // namespace platform::sound
