#pragma once

#include "engine/game/IResFileSystem.h"
#include "engine/game/files/GameFileSystems.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/TempFolder.h"

namespace kivo::tests {

// A temporary folder that the game uses for its resources as long as the object exists. Link kivo_game.
class ResourceFolder : public TempFolder {
public:
    // Files that are not in the folder are loaded from `lastRoot`. Pass kAssetsFolder for the engine's own resources.
    explicit ResourceFolder(const std::string &lastRoot = {}) {
        utils::XmlDoc config;
        config.CreateRoot("kivo");
        const utils::XmlDoc loaders = config.AddChild("filesystems").AddChild("fs");
        loaders->SetAttributeString("", "name", "res");
        for (const std::string &root : {Path().string(), lastRoot})
            if (!root.empty()) loaders.AddChild("loader")->SetAttributeString("", "root", root);
        game::InterfaceMgr directory;
        files_.Start(directory, config, 1);
        common::g_interfaces.resFileSystem = directory.Get<game::IResFileSystem>("IResFileSystem_1.3");
        common::g_interfaces.resFileSystem->SetResourceRoot(Path().string());
    }
    ~ResourceFolder() { common::g_interfaces.resFileSystem = before_; }

private:
    game::IResFileSystem *const before_ = common::g_interfaces.resFileSystem;
    game::GameFileSystems files_;
};

} // namespace kivo::tests
