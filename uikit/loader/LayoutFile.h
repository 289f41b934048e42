#pragma once

#include "uikit/base/Data.h"

#include <optional>
#include <string>

namespace cocos2d {

namespace schema {
struct Layout;
}

// The bytes of a layout (assets/ui/layout.fbs), which the verifier has passed: whatever the accessors reach lies within
// them. Numbers and enumerations may still be anything, and one table may be named from many places.
class LayoutFile {
public:
    enum class Form { Binary, Json };

    // By the text behind the last point, in its exact case; none for a suffix that no layout has.
    static std::optional<Form> getFormOf(std::string_view name);
    static std::string_view getSuffixOf(std::string_view name) { return name.substr(name.rfind('.') + 1); }

    // None, with a line in the log, for a file that is empty, broken or nested too deeply. JSON is compiled first.
    static std::optional<LayoutFile> parse(Data bytes, Form form, const std::string &name);
    // The same for a file that is missing.
    static std::optional<LayoutFile> read(const std::string &name, Form form);

    const schema::Layout &getRoot() const;

private:
    explicit LayoutFile(Data bytes) : _bytes(std::move(bytes)) {}

    Data _bytes;
};

} // namespace cocos2d
