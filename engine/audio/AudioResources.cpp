// Contains the functions of the audio service that create, share, and release sounds, projects, events, and cues.

#include "engine/audio/Audio.h"
#include "engine/audio/CueMusic.h"
#include "engine/audio/EventProject.h"
#include "engine/audio/Sound.h"
#include "engine/common/Hash.h"
#include "engine/common/log/LogOnce.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/game/IResFileSystem.h"
#include "platform/Files.h"

#include <cstring>

namespace kivo::audio {

using common::LogError;
using common::LogPrint;
using common::LogWarning;

static int32_t KeyOf(const std::string &name) { return int32_t(common::HashString(name.c_str())); }

static std::string Normalize(const char *path) {
    std::string normal = path;
    if (const game::IResFileSystem *resources = common::g_interfaces.resFileSystem)
        resources->NormalizePath(normal, path);
    return normal;
}

template <class Table>
static auto *Find(const Table &table, const typename Table::key_type &key) {
    const auto found = table.find(key);
    return found == table.end() ? nullptr : found->second.get();
}

// Sounds

// Sounds from the same file that differ in these flags have separate data.
static constexpr uint32_t kModeFlags = kSoundLooped | kSoundStream | kSound3D;

FileState LookAt(const char *name) {
    const game::IResFileSystem *resources = common::g_interfaces.resFileSystem;
    if (!resources || !name) return std::nullopt;
    const auto file = platform::InputFile::Open(platform::FindPathNoCase(resources->GetWritePath(name)));
    return file ? FileState(file->GetIdentity()) : std::nullopt;
}

FModSound *Audio::ShareData(const char *name, uint32_t flags, const FileState &file,
                            const std::function<sound::SoundPtr()> &load) {
    const auto lock = Lock();
    if (!system_ || !name) return nullptr;
    const std::pair key(KeyOf(name), flags & kModeFlags);
    const auto [first, behind] = soundData_.equal_range(key);
    FModSound *data = first == behind ? nullptr : std::prev(behind)->second.get();
    if (!data || (file && file != data->file)) {
        sound::SoundPtr loaded = load();
        if (!loaded) return nullptr;
        data = soundData_.emplace(key, std::make_unique<FModSound>(std::move(loaded), flags, file))->second.get();
        data->SetName(common::SharedString(name));
        data->SetNameKey(uint32_t(key.first));
    }
    data->AddRef();
    return data;
}

// Keeps recently decoded sounds, because sounds such as explosions are played repeatedly, and decoding five seconds of
// Ogg takes half a frame. Identifies files by their contents, because a script may have saved the file again, or a
// patch may have replaced it.
sound::SoundPtr Audio::Decode(const char *path, uint32_t flags) {
    constexpr size_t kMaxKept = 16 << 20, kMaxSize = kMaxKept / 8;
    const sound::SoundMode mode{.isLooped = (flags & kSoundLooped) != 0,
                                .is3D = (flags & kSound3D) != 0,
                                .longestKept = flags & kSoundStream ? 0 : INFINITY};
    game::IResFileSystem *resources = common::g_interfaces.resFileSystem;
    game::FilePtr file = resources && mode.longestKept > 0 ? resources->Open(path) : nullptr;
    if (file && file->GetSize() > kMaxSize) file.reset();
    const std::string_view bytes(file ? file->GetData() : "", file ? file->GetSize() : 0);
    for (const Decoded &known : decoded_)
        if (known.modeFlags == (flags & kModeFlags) && known.file == bytes) return known.sound;

    sound::SoundPtr loaded;
    if (!Succeeds("Audio::CreateFModSound", system_->CreateSound({path}, mode, loaded)))
        LogPrint(kNoteLevel, "FMOD error! fail to load %s", path);
    if (!file || !loaded || !loaded->samples || loaded->GetMemorySize() > kMaxSize) return loaded;
    decoded_.push_back({std::string(bytes), flags & kModeFlags, loaded});
    size_t size = 0;
    for (const Decoded &known : decoded_) size += known.GetSize();
    for (; size > kMaxKept; decoded_.pop_front()) size -= decoded_.front().GetSize();
    return loaded;
}

FModSound *Audio::CreateFModSound(const char *path, uint32_t flags) {
    return ShareData(path, flags, LookAt(path), [&] {
        if (flags & kSoundHardware) LogWarning("Sound %s is created in HARDWARE mode", path);
        return Decode(path, flags);
    });
}

ISound *Audio::InitFromRaw(const void *samples, const RawSoundInfo &info, GroupType group) {
    FModSound *data = ShareData(info.name.c_str(), 0, std::nullopt, [&] {
        const std::span bytes(static_cast<const std::byte *>(samples), samples ? info.length : 0);
        sound::SoundPtr made;
        if (system_->CreateSound(bytes, {info.sampleRate, info.channels}, made) != sound::Result::Ok)
            LogError("CreateSound faild, Could not load sound stream data!");
        return made;
    });
    return CreateSoundFromFModSound(data, group);
}

ISound *Audio::CreateSoundFromFModSound(FModSound *data, GroupType group) {
    const auto lock = Lock();
    return system_ && data ? liveSounds_.emplace_back(new Sound(*this, *data, group)) : nullptr;
}

ISound *Audio::CreateSound(const char *path, uint32_t flags, GroupType group) {
    return CreateSoundFromFModSound(CreateFModSound(path, flags), group);
}

void Audio::ReleaseSound(Sound &sound) {
    const auto lock = Lock();
    sound.Stop();
    std::erase(liveSounds_, &sound);
    auto data = soundData_.lower_bound({int32_t(sound.GetKey()), sound.GetFlags() & kModeFlags});
    while (data->second.get() != &sound.GetData()) ++data;
    if (data->second->DecRef() == 0) soundData_.erase(data);
}

// Projects and events

IEventProject *Audio::LoadEvents(const char *projectFile) {
    const auto lock = Lock();
    if (!events_ || !projectFile) return nullptr;
    const std::string path = Normalize(projectFile);
    if (EventProject *known = Find(projects_, KeyOf(path))) return known;

    sound::Project *project = nullptr;
    std::string remark;
    if (const sound::Result result = events_->Load(path, project, remark); result != sound::Result::Ok) {
        if (!remark.empty())
            common::LogErrorOnce(path + " is malformed: " + remark);
        else if (result == sound::Result::FileNotFound)
            common::LogErrorOnce(path + " was not found");
        else
            common::LogErrorOnce(path + " cannot be read: " + sound::ErrorText(result));
        return nullptr;
    }
    if (project->IsForeign())
        LogWarning("%s was made by another tool, so its events, cues, and reverbs are silent", path.c_str());
    if (!remark.empty()) LogWarning("Event project %s: unknown attribute %s", path.c_str(), remark.c_str());
    LogPrint(kNoteLevel, "-----Load %s succeed!", path.c_str());
    return (projects_[KeyOf(path)] = std::make_unique<EventProject>(*this, *project, path)).get();
}

// A project that can have events stays loaded, because speakers and effects keep raw pointers to events.
bool Audio::UnloadEvents(const char *projectFile) {
    const auto lock = Lock();
    if (!events_ || !projectFile || !*projectFile) return false;
    const int32_t key = KeyOf(Normalize(projectFile));
    const EventProject *project = Find(projects_, key);
    if (!project || project->GetData().IsForeign()) return false;
    if (const int count = project->GetEventCount()) {
        LogWarning("unable to unload event project %s which has %d events inside!", projectFile, count);
        return false;
    }
    const sound::Project &data = project->GetData();
    projects_.erase(key);
    events_->Unload(data);
    return true;
}

void Audio::FreeAllEventData() {
    const auto lock = Lock();
    for (const auto &[key, project] : projects_) project->GetData().FreeUnusedData();
}

EventProject *Audio::FindProjectForPath(const char *path, std::string &innerPath) const {
    const char *separator = path ? std::strpbrk(path, "\\/") : nullptr;
    if (!separator) return nullptr;
    innerPath = framework::ToMachinePath(separator + 1);
    for (const auto &[key, project] : projects_)
        if (sys::EqualsNoCase({path, separator}, project->GetName())) return project.get();
    return nullptr;
}

bool Audio::IsEventExist(const char *path) {
    const auto lock = Lock();
    std::string innerPath;
    const EventProject *project = FindProjectForPath(path, innerPath);
    return project && project->GetData().FindEvent(innerPath);
}

int Audio::GetEventCount() {
    const auto lock = Lock();
    return events_ ? events_->GetEventCount() : 0;
}

bool Audio::GetEventName(int id, char *buffer, uint32_t size) {
    const auto lock = Lock();
    return events_ && CopyEventName("Audio::GetEventName", events_->GetEvent(id), buffer, size);
}

AudioEvent *Audio::NewAudioEvent(const char *path, bool oneShot) {
    const auto lock = Lock();
    std::string innerPath;
    EventProject *project = FindProjectForPath(path, innerPath);
    return project ? project->CreateAudioEvent(innerPath.c_str(), oneShot) : nullptr;
}

IAudioEvent *Audio::CreateEvent(const char *path, bool oneShot) { return NewAudioEvent(path, oneShot); }

bool Audio::PlayEvent(const char *path, float volume, const Vector3 &position, IAudioEvent **out,
                      common::IEvent *endEvent) {
    const auto lock = Lock();
    AudioEvent *event = NewAudioEvent(path, true);
    if (!event) return false;
    if (event->Is3D()) event->Set3DAttributes(position, {});
    event->SetAutoRelease();
    event->Play(kOwnPriority, volume);
    event->SetEndEvent(AudioEvent::EndEvent(endEvent));
    if (out) *out = event;
    return true;
}

// Music

ICueMusic *Audio::GetCue(const char *name) {
    const auto lock = Lock();
    if (!events_ || !name || !*name) return nullptr;
    const std::string normal = Normalize(name);
    if (IsFound("Audio::getCues()", FindCue(normal)))
        return cues_.emplace_back(std::make_unique<CueMusic>(*this, normal)).get();
    LogError("Cue not found: %s", normal.c_str());
    return nullptr;
}

bool Audio::PlayCue(const char *name) {
    const auto lock = Lock();
    if (!name) return false;
    const int32_t key = KeyOf(Normalize(name));
    ICueMusic *cue = Find(ownCues_, key);
    if (!cue && (cue = GetCue(name))) ownCues_[key].reset(cue);
    if (cue) cue->SetActive(true);
    return cue;
}

void Audio::StopCue(const char *name) {
    const auto lock = Lock();
    if (!name) return;
    const std::string normal = Normalize(name);
    for (const auto &cue : cues_)
        if (cue->IsCueOn(normal)) cue->SetActive(false);
    if (sound::Cue *cue = FindCue(normal)) cue->End();
}

void Audio::StopAllCues() {
    const auto lock = Lock();
    for (const auto &cue : cues_) cue->SetActive(false);
    StopUnusedCues();
}

void Audio::StopUnusedCues() {
    const auto lock = Lock();
    for (const std::string &name : std::exchange(releasedCues_, {}))
        if (std::ranges::none_of(cues_, [&](const auto &cue) { return cue->IsCueOn(name); })) StopCue(name.c_str());
}

void Audio::RemoveCue(const CueMusic &cue) {
    const auto lock = Lock();
    std::erase_if(cues_, [&](const auto &own) { return own.get() == &cue; });
}

void Audio::EnumerateCues(const std::function<bool(const char *name, int id)> &visitor) {
    const auto lock = Lock();
    if (events_) events_->VisitCues(visitor);
}

bool Audio::SetCueParameter(const char *name, float value) {
    const auto lock = Lock();
    const auto result = events_ && name ? events_->SetMusicParameter(name, value) : sound::Result::NotFound;
    return result != sound::Result::NotFound && Succeeds("Audio::SetCueParameter()", result);
}

float Audio::GetMusicParameter(const char *name) {
    const auto lock = Lock();
    return events_ && name ? events_->GetMusicParameter(name).value_or(0) : 0;
}

} // namespace kivo::audio
