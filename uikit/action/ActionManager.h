#pragma once

#include "uikit/action/Action.h"
#include "uikit/base/OwnerIndex.h"

namespace cocos2d {

// Updates the running actions of all nodes, in the order in which they were started. The scheduler calls it. Holds
// references to the actions, but not to their nodes. Main thread only.
class ActionManager : public Ref {
public:
    // Lives as long as the process.
    static ActionManager *getInstance();

    // Starts the action and returns it, or a clone if it is already in use. The first step happens in the next update.
    Action *addAction(Action *action, Node *target);
    void removeAction(Action *action);
    void removeAllActionsFromTarget(Node *target);
    void removeAllActions();

    Action *getActionByTag(int tag, const Node *target) const;
    size_t getNumberOfRunningActionsInTarget(const Node *target) const { return _byTarget.of(target).size(); }

    // For an action that removes a node from its parent and still has to finish its step. Cleans the node up at the end
    // of the update, unless it has a parent again.
    void cleanUpAfterUpdate(Node *node);

    // Does nothing if one of its own callbacks calls it. Hot path.
    void update(float seconds);

private:
    ActionManager();
    ~ActionManager() override;

    WalkList<Action> _actions;
    OwnerIndex<Action> _byTarget;
    std::vector<RefPtr<Node>> _removedNodes;
};

} // namespace cocos2d
