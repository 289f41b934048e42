#pragma once

#include "engine/script/Ref.h"

#include <map>
#include <set>
#include <string>

namespace kivo::python {

// The modules of a game's scripts, from the import of `init` until the interpreter ends. Call under the interpreter's
// lock.
class GameModules {
public:
    // Sets the search path to the game's folders. True if the game is packed in archives. It then contains compiled
    // code that lets the interpreter import from them.
    static bool SetSource(const std::string &scriptRoot);
    // Warns if a script of the game has the name of an engine module, or of a built-in module of Python. Such a script
    // is never found. If it has already been imported, the engine's names are added to it.
    void OnBuiltInModule(const std::string &scriptRoot, const std::string &name);
    // Imports the game's first module, `init`. If that fails, logs the error and returns false.
    bool ImportInit();
    // Clears all modules that have been imported since the start, and restores the content of the others, where scripts
    // may have set render.logic or sys.excepthook. ReportGarbage then logs what is left in `gc.garbage`.
    void Clear();
    static void ReportGarbage();

private:
    Ref init_;
    std::set<std::string> builtInModules_;
    std::map<PyObject *, Ref> startupModules_; // modules that existed before the scripts, with copies of their content
};

} // namespace kivo::python
