#pragma once

#include "engine/game/IResFileSystem.h"
#include "engine/game/files/GameFileSystems.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/TempFolder.h"

#include <fstream>

namespace kivo::tests {

// A temporary folder that is the game's resources for as long as it lives. Link kivo_game.
class ResourceFolder {
public:
    ResourceFolder() {
        utils::XmlDoc config;
        config.LoadFromMemory("<kivo><filesystems><fs name='res'><loader root='" + Path().string() +
                              "'/></fs></filesystems></kivo>");
        game::InterfaceMgr directory;
        files_.Start(directory, config, 1);
        common::g_interfaces.resFileSystem = directory.Get<game::IResFileSystem>("IResFileSystem_1.3");
    }
    ~ResourceFolder() { common::g_interfaces.resFileSystem = nullptr; }

    std::filesystem::path Path() const { return folder_.Path(); }
    void Write(const std::string &name, std::string_view bytes) const {
        std::ofstream(Path() / name, std::ios::binary) << bytes;
    }

private:
    TempFolder folder_;
    game::GameFileSystems files_;
};

} // namespace kivo::tests
