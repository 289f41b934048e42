#include "engine/loading/AsyncData.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/ITaskHost.h"

namespace kivo::common {

void AsyncData::Release() {
    if (sequence >= 0 && g_interfaces.asyncLoader) g_interfaces.asyncLoader->RemoveTask(this);
    Destroy();
}

void AsyncData::Cancel() {
    if (g_interfaces.asyncLoader) g_interfaces.asyncLoader->RemoveTask(this);
    // Remove the events last, because one of them may own the task.
    if (g_interfaces.taskHost) g_interfaces.taskHost->RemoveEvents(this);
}

} // namespace kivo::common
