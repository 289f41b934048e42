#include "platform/NameClaim.h"

#include <cstdio>
#include <fcntl.h>
#include <functional>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace platform {

// The claim is a lock on a file. A normal exit also deletes the file. If the file was deleted between opening and
// locking, the lock is worthless, so the loop tries again with a new file.
bool ClaimName(const std::string &name) {
    static struct Claims {
        ~Claims() {
            for (const std::string &path : paths) shm_unlink(path.c_str());
        }
        std::vector<std::string> paths;
    } claims;
    char path[64];
    std::snprintf(path, sizeof path, "/kivo.%u.%016zx.lock", geteuid(), std::hash<std::string>()(name));
    for (;;) {
        const int descriptor = shm_open(path, O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        if (descriptor < 0) return true; // on an error, let the program run: rather twice than never
        struct stat status = {};
        const bool isLocked = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
        if (isLocked && fstat(descriptor, &status) == 0 && status.st_nlink > 0) {
            claims.paths.push_back(path); // the descriptor stays open until the end
            return true;
        }
        close(descriptor);
        if (!isLocked) return false;
    }
}

} // namespace platform
