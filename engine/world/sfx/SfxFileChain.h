#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Text.h"

namespace kivo::world {

// Effect files name effect files, and so are loaded, and made, within each other. A link on the stack stands for one
// that this thread is at.
class SfxFileChain {
public:
    enum Work { kLoading, kMaking };
    static constexpr int kLongest = 16;
    static constexpr uint32_t kMostParts = 100'000;

    // The name is borrowed.
    SfxFileChain(Work work, const char *name) : work_(work), name_(name), outer_(t_innermost[work]) {
        if (work == kMaking && !outer_) s_parts = 0;
        t_innermost[work] = this;
    }
    ~SfxFileChain() { t_innermost[work_] = outer_; }
    SfxFileChain(const SfxFileChain &) = delete;
    SfxFileChain &operator=(const SfxFileChain &) = delete;

    // False, with an error in the log, for a file that the chain has already, and when the chain is full.
    static bool Admits(Work work, const char *name) {
        int length = 0;
        for (const SfxFileChain *link = t_innermost[work]; link; link = link->outer_) {
            const bool isRepeat = sys::EqualsNoCase(link->name_, name);
            if (!isRepeat && ++length < kLongest) continue;
            common::LogError(isRepeat ? "Sfx file %s contains itself!" : "Sfx file %s lies within too many others!",
                             name);
            return false;
        }
        return true;
    }

    // The file that this thread is at; empty for none.
    static const char *GetInnermost(Work work) { return t_innermost[work] ? t_innermost[work]->name_ : ""; }

    // The counts of a file multiply with those of the files that it names, so all that one request makes is counted:
    // sub-effects, models, and what takes as much memory. False, with one error in the log, when that is too much.
    static bool Affords(uint32_t parts) {
        const bool wasWithin = s_parts <= kMostParts;
        if ((s_parts += parts) <= kMostParts) return true;
        if (wasWithin) common::LogError("An effect of more than %u parts is not made!", kMostParts);
        return false;
    }

private:
    static inline uint64_t s_parts = 0; // the main thread's
    static inline thread_local const SfxFileChain *t_innermost[2] = {};

    const Work work_;
    const char *const name_;
    const SfxFileChain *const outer_;
};

} // namespace kivo::world
