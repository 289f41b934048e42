#pragma once

#include "uikit/shader/GLProgram.h"

#include <map>

namespace cocos2d {

// The programs by key. The kit's own, from the files in common/shader/zidaruz/, and their variants are made when they
// are first asked for; one whose files fail is there all the same. Main thread only.
class GLProgramCache : public Ref {
public:
    static GLProgramCache *getInstance();
    static void destroyInstance();

    // Null when there is none. To make one of the kit's own, the render interface has to be there.
    GLProgram *getGLProgram(std::string_view key);
    // In place of the one that has the key. Null is ignored.
    void addGLProgram(GLProgram *program, const std::string &key);

    // Whoever asks for one of the kit's own from now on gets a new program.
    void loadDefaultGLPrograms();
    // Into the programs that there are, but for the grey one.
    void reloadDefaultGLPrograms();
    // The files of one row of the table of defaults.
    static void loadDefaultGLProgram(GLProgram *program, int type);

private:
    GLProgramCache() = default;
    ~GLProgramCache() override;

    GLProgram *find(std::string_view key) const;
    GLProgram *findOrMake(std::string_view key);

    std::map<std::string, RefPtr<GLProgram>, std::less<>> _programs;
};

} // namespace cocos2d
