#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::foundation {

class IBase;

struct InterfaceEntry {
    uint32_t id;
    const char *name;
    void *(*cast)(IBase *); // returns the address of the interface in the object
};
using InterfaceTable = std::span<const InterfaceEntry>;

// Base class of all objects in the toolkit and the device. Each class has a number and a name, and lists its base
// classes and interfaces. Objects are owned by std::shared_ptr.
class IBase {
public:
    static constexpr uint32_t kTypeId = 1;
    static constexpr const char *kTypeName = "IBase";

    virtual ~IBase() = default;

    // Sets `out` to the address of the interface with this id. If there is none, sets it to null and returns false.
    bool QueryInterface(uint32_t id, void **out);
    // Starts with the entry of the class itself, followed by those of its bases.
    virtual InterfaceTable GetInterfaceTable() const { return Interfaces(); }
    uint32_t GetTypeId() const { return GetInterfaceTable().front().id; }

    static InterfaceTable Interfaces();
};

// Creates the interface table of a class:
//
//     class KeyEvent : public Implements<KeyEvent, InputEvent> {
//     public:
//         static constexpr uint32_t kTypeId = 6009;
//         static constexpr const char *kTypeName = "KeyEvent";
//
// `Served` are additional interfaces from which the class derives. Each has its own kTypeId and kTypeName.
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
