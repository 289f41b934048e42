#pragma once

#include "uikit/base/Data.h"

#include <optional>
#include <string>

namespace cocos2d {

namespace schema {
struct Layout;
}

// The bytes of a layout (assets/ui/layout.fbs) that the verifier has accepted, so the accessors never read beyond them.
// Numbers and enumerations may still have any value, and many places may refer to the same table.
class LayoutFile {
public:
    enum class Form { Binary, Json };

    // The format that belongs to the suffix, which is case-sensitive. Empty if layouts have no such suffix.
    static std::optional<Form> getFormOf(std::string_view name);
    static std::string_view getSuffixOf(std::string_view name) { return name.substr(name.rfind('.') + 1); }

    // Logs an error and returns nothing if the data is empty, broken or nested too deeply. JSON is compiled first.
    static std::optional<LayoutFile> parse(Data bytes, Form form, const std::string &name);
    // Like parse(), but also returns nothing if the file is missing.
    static std::optional<LayoutFile> read(const std::string &name, Form form);

    const schema::Layout &getRoot() const;

private:
    explicit LayoutFile(Data bytes) : _bytes(std::move(bytes)) {}

    Data _bytes;
};

} // namespace cocos2d
