/*
 * Keeps a list of texture frames and shows one after the other as its clock runs. The list is
 * filled through AddFrame, where the first texture also sets the size of the sprite. Update
 * measures the time since the previous update and hands it to Advance, which turns it into steps
 * and shows the frame that is then due. While there are frames, current_ must stay below their
 * number, because Advance subtracts it from the count and indexes with it.
 */
#include "engine/world2d/objects/Sprite2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/resource/ITextureGroup.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/world2d/XmlFiles.h"
#include "engine/world2d/anim/Periods.h"

namespace kivo::world2d {

using common::LogError;
using common::LogWarning;
using math3d::kTolerance;
using render::ITexture;

static void WarnOfSize() { LogWarning("the size of added texture is different from the size of sprite2d\n"); }

Sprite2D::Sprite2D(const char *name) : ImageQuad2D(name, ObjectKind::Sprite) { clock_.ResetUnbounded(); }

Sprite2D::~Sprite2D() {
    const utils::ScopedMemMonitor monitor("Clear World2d Sprite \"%s\"", GetNameOrBlank());
    // Done here and not left to the destructors of the members, which would run after the monitor
    // has gone out of scope.
    ReleaseResources();
    frames_.clear();
}

void Sprite2D::LoadFile(const char *path) {
    loops_ = true;
    // If loading fails, the duration stays 0 and Update does not advance the sprite, even if the
    // file has added frames by then.
    frequency_ = frameDuration_ = 0;
    const utils::XmlDoc root = ReadDocumentFile(path).value_or(utils::XmlDoc());
    if (!root) return LogError("Sprite %s open failed!", path);
    const utils::XmlDoc sprite = root.FindChild("Sprite"), sequence = sprite.FindChild("Sequence");
    if (sequence) AddFrames(sequence);
    const float length = xml::Float(sequence, "Time");
    const bool loops = xml::Bool(sequence, "PlayOnce"); // means the opposite of its name, and files rely on that
    LogDiagnostics("Sprite", path, sprite ? sprite : root);
    if (!sequence) return LogError("Sprite %s format failed!", path);
    if (frames_.empty()) return LogError("sprite2d has no texture frame!");
    // NaN passes the first comparison, so it needs the second one.
    if (length < kTolerance || !std::isfinite(length)) return LogError("the length of sprite2d cannot be negative!");
    loops_ = loops;
    // The time is that of the whole sequence, and is shared by all frames, including those from
    // before the load. 800 ms for 8 frames give 100 ms each, which is a frequency of 10.
    frameDuration_ = length / float(frames_.size());
    frequency_ = 1000 / frameDuration_;
}

void Sprite2D::AddFrames(const utils::XmlDoc &sequence) {
    const std::string path = xml::String(sequence, "TextureFile");
    const common::Held<render::ITextureGroup> group(common::g_interfaces.renderer->LoadTextureGroup(path.c_str()));
    int number = -1;
    xml::ForEachChild(sequence, {}, [&](const utils::XmlDoc &frame) {
        // Counts children with other names too, so this is the position in the element and not the
        // index of the frame.
        ++number;
        if (xml::Name(frame) != "Frame") return;
        const std::string name = xml::String(frame, "Clip");
        ITexture *clip = group ? group->GetClipByName(name.c_str()) : nullptr;
        if (group && !clip) frame->Reject({}, "Clip");
        if (clip && !AddFrame(GetFrameCount(), *clip))
            LogWarning("the size of the %sth texture of %d is different from the size of sprite2d\n", path.c_str(),
                       number);
    });
}

// --- Frames

ITexture *Sprite2D::GetTexture(uint32_t index) const { return index < frames_.size() ? frames_[index].get() : nullptr; }

bool Sprite2D::AddFrame(uint32_t index, ITexture &texture) {
    frames_.insert(frames_.begin() + std::min(index, GetFrameCount()), render::Hold(&texture));
    // The counts belong to positions and not to textures, so a new one goes to the end, wherever
    // the frame was inserted.
    if (leaveCounts_.size() < frames_.size()) leaveCounts_.push_back(0);
    if (GetSize() == render::TextureSize()) SetSize(texture.GetSize());
    if (!GetShownTexture()) ShowTexture(&texture);
    return GetSize() == texture.GetSize();
}

void Sprite2D::InsertTexture(uint32_t index, ITexture &texture) {
    if (!AddFrame(index, texture)) WarnOfSize();
}

void Sprite2D::SetTexture(uint32_t index, ITexture &texture) {
    if (index >= frames_.size()) return InsertTexture(index, texture);
    if (texture.GetSize() != GetSize()) WarnOfSize();
    frames_[index] = render::Hold(&texture);
    if (index == current_) ShowTexture(&texture);
}

void Sprite2D::DeleteTexture(uint32_t index) {
    if (index >= frames_.size()) return;
    frames_.erase(frames_.begin() + index);
    if (frames_.empty()) {
        Stop();
        ShowTexture(nullptr);
    } else if (index <= current_) {
        // The index stays while the later frames move down, so another texture has to be shown.
        // With 4 frames and frame 3 showing, deleting frame 3 goes back to frame 2, and deleting
        // frame 1 does too.
        SetFrame(std::min(current_, GetFrameCount() - 1));
    }
}

void Sprite2D::BuildAlphaMap() {
    for (const render::TexturePtr &frame : frames_) frame->BuildAlphaMask();
}

// --- Playing

void Sprite2D::SetFrame(uint32_t index) {
    if (index < frames_.size()) ShowTexture(frames_[current_ = index].get());
}

void Sprite2D::SetFrequency(float frequency) {
    // Comes before the check for negative numbers, so a tiny negative one also stops the sprite.
    // The old frequency is kept, and a later Play uses it again.
    if (std::abs(frequency) < kTolerance) return Stop();
    if (frequency < 0) return LogWarning("invalid setting! the fps cannot be negative!");
    frequency_ = frequency;
    frameDuration_ = 1000 / frequency;
}

void Sprite2D::SetCurrentTime(double time) {
    clock_.SetPosition(time);
    lastTime_ = clock_.GetPosition();
}

void Sprite2D::Update() {
    clock_.Update();
    const double before = std::exchange(lastTime_, clock_.GetPosition());
    // lastTime_ is -1 at first, so the first update only notes the time. It also moves on while
    // the sprite is stopped, so that time is not made up for later.
    if (before > 0 && isPlaying_ && !frames_.empty() && frameDuration_ > 0) Advance(lastTime_ - before);
}

void Sprite2D::Advance(double time) {
    sinceLastFrame_ += time;
    const double steps = TakePeriods(sinceLastFrame_, frameDuration_);
    if (steps == 0) return;
    const uint32_t count = GetFrameCount();
    // An update counts each frame at most once, however long it took. With 4 frames, frame 2
    // showing and 5 steps, a looping sprite counts 2, 3, 0 and 1, and ends at frame 3. Without
    // looping it counts 2 and 3, then stops at frame 3. Taking the minimum as a double keeps a
    // huge number of steps from overflowing the cast.
    const auto left = uint32_t(std::min<double>(steps, loops_ ? count : count - current_));
    for (uint32_t i = 0; i < left; ++i) ++leaveCounts_[(current_ + i) % count];
    if (!loops_ && current_ + left == count) {
        isPlaying_ = false;
        SetFrame(count - 1);
    } else {
        SetFrame((current_ + uint32_t(std::fmod(steps, count))) % count);
    }
}

} // namespace kivo::world2d
