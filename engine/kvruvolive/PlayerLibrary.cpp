/*
 * Finds the player library beside the program and calls its exported factory. BindFactory logs why
 * it gives up if the program's path is unknown or the file is missing. CreateLanternPlayFromFile
 * keeps the function that was found in a static, so the search is repeated until it succeeds and
 * then not again.
 */
#include "engine/kvruvolive/PlayerLibrary.h"

#include "engine/framework/Path.h"
#include "engine/kvruvolive/RuvoLiveLog.h"
#include "platform/Files.h"
#include "platform/Library.h"

namespace kivo::ruvolive {

using Factory = decltype(OSTREL_RUVO::CreateLanternPlay);

static Factory *BindFactory() {
    const std::string program = platform::ProgramPath();
    const std::string path = platform::LibraryFile(framework::FolderOf(program) + "ruvolive_bin/LanternPlay.dll");
    if (program.empty())
        LogErrorText("Failed to get module file name.");
    else if (!platform::IsTaken(path.c_str()))
        LogErrorText("Can't find LanternPlay.dll");
    else
        return reinterpret_cast<Factory *>(platform::FindSymbol(platform::LoadLibrary(path), "CreateLanternPlay"));
    return nullptr;
}

OSTREL_RUVO::LanternPlay *CreateLanternPlayFromFile(OSTREL_RUVO::LanternPlayCallback *callback) {
    static Factory *create = nullptr;
    if (!create) create = BindFactory();
    return create ? create(callback) : nullptr;
}

} // namespace kivo::ruvolive
