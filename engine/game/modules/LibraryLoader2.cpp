#include "engine/game/modules/LibraryLoader2.h"

#include "engine/framework/Text.h"
#include "engine/log/Module.h"
#include "engine/utils/Module.h"

#include <string_view>

namespace kivo::game {

std::optional<LibraryLoader2> LibraryLoader2::BindByName(const char *name, uint32_t id) {
    if (sys::EqualsNoCase(name, "utils.dll")) return LibraryLoader2(id, utils::GetModule, nullptr);
    if (sys::EqualsNoCase(name, "log.dll")) return LibraryLoader2(id, log::GetModule, nullptr);
    return {};
}

Symbol LibraryLoader2::GetSymbol(const char *name) const {
    std::string_view symbol = name;
    if (symbol == "GetIntf") return reinterpret_cast<Symbol>(entry_);
    if (symbol == "init_plugin") return reinterpret_cast<Symbol>(pluginInit_);
    return nullptr;
}

} // namespace kivo::game
