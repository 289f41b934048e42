#include "engine/common/log/LogPrint.h"
#include "engine/world/anim/AnimSync.h"
#include "engine/world/anim/SkeletalAnim.h"

#include <algorithm>
#include <utility>

namespace kivo::world {

using common::LogWarning;
using math3d::kTolerance;

namespace {

// The default transition to a group in which the current animation continues.
constexpr AnimTransit kRegrouping = {300, TransitType::Cross};

// Calls `find` for each animation file, starting with `first`, until it returns something.
template <class Find>
auto FindInSets(const Rig &rig, uint16_t first, uint16_t *foundIn, Find find) -> decltype(find(rig.GetSet(0))) {
    for (uint16_t i = 0; i < rig.GetSetCount(); ++i) {
        const auto set = uint16_t((first + i) % rig.GetSetCount());
        const auto found = find(rig.GetSet(set));
        if (found && foundIn) *foundIn = set;
        if (found) return found;
    }
    return nullptr;
}

// A request that is being converted to a play state.
struct Member {
    const AnimPlayRequest *request;
    AnimLocation location;
    float weight, rate;
    bool isFullBody, hasAllChannels;

    // Animations that cover more bones come first, because the others are blended on top.
    auto Rank() const { return std::tuple(request->priority, !isFullBody, !hasAllChannels, -weight); }
};

// If a request is synchronized with another one, both have to end their cycles at the same time.
float GetRate(const Rig &rig, std::span<const AnimPlayRequest> requests, const AnimPlayRequest &request) {
    const auto lengthOf = [&](const AnimPlayRequest &one) {
        const AnimLocation location = rig.LocateAnim(one.anim);
        return location ? rig.GetAnim(location).length : 0;
    };
    const AnimPlayRequest *leader = &request;
    for (size_t steps = 0; size_t(leader->syncTo) < requests.size(); ++steps) {
        if (steps == requests.size()) return request.speedRate; // they follow each other in a circle
        leader = &requests[size_t(leader->syncTo)];
    }
    return lengthOf(*leader) > 0 ? leader->speedRate * (lengthOf(request) / lengthOf(*leader)) : request.speedRate;
}

// Returns the requests in the order in which they are blended. Their weights add up to 1. Requests that would not be
// visible are left out.
std::vector<Member> ExpandRequests(const Rig &rig, std::span<const AnimPlayRequest> requests) {
    std::vector<Member> members;
    const AnimPlayRequest *main = nullptr;
    int16_t threshold = 0;
    for (const AnimPlayRequest &request : requests) {
        const AnimLocation location = rig.LocateAnim(request.anim);
        if (!location) continue;
        const Member &member = members.emplace_back(
            Member{&request, location, request.weight > 0 && std::isfinite(request.weight) ? request.weight : 0,
                   GetRate(rig, requests, request), rig.GetBinding(location).isFullBody,
                   rig.GetAnim(location).channelMask == TransChannel::kAll});
        if (member.isFullBody && member.hasAllChannels) threshold = std::max(threshold, request.priority);
        if (request.isMain) main = &request;
    }
    std::erase_if(members, [&](const Member &one) { return one.request->priority < threshold && one.request != main; });
    std::ranges::stable_sort(members, {},
                             [&](const Member &one) { return std::pair(one.request != main, one.Rank()); });

    double sum = 0;
    for (const Member &member : members) sum += member.weight;
    for (Member &member : members) member.weight = sum > 0 ? float(member.weight / sum) : 1.f / float(members.size());
    return members;
}

} // namespace

// --- Queries

const SkelPlayState *SkeletalAnim::FindState(AnimIndex anim) const {
    const AnimLocation location = anim == kNoAnim ? current_.main.location : GetRig().LocateAnim(anim);
    if (!location) return nullptr;
    if (location == current_.main.location) return &current_.main;
    const auto layer = std::ranges::find(current_.layers, location, &SkelPlayState::location);
    return layer == current_.layers.end() ? nullptr : &*layer;
}

const SkelAnimation *SkeletalAnim::GetAnim(AnimIndex anim) const {
    const AnimLocation location = anim == kNoAnim ? current_.main.location : GetRig().LocateAnim(anim);
    return location ? &GetRig().GetAnim(location) : nullptr;
}

AnimGroup *SkeletalAnim::FindAnimGroup(std::string_view name, uint16_t *set) const {
    return FindInSets(GetRig(), current_.main.location.set, set, [&](SkelAnimsData &data) {
        const int group = data.GetAgsFile().FindAnimGroup(name);
        return group < 0 ? nullptr : &data.GetAnimGroup(size_t(group));
    });
}

const AnimSeq *SkeletalAnim::FindAnimSeq(std::string_view name, uint16_t *set) const {
    return FindInSets(GetRig(), current_.main.location.set, set, [&](SkelAnimsData &data) {
        const int seq = data.GetAgsFile().FindAnimSeq(name);
        return seq < 0 ? nullptr : &data.GetAgsFile().seqs[size_t(seq)];
    });
}

const AnimSegment *SkeletalAnim::FindAnimSegment(std::string_view name, uint16_t *set) const {
    return FindInSets(GetRig(), current_.main.location.set, set,
                      [&](SkelAnimsData &data) { return data.GetAgsFile().FindAnimSegment(name); });
}

// --- Rates

void SkeletalAnim::SetAnimRate(float rate, AnimIndex anim) {
    if (!(rate > 0)) return;
    if (anim != kNoAnim) {
        if (!GetRig().LocateAnim(anim) || !std::isfinite(rate)) return;
        animRates_[anim] = rate;
        if (const SkelPlayState *state = FindState(anim)) const_cast<SkelPlayState *>(state)->speedFactor = rate;
        return;
    }
    if (rate > kMaxRate) {
        const AnimLocation location = current_.main.location;
        LogWarning("the speed rate of animation [%s : %s] exceed the limit of %f",
                   GetRig().GetSetCount() > 0 ? GetRig().GetSet(location.set).GetName().c_str() : "",
                   location ? GetRig().GetAnim(location).name.c_str() : "", double(kMaxRate));
    }
    rate_ = std::min(rate, kMaxRate);
}

float SkeletalAnim::GetAnimRate(AnimIndex anim) const {
    if (anim == kNoAnim) return rate_;
    const auto found = animRates_.find(anim);
    return found != animRates_.end() ? found->second : GetRig().LocateAnim(anim) ? 1 : 0;
}

// --- Steps that all play functions share

void SkeletalAnim::Stop() {
    current_.main.clock.Stop();
    current_.isStopped = true;
}

void SkeletalAnim::BeginPlay() {
    ++playCount_;
    RefreshPose(); // because a transition starts from the current pose
    previous_ = current_;
    currentPose_.assign(GetPose().begin(), GetPose().end());
    previousPose_ = currentPose_;
    current_.additiveType = 0;
    current_.additiveDelta = nullptr;
    current_.isStopped = false;
    events_.clear();
    areEventsNew_ = true;
}

void SkeletalAnim::Start(SkelPlayState &state, const Part &part) {
    const AnimLocation location = part.location;
    float startTime = part.startTime;
    const SkelPlayState *continued = nullptr;
    if (!(startTime >= -kTolerance)) {
        const auto layer = std::ranges::find(previous_.layers, location, &SkelPlayState::location);
        const SkelPlayState *old = previous_.main.location == location ? &previous_.main
                                   : layer != previous_.layers.end()   ? &*layer
                                                                       : nullptr;
        if (old && !old->HasEnded()) continued = old;
        startTime = continued ? old->GetTime() : 0;
    }
    state = {};
    state.location = location;
    state.weight = part.weight;
    state.priority = part.priority;
    SetSpeedFactor(state, part.rate);

    utils::PlayClock &clock = state.clock;
    clock.SetLength(GetRig().GetAnim(location).length);
    clock.loop = part.loop;
    if (part.segment) {
        clock.SetRange(part.segment->startTime, part.segment->endTime);
        startTime = float(clock.GetRangeStart()) + std::max(part.startTime, 0.f);
    }
    const bool isOver = !part.loop && startTime >= clock.GetRangeEnd();
    clock.SetPosition(isOver ? clock.GetRangeEnd() : startTime);
    state.isPose = (isOver && !clock.reverse) || !clock.Play();
    if (state.isPose) QueueEvents(state, clock); // events at the very end

    const utils::PlayClock &before = previous_.main.clock;
    const bool continues = continued == &previous_.main && !state.isPose && before.reverse == clock.reverse &&
                           before.GetRangeStart() == clock.GetRangeStart() &&
                           before.GetRangeEnd() == clock.GetRangeEnd();
    if (&state == &current_.main && !continues) {
        ++startCount_;
        isEndPending_ = state.isPose; // a pose has ended as soon as it is visible
        isLoopEndReported_ = false;
    }

    TouchAnim(location);
    GetRig().GetSet(location.set).ResetAnimResidency(location.anim);
}

void SkeletalAnim::SetSpeedFactor(SkelPlayState &state, float rate) {
    state.clock.reverse = rate < 0;
    state.speedFactor = std::isfinite(rate) ? std::abs(rate) : 1;
    animRates_[GetRig().GetGlobalIndex(state.location)] = state.speedFactor;
}

void SkeletalAnim::SetupTransition(AnimTransit requested, bool isGroup) {
    SkelPlayState &now = current_.main, &before = previous_.main;
    const bool isSameAnim = now.location == before.location;
    AnimTransit transition = {0, TransitType::Default};
    if (isGroup && isSameAnim) {
        transition = kRegrouping;
    } else if (before.location && before.location.set == now.location.set) {
        const AgsFile &extras = GetRig().GetSet(now.location.set).GetAgsFile();
        transition = extras.GetTransit(before.location.anim, now.location.anim).value_or(transition);
    }
    if (requested.type != TransitType::Default) transition.type = requested.type;
    if (requested.time > -kTolerance && std::isfinite(requested.time)) transition.time = requested.time;

    TransitType &type = transition.type;
    if (!std::exchange(hasPose_, true) || transition.time <= 0 || type == TransitType::None) {
        type = TransitType::None;
    } else if (transitLeft_ > 0 || !previous_.IsMoving()) {
        type = TransitType::Immediate;
    } else if (type > TransitType::Cross) {
        const bool wantsSync = before.clock.IsPlaying() && (type == TransitType::Morph || type == TransitType::Default);
        if (isSameAnim && !isGroup && current_.IsAlike(previous_))
            type = TransitType::None;
        else
            type = wantsSync && BeginSync(GetRig(), now, before) ? TransitType::Morph : TransitType::Cross;
    }
    previous_.isStopped = type < TransitType::Cross;
    transitType_ = type;
    transitLength_ = transitLeft_ = type == TransitType::None ? 0 : transition.time;
    isFading_ = transitLeft_ > 0;
    if (isFading_) FadeFromDrawnPose();
    isPoseDue_ = now.isPose;
}

// The transition starts from the visible pose, so that a character gets up from where physics has left it. Bones that
// the new animation does not drive leave that pose immediately; otherwise they would stay in it.
void SkeletalAnim::FadeFromDrawnPose() {
    const std::vector<TransInfo> &drawn = GetUnchangedPose();
    const auto takeDriven = [&](const SkelPlayState &state) {
        for (const auto [bone, track] : GetRig().GetBinding(state.location).GetDriven())
            if (!HasVanished(drawn[bone].position)) previousPose_[bone] = drawn[bone];
    };
    takeDriven(current_.main);
    for (const SkelPlayState &layer : current_.layers) takeDriven(layer);
}

// If the call asks for exactly what is being blended in at the moment, that continues, and nothing starts again.
// Otherwise, a script that makes the same call in each frame would never finish the blend. A call with a type, or with
// another time, starts a new transition.
bool SkeletalAnim::ContinueTransition(AnimTransit requested, std::span<const Part> parts) {
    const bool isSameTime = requested.time <= -kTolerance || requested.time == transitLength_;
    if (transitLeft_ <= 0 || !isSameTime || requested.type != TransitType::Default ||
        parts.size() != current_.layers.size() + 1)
        return false;
    const auto stateOf = [&](const Part &part) -> SkelPlayState & {
        return &part == &parts[0] ? current_.main : current_.layers[size_t(&part - &parts[1])];
    };
    const bool areSame = std::ranges::all_of(parts, [&](const Part &part) {
        const SkelPlayState &state = stateOf(part);
        return part.startTime < -kTolerance && !state.HasEnded() && !part.segment && part.location == state.location &&
               part.weight == state.weight && part.priority == state.priority;
    });
    if (!areSame) return false;
    for (const Part &part : parts) {
        SkelPlayState &state = stateOf(part);
        SetSpeedFactor(state, part.rate);
        state.clock.loop = part.loop;
        if (!state.clock.IsPlaying()) state.clock.Play();
    }
    current_.isStopped = false;
    isEndPending_ |= current_.main.isPose;
    return true;
}

// --- Play functions

bool SkeletalAnim::PlayAnimation(AnimIndex anim, const PlayOptions &options) {
    const AnimLocation location = anim == kNoAnim ? current_.main.location : GetRig().LocateAnim(anim);
    return location && PlayAlone(location, options, 0, nullptr);
}

bool SkeletalAnim::PlayAlone(AnimLocation location, const PlayOptions &options, int additiveType,
                             const std::vector<TransInfo> *delta) {
    const SkelAnimation &anim = GetRig().GetAnim(location);
    const bool loop = options.flags & PlayFlag::kOwnLoop ? anim.loop : options.flags & PlayFlag::kLoop;
    const Part part = {location, options.startTime, loop, options.rate};
    const bool isAlike = additiveType == current_.additiveType && delta == current_.additiveDelta;
    if (isAlike && ContinueTransition(options.transition, {&part, 1})) return true;
    BeginPlay();
    current_.layers.clear();
    current_.additiveType = additiveType;
    current_.additiveDelta = delta;
    Start(current_.main, part);
    const bool isOver = !loop && anim.length > 0 && options.startTime >= anim.length;
    SetupTransition(isOver ? AnimTransit{0, TransitType::None} : options.transition, !previous_.layers.empty());
    return true;
}

bool SkeletalAnim::PlaySegment(std::string_view name, AnimTransit transition, float rate) {
    AnimLocation location;
    const AnimSegment *segment = FindAnimSegment(name, &location.set);
    if (segment) location.anim = segment->anim;
    if (!GetRig().LocateAnim(GetRig().GetGlobalIndex(location))) return false;
    BeginPlay();
    std::erase_if(current_.layers, [](const SkelPlayState &layer) { return !layer.clock.IsPlaying(); });
    Start(current_.main, {location, 0, false, segment->speedRate * rate, current_.main.weight, 0, segment});
    SetupTransition(transition);
    return true;
}

bool SkeletalAnim::PlayRequests(std::span<const AnimPlayRequest> requests, AnimTransit transition, float rate) {
    const std::vector<Member> members = ExpandRequests(GetRig(), requests);
    if (members.empty()) return false;
    std::vector<Part> parts;
    for (const auto &[request, location, weight, ownRate, isFullBody, hasAllChannels] : members)
        parts.push_back({location, request->startTime, request->loop, ownRate * rate, weight, request->priority,
                         FindAnimSegment(request->segment, nullptr)});
    if (current_.additiveType == 0 && ContinueTransition(transition, parts)) return true;
    BeginPlay();
    current_.layers.resize(parts.size() - 1);
    for (size_t i = 0; i < parts.size(); ++i) Start(i == 0 ? current_.main : current_.layers[i - 1], parts[i]);
    SetupTransition(transition, !current_.layers.empty() || !previous_.layers.empty());
    return true;
}

bool SkeletalAnim::PlayGroup(std::string_view name, AnimTransit transition, float rate) {
    uint16_t set = 0;
    const AnimGroup *group = FindAnimGroup(name, &set);
    if (!group) return false;
    if (group->members.empty()) {
        LogWarning("Failed to play animation group %s! No animations in this group!", group->name.c_str());
        return false;
    }
    if (group->addAnimType != 0) return PlayAdditiveGroup(*group, set, transition, rate);
    std::vector<AnimPlayRequest> requests = group->members;
    for (AnimPlayRequest &request : requests) request.anim = GetRig().GetGlobalIndex({set, request.anim});
    return PlayRequests(requests, transition, rate);
}

bool SkeletalAnim::PlayAdditiveGroup(const AnimGroup &group, uint16_t set, AnimTransit transition, float rate) {
    if (group.members.size() != 2) {
        LogWarning("Animation Add Must Have Group Size 2!");
        return false;
    }
    const auto known = additiveDeltas_.find(group.name);
    const bool playsAlready = known != additiveDeltas_.end() && current_.additiveDelta == &known->second;
    if (playsAlready && group.addAnimType == current_.additiveType) return false;
    const AnimLocation places[] = {{set, group.members[0].anim}, {set, group.members[1].anim}};
    if (known == additiveDeltas_.end()) {
        // Bones that the second animation does not drive stay as in the first one, so their difference is 0.
        std::vector<TransInfo> poses[2] = {{GetPose().begin(), GetPose().end()}};
        for (size_t i = 0; i < 2; ++i) {
            SkelPlayState state;
            state.location = GetRig().LocateAnim(GetRig().GetGlobalIndex(places[i]));
            TouchAnim(state.location, false);
            if (i == 1) poses[1] = poses[0];
            if (!SampleState(state, poses[i])) return false;
        }
        std::vector<TransInfo> &delta = additiveDeltas_[group.name];
        delta.resize(GetBoneCount(), {.scale = {}});
        for (size_t bone = 0; bone < delta.size(); ++bone) Difference(poses[0][bone], poses[1][bone], delta[bone]);
    }
    const float startTime = current_.main.location == places[0] ? current_.main.GetTime() : 0;
    return PlayAlone(places[0], {transition, startTime, PlayFlag::kOwnLoop, rate}, group.addAnimType,
                     &additiveDeltas_[group.name]);
}

} // namespace kivo::world
