#include "engine/zidaruz/script/Class.h"
#include "uikit/action/ActionManager.h"
#include "uikit/action/Composites.h"
#include "uikit/action/Instants.h"
#include "uikit/action/Scheduler.h"
#include "uikit/action/Tweens.h"
#include "uikit/node/Node.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

constexpr Methods<Action> kAction = {
    Method<"clone", &Action::clone>,   Method<"getTarget", &Action::getTarget>, Method<"isDone", &Action::isDone>,
    Method<"setTag", &Action::setTag>, Method<"getTag", &Action::getTag>,
};

constexpr Methods<FiniteTimeAction> kFiniteTimeAction = {
    Method<"getDuration", &FiniteTimeAction::getDuration>,
};

constexpr Methods<EaseRateAction> kEaseRateAction = {
    Method<"getRate", &EaseRateAction::getRate>,
};

template <class T>
constexpr Methods<T> kCreate = {
    Static<"create", &T::create>,
};

template <class T>
constexpr Methods<T> kScale = {
    Static<"create", Pick<float, float>(&T::create), Pick<float, float, float>(&T::create)>,
};

constexpr Methods<TintTo> kTintTo = {
    Static<"create", Pick<float, uint8_t, uint8_t, uint8_t>(&TintTo::create),
           Pick<float, const Color3B &>(&TintTo::create)>,
};

// Binds an action whose only method is `create`.
template <class T, class Base>
void BindAction(const char *name) {
    BindClass<T, Base>(kCore, name, kCreate<T>);
}

constexpr Methods<ActionManager> kActionManager = {
    Static<"getInstance", &ActionManager::getInstance>,
    Method<"addAction", &ActionManager::addAction>,
    Method<"removeAction", &ActionManager::removeAction>,
    Method<"removeAllActionsFromTarget", &ActionManager::removeAllActionsFromTarget>,
    Method<"removeAllActions", &ActionManager::removeAllActions>,
    Method<"getActionByTag", &ActionManager::getActionByTag>,
    Method<"getNumberOfRunningActionsInTarget", &ActionManager::getNumberOfRunningActionsInTarget>,
};

// A script can only schedule a timer for a node, because nothing else would stop the timer.
constexpr Methods<Scheduler> kScheduler = {
    Static<"getInstance", &Scheduler::getInstance>,
    Method<"update", &Scheduler::update>,
    Method<"setTimeScale", &Scheduler::setTimeScale>,
    Method<"getTimeScale", &Scheduler::getTimeScale>,
    Method<"schedule", [](Scheduler &self, Scheduler::Callback callback, Node *node, float interval,
                          const std::string &key) { self.schedule(std::move(callback), node, interval, key); }>,
    Method<"isScheduled",
           [](Scheduler &self, const std::string &key, Node *node) { return self.isScheduled(key, node); }>,
    Method<"unschedule", [](Scheduler &self, const std::string &key, Node *node) { self.unschedule(key, node); }>,
    Method<"unscheduleAllForTarget", [](Scheduler &self, Node *node) { self.unscheduleAllForTarget(node); }>,
};

} // namespace

void BindActions() {
    BindClass<Scheduler, Ref>(kCore, "Scheduler", kScheduler);
    BindClass<ActionManager, Ref>(kCore, "ActionManager", kActionManager);
    BindClass<Action, Ref>(kCore, "Action", kAction);
    BindClass<FiniteTimeAction, Action>(kCore, "FiniteTimeAction", kFiniteTimeAction);
    BindClass<ActionInterval, FiniteTimeAction>(kCore, "ActionInterval");
    BindClass<ActionInstant, FiniteTimeAction>(kCore, "ActionInstant");

    BindAction<MoveTo, ActionInterval>("MoveTo");
    BindAction<MoveBy, ActionInterval>("MoveBy");
    BindClass<ScaleTo, ActionInterval>(kCore, "ScaleTo", kScale<ScaleTo>);
    BindClass<ScaleBy, ScaleTo>(kCore, "ScaleBy", kScale<ScaleBy>);
    BindAction<RotateTo, ActionInterval>("RotateTo");
    BindAction<RotateBy, ActionInterval>("RotateBy");
    BindAction<FadeTo, ActionInterval>("FadeTo");
    BindAction<FadeIn, FadeTo>("FadeIn");
    BindAction<FadeOut, FadeTo>("FadeOut");
    BindClass<TintTo, ActionInterval>(kCore, "TintTo", kTintTo);
    BindAction<DelayTime, ActionInterval>("DelayTime");

    BindAction<Show, ActionInstant>("Show");
    BindAction<Hide, ActionInstant>("Hide");
    BindAction<RemoveSelf, ActionInstant>("RemoveSelf");
    BindAction<CallFunc, ActionInstant>("CallFunc");

    BindAction<Sequence, ActionInterval>("Sequence");
    BindAction<Spawn, ActionInterval>("Spawn");
    BindAction<Repeat, ActionInterval>("Repeat");
    BindAction<RepeatForever, Action>("RepeatForever");
    BindClass<EaseRateAction, ActionInterval>(kCore, "EaseRateAction", kEaseRateAction);
    BindAction<EaseIn, EaseRateAction>("EaseIn");
    BindAction<EaseOut, EaseRateAction>("EaseOut");
    BindAction<EaseInOut, EaseRateAction>("EaseInOut");
}

} // namespace kivo::zidaruz
