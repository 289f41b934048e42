#pragma once

#include "engine/script/Ref.h"

#include <map>
#include <string>

namespace kivo::python {

// The modules that a game's scripts are made of, from the import of `init` until the interpreter ends. Under its lock.
class GameModules {
public:
    // Sets the search path to the game's folders. True when the game lies in archives: it then brings compiled code
    // that teaches the interpreter to import from them.
    static bool SetSource(const std::string &scriptRoot);
    // False when the game's first module fails, which is logged.
    bool ImportInit();
    // Empties all that have come since, and puts the others back as they were: scripts leave render.logic there, or a
    // sys.excepthook of their own. What they have left behind is the garbage.
    void Clear();
    static void ReportGarbage();

private:
    Ref init_;
    std::map<PyObject *, Ref> startupModules_; // those of before the scripts came, each with what it had in it
};

} // namespace kivo::python
