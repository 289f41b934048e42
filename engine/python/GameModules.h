#pragma once

#include "engine/script/Ref.h"

#include <map>
#include <set>
#include <string>

namespace kivo::python {

// The modules that a game's scripts are made of, from the import of `init` until the interpreter ends. Under its lock.
class GameModules {
public:
    // Sets the search path to the game's folders. True when the game lies in archives: it then brings compiled code
    // that teaches the interpreter to import from them.
    static bool SetSource(const std::string &scriptRoot);
    // Warns of a game's own script that has the name of a module of the engine, or of a built-in one of Python's: it is
    // never found, or has been imported before and gets the engine's names among its own.
    void OnBuiltInModule(const std::string &scriptRoot, const std::string &name);
    // False when the game's first module fails, which is logged.
    bool ImportInit();
    // Empties all that have come since, and puts the others back as they were: scripts leave render.logic there, or a
    // sys.excepthook of their own. What they have left behind is the garbage.
    void Clear();
    static void ReportGarbage();

private:
    Ref init_;
    std::set<std::string> builtInModules_;
    std::map<PyObject *, Ref> startupModules_; // those of before the scripts came, each with what it had in it
};

} // namespace kivo::python
