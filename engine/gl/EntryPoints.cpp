/*
 * Fills the engine's OpenGL function pointers from the current context. FindSections yields one
 * flag for each entry of kSections, and LoadEntryPoints asks the platform only for commands whose
 * flag is set. The rest stay null, so that callers can test a pointer before use.
 */
#include "engine/gl/EntryPoints.h"

#include "engine/gl/Tables.h"
#include "platform/GLContext.h"

#include <cstdio>
#include <cstring>
#include <unordered_set>
#include <vector>

namespace kivo::gl {

namespace {

// A function pointer cannot be written through a void **, so copy its bytes.
void Set(const CommandEntry &command, void *address) { std::memcpy(command.pointer, &address, sizeof address); }

// Drivers return an address for any name, even for unsupported functions. So check the version and the extension list.
std::vector<bool> FindSections() {
    // Asked from the platform, because the engine's own glGetString pointer may still be null
    // here.
    auto getString = reinterpret_cast<const char *(*)(GLenum)>(platform::GLContext::GetFunction("glGetString"));
    const char *version = getString ? getString(GL_VERSION) : nullptr;
    const char *extensions = version ? getString(GL_EXTENSIONS) : nullptr;
    int major = 0, minor = 0;
    // The empty result means failure, and LoadEntryPoints then leaves the present pointers
    // untouched.
    if (!extensions || std::sscanf(version, "%d.%d", &major, &minor) != 2) return {};

    std::unordered_set<std::string_view> offered;
    std::string_view rest = extensions;
    while (!rest.empty()) {
        size_t end = std::min(rest.find(' '), rest.size());
        offered.insert(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    // Filled in the order of kSections, because command.section indexes both.
    std::vector<bool> has;
    for (const char *section : kSections) {
        int sectionMajor = 0, sectionMinor = 0;
        bool isVersion = std::sscanf(section, "GL_VERSION_%d_%d", &sectionMajor, &sectionMinor) == 2;
        // Pairs compare the major number first: a 4.1 context has GL_VERSION_3_3 but not
        // GL_VERSION_4_2.
        has.push_back(isVersion ? std::pair(major, minor) >= std::pair(sectionMajor, sectionMinor)
                                : offered.contains(section));
    }
    return has;
}

} // namespace

bool LoadEntryPoints() {
    std::vector<bool> has = FindSections();
    if (has.empty()) return false;
    ResetEntryPoints();
    for (const CommandEntry &command : kCommands)
        if (has[command.section]) Set(command, platform::GLContext::GetFunction(command.name));
    return true;
}

void ResetEntryPoints() {
    for (const CommandEntry &command : kCommands) Set(command, nullptr);
}

} // namespace kivo::gl
