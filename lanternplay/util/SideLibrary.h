#pragma once

#include "lanternplay/util/PlayerText.h"
#include "platform/Library.h"

namespace kivo::lanternplay {

// A library in the program's own folder. It is never unloaded. Its functions are members of a derived class:
//
//     struct Deck : SideLibrary {
//         Deck() : SideLibrary("deck.dll") {}
//         decltype(deck_open) *const open = Bind<decltype(deck_open)>("deck_open");
//     };
class SideLibrary {
public:
    explicit SideLibrary(const std::string &name) : library_(platform::LoadLibrary(GetProgramDir() + '/' + name)) {}
    // Returns whether the library and all its functions were found.
    bool IsBound() const { return library_ && isWhole_; }

protected:
    template <class Function>
    Function *Bind(const char *name) {
        void *function = platform::FindSymbol(library_, name);
        isWhole_ &= function != nullptr;
        return reinterpret_cast<Function *>(function);
    }

private:
    const platform::Library library_;
    bool isWhole_ = true;
};

} // namespace kivo::lanternplay
