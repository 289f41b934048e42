#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Text.h"

namespace kivo::world {

// Stops effect files that contain each other from recursing for ever. Put one on the stack while loading a file, or
// creating an effect from it: together they are the chain of files that this thread is working on.
class SfxFileChain {
public:
    enum Work { kLoading, kMaking };
    static constexpr int kMaxLength = 16;
    static constexpr uint32_t kMaxParts = 100'000;

    // The name must outlive the object.
    SfxFileChain(Work work, const char *name) : work_(work), name_(name), outer_(t_innermost[work]) {
        if (work == kMaking && !outer_) s_parts = 0;
        t_innermost[work] = this;
    }
    ~SfxFileChain() { t_innermost[work_] = outer_; }
    SfxFileChain(const SfxFileChain &) = delete;
    SfxFileChain &operator=(const SfxFileChain &) = delete;

    // Whether the file may be added. Logs an error if it is in the chain already, or if the chain is full.
    static bool Admits(Work work, const char *name) {
        int length = 0;
        for (const SfxFileChain *link = t_innermost[work]; link; link = link->outer_) {
            const bool isRepeat = sys::EqualsNoCase(link->name_, name);
            if (!isRepeat && ++length < kMaxLength) continue;
            common::LogError(isRepeat ? "Sfx file %s contains itself!" : "Sfx file %s lies within too many others!",
                             name);
            return false;
        }
        return true;
    }

    // The file that this thread is working on, or an empty string.
    static const char *GetInnermost(Work work) { return t_innermost[work] ? t_innermost[work]->name_ : ""; }

    // Counts what one request creates: sub-effects, models, and anything that takes as much memory. False if that is
    // too much, with one error in the log. Needed because the counts of nested files multiply.
    static bool Affords(uint32_t parts) {
        const bool wasWithin = s_parts <= kMaxParts;
        if ((s_parts += parts) <= kMaxParts) return true;
        if (wasWithin) common::LogError("An effect of more than %u parts is not made!", kMaxParts);
        return false;
    }

private:
    static inline uint64_t s_parts = 0; // main thread only
    static inline thread_local const SfxFileChain *t_innermost[2] = {};

    const Work work_;
    const char *const name_;
    const SfxFileChain *const outer_;
};

} // namespace kivo::world
