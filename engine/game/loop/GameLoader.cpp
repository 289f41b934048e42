#include "engine/game/loop/GameLoader.h"

#include "engine/common/ExceptHandlers.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/game/modules/LibraryMgr.h"

namespace kivo::game {

bool GameLoader::LoadUtils() {
    if (!LibraryMgr::Instance().Load("utils.dll", true)) {
        common::ExceptHandlers::Instance().ReportInitError("Failed to load utils.dll!");
        return false;
    }
    common::g_interfaces.utils = InterfaceMgr::Instance().Get<utils::IUtils>("IUtils_1.2");
    if (!common::g_interfaces.utils) {
        common::ExceptHandlers::Instance().ReportInitError("Failed to init Utils module!");
        return false;
    }
    return true;
}

} // namespace kivo::game
