#include "uikit/loader/TimelineTracks.h"

#include "uikit/base/Log.h"

#include <layout_generated.h>

#include <cmath>

namespace cocos2d {

namespace {

constexpr size_t kMaxNameLength = 1024; // each track has a copy, and many tracks can refer to one long text

double blendColors(double from, double to, double part) {
    auto getChannel = [](double color, int shift) {
        return double(uint32_t(std::clamp(color, 0., 1. * 0xFFFFFF)) >> shift & 0xFF);
    };
    double color = 0;
    for (const int shift : {16, 8, 0})
        color = color * 256 + std::round(std::lerp(getChannel(from, shift), getChannel(to, shift), part));
    return color;
}

} // namespace

TimelineTracks TimelineTracks::read(const schema::Timeline *source, const std::string &layout) {
    TimelineTracks timeline{layout};
    if (source) timeline.duration = std::max(source->duration(), 0);
    if (!source || !source->tracks()) return timeline;
    for (const schema::Track *each : *source->tracks()) {
        if (!each->node() || each->node()->size() > kMaxNameLength || !each->keys()) continue;
        const char *property = flatbuffers::GetCstring(each->property());
        Track track{each->node()->str(), findAnimatedField(property)};
        if (!track.field.set) {
            logOnce(kLogError, "cocos2d: CSLoader: the layout %s: a timeline cannot move \"%s\"", layout.c_str(),
                    property);
            continue;
        }
        for (const schema::Key *key : *each->keys())
            if (const double value = key->color() ? *key->color() : key->value(); std::isfinite(value))
                track.keys.push_back({key->frame(), value});
        std::ranges::stable_sort(track.keys, {}, &Key::frame);
        if (!track.keys.empty()) timeline.tracks.push_back(std::move(track));
    }
    if (timeline.duration == 0)
        for (const Track &track : timeline.tracks)
            timeline.duration = std::max(timeline.duration, track.keys.back().frame);
    return timeline;
}

double TimelineTracks::Track::getValueAt(double frame) const {
    const auto next = std::ranges::upper_bound(keys, frame, {}, [](const Key &key) { return double(key.frame); });
    if (next == keys.begin()) return next->value;
    const Key &last = next[-1];
    if (next == keys.end() || field.interpolation == AnimatedField::Interpolation::Step) return last.value;
    const double part = (frame - last.frame) / (double(next->frame) - last.frame);
    return field.interpolation == AnimatedField::Interpolation::PerChannel ? blendColors(last.value, next->value, part)
                                                                           : std::lerp(last.value, next->value, part);
}

} // namespace cocos2d
