#pragma once

#include <csignal>
#include <sys/resource.h>

namespace kivo::tests {

// Limits the size of the files that this process writes, as a full disk would.
class DiskLimit {
public:
    explicit DiskLimit(rlim_t size) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit = {size, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~DiskLimit() { setrlimit(RLIMIT_FSIZE, &before_); }

private:
    rlimit before_;
};

} // namespace kivo::tests
