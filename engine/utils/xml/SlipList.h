#pragma once

#include "engine/utils/xml/XmlValue.h"

#include <span>
#include <string>
#include <vector>

namespace kivo::utils {

// What a document remembers of an element or an attribute.
enum XmlMark : uint32_t {
    kReached = 1,  // a handle has stood on the element
    kKnown = 2,    // somebody has asked for it, or for something in it
    kUnfit = 4,    // its value was not what was asked for
    kSkipped = 8,  // the reader knows it, and does not look into it
    kStrange = 16, // the reader has looked its name up, and there is no such thing
};

struct Slip {
    std::string text;
    int row; // from 1; 0 when it is not known
};

// What ListSlips answers, while each kind of document walks over its elements.
class SlipList {
public:
    static constexpr size_t kMost = 20; // a file that is something else would fill the log

    SlipList(std::span<const std::string_view> notNeeded, bool wantsRows)
        : wantsRows(wantsRows), notNeeded_(notNeeded) {}

    const bool wantsRows; // which cost a text document as much as reading it

    // Whether to go on with what the child holds.
    bool EnterChild(std::string_view element, uint32_t marks, bool isEmpty);
    void AddAttribute(std::string_view element, std::string_view name, uint32_t marks, const XmlValue &value);
    void AddValue(std::string_view element, uint32_t marks, const XmlValue &value);

    // Of what is added from now on.
    void SetRow(int row) { row_ = row; }

    std::vector<Slip> Take() { return std::move(slips_); }

private:
    void Add(std::string text);

    std::span<const std::string_view> notNeeded_;
    std::vector<Slip> slips_;
    int row_ = 0;
};

} // namespace kivo::utils
