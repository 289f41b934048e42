#include "engine/loading/AsyncData.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IGame.h"
#include "engine/loading/IAsyncLoader.h"

namespace kivo::common {

void AsyncData::Release() {
    if (sequence >= 0 && g_interfaces.asyncLoader) g_interfaces.asyncLoader->RemoveTask(this);
    Destroy();
}

void AsyncData::Cancel() {
    if (g_interfaces.asyncLoader) g_interfaces.asyncLoader->RemoveTask(this);
    // Last, for an event may own the task.
    if (g_interfaces.game) g_interfaces.game->RemoveEvents(this);
}

} // namespace kivo::common
