#pragma once

#include "engine/common/Hash.h"
#include "engine/common/SharedString.h"

#include <string>

namespace kivo::world {

// The name of a node or an object. A name made of a prefix and a number is built when it is first read, because most
// are never read. Main thread only.
class ObjectName {
public:
    explicit ObjectName(const common::SharedString &text) : text_(text) {}
    // A name like "prefix_17". `prefix` must outlive the name.
    ObjectName(const char *prefix, int32_t number) : text_(Unwritten()), prefix_(prefix), number_(number) {}

    const common::SharedString &Get() const {
        if (prefix_) {
            text_ = common::SharedString(Write());
            prefix_ = nullptr;
        }
        return text_;
    }
    uint32_t GetHash() const { return common::HashString(prefix_ ? Write().c_str() : text_.c_str()); }

private:
    static const common::SharedString &Unwritten() {
        static const auto &text = *new common::SharedString;
        return text;
    }
    std::string Write() const { return std::string(prefix_) + '_' + std::to_string(number_); }

    mutable common::SharedString text_;
    mutable const char *prefix_ = nullptr; // null once text_ is built
    int32_t number_ = 0;
};

} // namespace kivo::world
