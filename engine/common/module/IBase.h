#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::foundation {

class IBase;

struct InterfaceEntry {
    uint32_t id;
    const char *name;
    void *(*cast)(IBase *); // to that interface inside the object
};
using InterfaceTable = std::span<const InterfaceEntry>;

// Root of the toolkit's and the device's objects. Each class has a number and a name and answers for its bases and
// the interfaces it serves. Objects are held by std::shared_ptr.
class IBase {
public:
    static constexpr uint32_t kTypeId = 1;
    static constexpr const char *kTypeName = "IBase";

    virtual ~IBase() = default;

    // Gives the interface of that id inside this object: true and its address, or false and null.
    bool QueryInterface(uint32_t id, void **out);
    // The class's own entry comes first, then those of its bases.
    virtual InterfaceTable GetInterfaceTable() const { return Interfaces(); }
    uint32_t GetTypeId() const { return GetInterfaceTable().front().id; }

    static InterfaceTable Interfaces();
};

// Gives a class its interface table:
//
//     class KeyEvent : public Implements<KeyEvent, InputEvent> {
//     public:
//         static constexpr uint32_t kTypeId = 6009;
//         static constexpr const char *kTypeName = "KeyEvent";
//
// Served: further interfaces it derives from, each with a kTypeId and a kTypeName of its own.
template <class Self, class Base = IBase, class... Served>
class Implements : public Base, public Served... {
public:
    using Base::Base;

    InterfaceTable GetInterfaceTable() const override { return Interfaces(); }

    static InterfaceTable Interfaces() {
        static const std::vector<InterfaceEntry> table = [] {
            std::vector<InterfaceEntry> entries{EntryOf<Self>()};
            for (const InterfaceEntry &inherited : Base::Interfaces()) entries.push_back(inherited);
            (entries.push_back(EntryOf<Served>()), ...);
            return entries;
        }();
        return table;
    }

private:
    template <class Interface>
    static InterfaceEntry EntryOf() {
        return {Interface::kTypeId, Interface::kTypeName,
                [](IBase *object) -> void * { return static_cast<Interface *>(static_cast<Self *>(object)); }};
    }
};

inline InterfaceTable IBase::Interfaces() {
    static constexpr InterfaceEntry table[] = {{kTypeId, kTypeName, [](IBase *object) -> void * { return object; }}};
    return table;
}

inline bool IBase::QueryInterface(uint32_t id, void **out) {
    *out = nullptr;
    for (const InterfaceEntry &entry : GetInterfaceTable())
        if (entry.id == id) {
            *out = entry.cast(this);
            break;
        }
    return *out != nullptr;
}

} // namespace kivo::foundation
