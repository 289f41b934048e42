/*
 * Keeps the players behind the C functions in one map, each as a deck plus the thread that runs
 * it. Calls on a handle look the deck up under the library lock, then use their own shared
 * reference without it, so the deck stays alive even if another thread closes the player
 * meanwhile. A handle that is not in the map is ignored. The volume belongs to the library and is
 * passed to new and existing decks.
 */
#include "lanternplay/clipdeck/Deck.h"
#include "platform/Worker.h"

#include <map>

using kivo::lanternplay::Deck;

namespace {

constexpr int kFullVolume = 128;

struct Player {
    std::shared_ptr<Deck> deck;
    platform::Worker thread;
};

// Handles are numbers that are never reused. Players must be destroyed after the lock is released, because their
// callbacks may be waiting for it.
struct Library {
    using Players = std::map<ClipdeckPlayer *, Player>;
    std::mutex mutex;
    Players players;
    uintptr_t lastHandle = 0;
    double volume = 1;
};
Library &s_library = *new Library;

std::shared_ptr<Deck> FindDeck(ClipdeckPlayer *player) {
    std::lock_guard lock(s_library.mutex);
    const auto found = s_library.players.find(player);
    return found == s_library.players.end() ? nullptr : found->second.deck;
}

} // namespace

void clipdeck_init() {}

void clipdeck_uninit() {
    // Declared before the lock, so it is destroyed after it: locals go in reverse order.
    Library::Players closed;
    std::lock_guard lock(s_library.mutex);
    closed.swap(s_library.players);
}

ClipdeckPlayer *clipdeck_getplayer(const char *url, int, ClipdeckFrameFn *onFrame, ClipdeckProgressFn *onProgress,
                                   ClipdeckCompletionFn *onCompletion, void *user) {
    const auto deck = std::make_shared<Deck>(url ? url : "", Deck::Callbacks{onFrame, onProgress, onCompletion, user});
    std::lock_guard lock(s_library.mutex);
    // Read under the same lock as the insertion, so a volume change cannot fall between the two
    // and miss this deck.
    deck->SetVolume(s_library.volume);
    // The first handle is 1, so null never names a player.
    auto *handle = reinterpret_cast<ClipdeckPlayer *>(++s_library.lastHandle);
    Player &player = s_library.players[handle];
    player.deck = deck;
    player.thread = platform::Worker([deck](std::stop_token stop) { deck->Run(stop); });
    return handle;
}

void clipdeck_do_exit(ClipdeckPlayer *player) {
    Library::Players::node_type closed;
    std::lock_guard lock(s_library.mutex);
    closed = s_library.players.extract(player);
}

void clipdeck_set_volume(int volume) {
    std::lock_guard lock(s_library.mutex);
    // 64 gives 0.5, and 200 is limited to 128, which gives 1.
    s_library.volume = double(std::clamp(volume, 0, kFullVolume)) / kFullVolume;
    for (auto &[handle, player] : s_library.players) player.deck->SetVolume(s_library.volume);
}

void ffplay_stream_seek(ClipdeckPlayer *player, double fraction) {
    if (const auto deck = FindDeck(player)) deck->Seek(fraction);
}

int clipdeck_is_pause(ClipdeckPlayer *player) {
    const auto deck = FindDeck(player);
    return deck && deck->IsPaused();
}

void clipdeck_toggle_pause(ClipdeckPlayer *player) {
    if (const auto deck = FindDeck(player)) deck->TogglePause();
}
