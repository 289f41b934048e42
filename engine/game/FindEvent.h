#pragma once

#include "engine/common/IEvent.h"
#include "engine/game/IGame.h"

namespace kivo::game {

// Returns the first event of `object` in the game's queue that is an `Event` and passes the test, or null.
template <class Event, class Test>
Event *FindEvent(IGame &game, const void *object, const Test &isWanted) {
    struct Query final : IGame::IQuery {
        explicit Query(const Test &test) : isWanted(test) {}
        bool Visit(common::IEvent *event) override {
            auto *own = dynamic_cast<Event *>(event);
            if (own && isWanted(*own)) found = own;
            return !found;
        }

        const Test &isWanted;
        Event *found = nullptr;
    } query(isWanted);
    game.QueryEvents(object, query);
    return query.found;
}

} // namespace kivo::game
