#pragma once

#include "engine/utils/xml/XmlValue.h"

#include <span>
#include <string>
#include <vector>

namespace kivo::utils {

// Flags of an element or attribute, which record how readers have used it.
enum XmlMark : uint32_t {
    kReached = 1,      // a handle has pointed to the element
    kKnown = 2,        // a reader has asked for it, or for something in it
    kWrongValue = 4,   // its value did not have the requested type
    kSkipped = 8,      // the reader knows it, but does not read its content
    kUnknownName = 16, // the reader has looked up its name, and it does not exist
    kNumber = 32,      // times how many numbers a wrong value should have; only in text documents
};

struct Diagnostic {
    std::string text;
    int row; // counted from 1; 0 if unknown
};

// Collects the results of GetDiagnostics, while each kind of document visits its elements.
class DiagnosticList {
public:
    static constexpr size_t kMaxCount = 20; // limited, because a file of the wrong kind would fill the log

    DiagnosticList(std::span<const std::string_view> notNeeded, bool wantsRows)
        : wantsRows(wantsRows), notNeeded_(notNeeded) {}

    const bool wantsRows; // to find them, a text document must be parsed again

    // Returns whether to visit the content of the child.
    bool EnterChild(std::string_view element, uint32_t marks, bool isEmpty);
    void AddAttribute(std::string_view element, std::string_view name, uint32_t marks, const XmlValue &value);
    void AddValue(std::string_view element, uint32_t marks, const XmlValue &value);

    // The row of everything that is added after this.
    void SetRow(int row) { row_ = row; }

    std::vector<Diagnostic> Take() { return std::move(diagnostics_); }

private:
    void Add(std::string text);

    std::span<const std::string_view> notNeeded_;
    std::vector<Diagnostic> diagnostics_;
    int row_ = 0;
};

} // namespace kivo::utils
