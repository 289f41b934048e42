/*
 * Swaps OpenGL function pointers for functions that log their call as text. The constructor saves
 * each real pointer and the destructor puts it back. That state is static, so for one list of
 * commands just one object may exist at a time.
 */
#pragma once

#include "engine/gl/Tables.h"

#include <sstream>
#include <string>
#include <vector>

namespace kivo::tests {

// Formats a call like RecordedCommands: "glDepthFunc 513".
template <class... Arguments>
std::string Call(const char *name, Arguments... arguments) {
    // The plus sign below promotes small integers, so that a uint8_t of 65 is written as "65" and
    // not as "A".
    std::ostringstream text;
    text << name;
    ((text << ' ' << +arguments), ...);
    return text.str();
}

// Replaces OpenGL commands as long as the object exists. Their calls are recorded and do nothing.
//
//     RecordedCommands<&gl::glEnable, &gl::glDepthFunc> recorded;
//     ...
//     EXPECT_THAT(recorded.Take(), ElementsAre(Call("glEnable", gl::GL_BLEND)));
template <auto *...commands>
class RecordedCommands {
public:
    RecordedCommands() { (Replacement<commands>::Install(), ...); }
    ~RecordedCommands() { (Replacement<commands>::Remove(), ...); }
    RecordedCommands(const RecordedCommands &) = delete;
    RecordedCommands &operator=(const RecordedCommands &) = delete;

    std::vector<std::string> Take() { return std::exchange(calls_, {}); }

private:
    template <auto *command>
    struct Replacement;
    template <class Result, class... Arguments, Result (**command)(Arguments...)>
    struct Replacement<command> {
        static Result Run(Arguments... arguments) {
            calls_.push_back(Call(name_, arguments...));
            // Zero or null for commands that return a value, and also valid for void.
            return Result();
        }
        static void Install() {
            // The name is looked up by the pointer's address, so a command must be listed in
            // gl::kCommands.
            for (const gl::CommandEntry &entry : gl::kCommands)
                if (entry.pointer == command) name_ = entry.name;
            real_ = std::exchange(*command, Run);
        }
        static void Remove() { *command = real_; }

        static inline const char *name_ = nullptr;
        static inline Result (*real_)(Arguments...) = nullptr;
    };

    // Shared by all commands of the list, so Take returns their calls in the order they were made.
    static inline std::vector<std::string> calls_;
};

} // namespace kivo::tests
