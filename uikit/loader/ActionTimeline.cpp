#include "uikit/loader/ActionTimeline.h"

#include "uikit/base/Log.h"
#include "uikit/node/Node.h"

#include <unordered_map>

namespace cocostudio::timeline {

using namespace cocos2d;

namespace {

// If several nodes have the same name, the one that is closest to the root is listed.
std::unordered_map<std::string_view, Node *> listByName(Node &root) {
    std::unordered_map<std::string_view, Node *> byName;
    std::vector<Node *> nodes{&root};
    for (size_t next = 0; next < nodes.size(); ++next) {
        Node *node = nodes[next];
        if (!node->getName().empty()) byName.try_emplace(node->getName(), node);
        nodes.insert(nodes.end(), node->getChildren().begin(), node->getChildren().end());
    }
    return byName;
}

} // namespace

ActionTimeline::ActionTimeline(std::shared_ptr<const TimelineTracks> tracks) : _tracks(std::move(tracks)) {}
ActionTimeline::~ActionTimeline() = default;

Action *ActionTimeline::createCloneInstance() const {
    auto *copy = makeAutoreleased<ActionTimeline>(_tracks);
    copy->_play = _play;
    return copy;
}

void ActionTimeline::startWithTarget(Node *target) {
    Action::startWithTarget(target);
    const auto byName = listByName(*target);
    for (const TimelineTracks::Track &track : _tracks->tracks)
        if (const auto found = byName.find(track.node); found != byName.end())
            _bindings.push_back({&track, found->second == target ? nullptr : found->second});
        else
            logOnce(kLogError, "cocos2d: ActionTimeline: the layout %s: no node is named \"%s\"",
                    _tracks->layout.c_str(), track.node.c_str());
    if (_play.hasBegun) apply();
}

// Releases the nodes at the next tick, because this may run scripts, and the action manager may be in the middle of its
// work.
void ActionTimeline::stop() {
    Action::stop();
    for (const Binding &binding : std::exchange(_bindings, {}))
        if (Node *node = binding.node) {
            node->retain();
            node->autorelease();
        }
}

// --- Playing

void ActionTimeline::gotoFrameAndPlay(int firstFrame, int lastFrame, bool loop) {
    const int first = std::clamp(firstFrame, 0, getDuration()), last = std::clamp(lastFrame, first, getDuration());
    _play = {double(first), first, last, loop, true, true};
    apply();
}

void ActionTimeline::gotoFrameAndPause(int frame) {
    _play = {.frame = double(std::clamp(frame, 0, getDuration())), .hasBegun = true};
    apply();
}

void ActionTimeline::step(float seconds) {
    if (!_play.isPlaying) return;
    double frame = _play.frame + seconds * kFramesPerSecond;
    if (const double whole = std::round(frame); std::abs(frame - whole) < kTimeSlack * kFramesPerSecond) frame = whole;
    if (frame >= _play.last) {
        const int length = _play.last - _play.first;
        frame = _play.loops && length > 0 ? _play.first + std::fmod(frame - _play.first, length) : _play.last;
        _play.isPlaying = _play.loops;
    }
    _play.frame = frame;
    apply();
}

// A setter may call a listener, which may stop this action or send it to another frame.
void ActionTimeline::apply() {
    const RefPtr self(this);
    const uint32_t run = getRun();
    for (size_t index = 0; run == getRun() && index < _bindings.size(); ++index) {
        const TimelineTracks::Track &track = *_bindings[index].track;
        const RefPtr node(_bindings[index].node ? _bindings[index].node.get() : getTarget());
        track.field.set(*node, track.getValueAt(_play.frame));
    }
}

} // namespace cocostudio::timeline
