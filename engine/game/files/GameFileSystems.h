#pragma once

#include "engine/game/files/FileSystemMgr.h"
#include "engine/game/files/ResFileSystem.h"

namespace kivo {
class IInterfaceMgr;
namespace utils {
class XmlDoc;
}
} // namespace kivo

namespace kivo::game {

// All file services of the game. Lives until the process ends.
class GameFileSystems {
public:
    GameFileSystems() : resources_(mgr_.Get("res")) {}

    // Publishes the services, each as soon as it works, and sets up the file systems from the section `filesystems` of
    // the configuration:
    //
    //     <filesystems>
    //         <any name="res">
    //             <any name="kpk" opener="mmap" root="%WORK_DIR%/res" depth="1"/>   loaders, in the order of the search
    //             <any/>                                                            the files of the working folder
    //
    // Returns the folder of the scripts.
    std::string Start(IInterfaceMgr &directory, const utils::XmlDoc &config, uint32_t gameThreadId);

private:
    FileSystemMgr mgr_;
    ResFileSystem resources_;
};

} // namespace kivo::game
