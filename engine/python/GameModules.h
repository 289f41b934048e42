#pragma once

#include "engine/script/Ref.h"

#include <set>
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
    // Empties all that have come since; what they have left behind is the garbage.
    void Clear();
    static void ReportGarbage();

private:
    Ref init_;
    std::set<PyObject *> startupModules_; // what sys.modules held before the scripts came
};

} // namespace kivo::python
