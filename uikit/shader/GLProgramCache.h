#pragma once

#include "uikit/shader/GLProgram.h"

#include <map>

namespace cocos2d {

// Programs by key. The UI's own programs, from the files in common/shader/zidaruz/, and their variants are created when
// they are first requested. If the files of one cannot be loaded, it exists anyway. Main thread only.
class GLProgramCache : public Ref {
public:
    static GLProgramCache *getInstance();
    static void destroyInstance();

    // Null if there is no such program. Creating one of the UI's own needs the render interface.
    GLProgram *getGLProgram(std::string_view key);
    // Replaces a program with the same key. Ignores null.
    void addGLProgram(GLProgram *program, const std::string &key);

    // After this, requests for the UI's own programs create new ones.
    void loadDefaultGLPrograms();
    // Loads the files into the existing programs again, except for the gray one.
    void reloadDefaultGLPrograms();
    // Loads the files of one row in the table of default programs.
    static void loadDefaultGLProgram(GLProgram *program, int type);

private:
    GLProgramCache() = default;
    ~GLProgramCache() override;

    GLProgram *find(std::string_view key) const;
    GLProgram *findOrMake(std::string_view key);

    std::map<std::string, RefPtr<GLProgram>, std::less<>> _programs;
};

} // namespace cocos2d
