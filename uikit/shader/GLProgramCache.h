#pragma once

#include "uikit/shader/GLProgram.h"

#include <map>

namespace cocos2d {

// The programs by key. It begins with the kit's own, from the files in common/shader/zidaruz/, and their variants; one
// whose files fail is there all the same. Main thread only.
class GLProgramCache : public Ref {
public:
    // The first call loads the default programs, for which the render interface has to be there.
    static GLProgramCache *getInstance();
    static void destroyInstance();

    // Null when there is none.
    GLProgram *getGLProgram(std::string_view key) const;
    // In place of the one that has the key. Null is ignored.
    void addGLProgram(GLProgram *program, const std::string &key);

    // As new programs.
    void loadDefaultGLPrograms();
    // Into the programs that there are, but for the grey one.
    void reloadDefaultGLPrograms();
    // The files of one row of the table of defaults.
    static void loadDefaultGLProgram(GLProgram *program, int type);

private:
    GLProgramCache() = default;
    ~GLProgramCache() override;

    std::map<std::string, RefPtr<GLProgram>, std::less<>> _programs;
};

} // namespace cocos2d
