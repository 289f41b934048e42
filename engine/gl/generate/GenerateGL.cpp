// Reads the installed C headers of OpenGL and generates what the engine needs: declarations of all constants and
// functions, the table for loading the functions, and the names of constants by value.
//
//     generate_gl Declarations.h Tables.cpp glew.h gl2ext.h

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace {

struct Command {
    std::string result;
    std::string parameters;
    std::set<std::string> sections; // versions and extensions that include it
};

struct Constant {
    std::string name;
    std::string value; // as in the header: a number, or the name of an earlier constant
};

struct Api {
    std::vector<Constant> constants; // in the order of the headers
    std::map<std::string, uint64_t> values;
    std::map<std::string, Command> commands;
};

std::string_view Trim(std::string_view text) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    return text;
}

// Removes the text before `end` from the front, and returns it. Also removes `end`.
std::string_view TakeUntil(std::string_view &text, std::string_view end) {
    size_t at = text.find(end);
    std::string_view taken = text.substr(0, at);
    text.remove_prefix(at == text.npos ? text.size() : at + end.size());
    return Trim(taken);
}

bool TakePrefix(std::string_view &text, std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

class HeaderReader {
public:
    HeaderReader(Api &api, bool commandsOnly) : api_(api), commandsOnly_(commandsOnly) {}

    void Read(const char *path) {
        std::ifstream file(path);
        if (!file) {
            std::cerr << "Cannot read " << path << '\n';
            std::exit(1);
        }
        for (std::string line; std::getline(file, line);) ReadLine(line);
    }

private:
    void ReadLine(std::string_view line) {
        if (TakePrefix(line, "#ifndef GL_"))
            section_ = "GL_" + std::string(line);
        else if (TakePrefix(line, "#define "))
            ReadDefine(line);
        else if (TakePrefix(line, "typedef "))
            ReadPointerType(line);
        else if (TakePrefix(line, "GLAPI ") || TakePrefix(line, "GL_APICALL "))
            ReadPrototype(line);
    }

    void ReadDefine(std::string_view line) {
        std::string name(TakeUntil(line, " "));
        std::string value(Trim(line));
        // Example: glBindBuffer GLEW_GET_FUN(__glewBindBuffer). Only this line has the function's name in mixed case;
        // its type has it in capitals.
        if (name.starts_with("gl") && value.starts_with("GLEW_GET_FUN")) AddFromType(name);
        bool isConstant = name.starts_with("GL_") && name != section_ && !value.empty() && !commandsOnly_;
        if (!isConstant || api_.values.contains(name)) return;
        bool isNumber = value.front() >= '0' && value.front() <= '9';
        if (!isNumber && !api_.values.contains(value)) return;
        api_.values[name] = isNumber ? std::strtoull(value.c_str(), nullptr, 0) : api_.values[value];
        api_.constants.push_back({name, value});
    }

    // Example: typedef void (GLAPIENTRY * PFNGLBINDBUFFERPROC) (GLenum target, GLuint buffer);
    void ReadPointerType(std::string_view line) {
        std::string_view result = TakeUntil(line, "(GLAPIENTRY * PFN");
        std::string_view name = TakeUntil(line, "PROC) (");
        size_t end = line.rfind(");");
        if (end != line.npos) types_[std::string(name)] = {std::string(result), std::string(line.substr(0, end)), {}};
    }

    void AddFromType(const std::string &name) {
        std::string upper = name;
        std::transform(upper.begin(), upper.end(), upper.begin(), [](char c) { return char(std::toupper(c)); });
        auto type = types_.find(upper);
        if (type != types_.end()) Add(name, type->second);
    }

    // Example: GLAPI void GLAPIENTRY glClear (GLbitfield mask);
    void ReadPrototype(std::string_view line) {
        size_t entry = std::min(line.find("GLAPIENTRY "), line.find("GL_APIENTRY "));
        size_t end = line.rfind(");");
        if (entry == line.npos || end == line.npos) return;
        std::string result(Trim(line.substr(0, entry)));
        line = line.substr(0, end);
        TakeUntil(line, "ENTRY ");
        std::string name(TakeUntil(line, "("));
        Add(name, {result, std::string(line), {}});
    }

    void Add(const std::string &name, const Command &command) {
        api_.commands.emplace(name, command).first->second.sections.insert(section_);
    }

    Api &api_;
    bool commandsOnly_;
    std::string section_;
    std::map<std::string, Command> types_;
};

// --- Names of values

// Newer names that would change how existing values appear in the log.
constexpr std::string_view kUnlisted[] = {"GL_CONTEXT_FLAG_ROBUST_ACCESS_BIT", "GL_ALL_PIXELS_AMD",
                                          "GL_COMPRESSED_RGB_S3TC_DXT1_NV"};

// Returns whether `name` is `core` with the suffix of an extension, such as "_EXT".
bool IsSuffixed(std::string_view name, std::string_view core) {
    if (!TakePrefix(name, core) || !TakePrefix(name, "_")) return false;
    return std::all_of(name.begin(), name.end(), [](char c) { return c >= 'A' && c <= 'Z'; });
}

// If all other names are the first one with a suffix, returns only the first. Otherwise joins up to four names.
std::string JoinNames(const std::vector<std::string> &names) {
    constexpr size_t maxCount = 4;
    if (std::all_of(names.begin() + 1, names.end(),
                    [&](const std::string &name) { return IsSuffixed(name, names.front()); }))
        return names.front();
    std::string text;
    for (size_t i = 0; i < std::min(names.size(), maxCount); ++i) text += (i ? "|" : "") + names[i];
    return text;
}

std::map<uint32_t, std::string> NameValues(const Api &api) {
    std::map<uint32_t, std::vector<std::string>> names;
    for (const Constant &constant : api.constants) {
        bool listed = std::find(std::begin(kUnlisted), std::end(kUnlisted), constant.name) == std::end(kUnlisted);
        uint64_t value = api.values.at(constant.name);
        if (listed && value <= 0xFFFFFFFF) names[uint32_t(value)].push_back(constant.name);
    }
    std::map<uint32_t, std::string> joined;
    for (const auto &[value, its] : names) joined[value] = JoinNames(its);
    return joined;
}

// --- Output

constexpr const char *kOpening = "namespace kivo::gl {\n\n";
constexpr const char *kClosing = "\n} // namespace kivo::gl\n";

// The type that a literal would have, so that constants can be compared with both GLint and GLenum.
const char *TypeOf(uint64_t value) { return value <= 0x7FFFFFFF ? "int" : value <= 0xFFFFFFFF ? "GLenum" : "GLuint64"; }

void WriteDeclarations(const Api &api, std::ostream &out) {
    out << "#pragma once\n\n" << kOpening;
    for (const auto &[name, value] : api.constants)
        out << "inline constexpr " << TypeOf(api.values.at(name)) << ' ' << name << " = " << value << ";\n";
    out << '\n';
    for (const auto &[name, command] : api.commands)
        out << "extern " << command.result << " (*" << name << ")(" << command.parameters << ");\n";
    out << kClosing;
}

void WriteTables(const Api &api, std::ostream &out) {
    std::map<std::string, size_t> sections;
    for (const auto &[name, command] : api.commands)
        for (const std::string &section : command.sections) sections.emplace(section, 0);

    out << "#include \"engine/gl/Tables.h\"\n\n" << kOpening;
    for (const auto &[name, command] : api.commands)
        out << command.result << " (*" << name << ")(" << command.parameters << ") = nullptr;\n";

    out << "\nconstexpr const char *kSectionNames[] = {\n";
    size_t index = 0;
    for (auto &[name, number] : sections) {
        number = index++;
        out << "    \"" << name << "\",\n";
    }
    out << "};\nconst std::span<const char *const> kSections = kSectionNames;\n\n";

    out << "const CommandEntry kCommandEntries[] = {\n";
    for (const auto &[name, command] : api.commands)
        for (const std::string &section : command.sections)
            out << "    {\"" << name << "\", &" << name << ", " << sections[section] << "},\n";
    out << "};\nconst std::span<const CommandEntry> kCommands = kCommandEntries;\n\n";

    out << "constexpr ValueName kValueNameEntries[] = {\n" << std::hex;
    for (const auto &[value, text] : NameValues(api)) out << "    {0x" << value << ", \"" << text << "\"},\n";
    out << "};\nconst std::span<const ValueName> kValueNames = kValueNameEntries;\n" << kClosing;
}

} // namespace

int main(int argumentCount, char **arguments) {
    if (argumentCount != 5) return 1;
    Api api;
    HeaderReader(api, false).Read(arguments[3]);
    HeaderReader(api, true).Read(arguments[4]); // functions that only mobile drivers have
    // Two extensions share this function without a suffix, but no header declares it.
    api.commands["glFramebufferTexture2DMultisample"] = api.commands["glFramebufferTexture2DMultisampleEXT"];
    std::ofstream declarations(arguments[1]), tables(arguments[2]);
    WriteDeclarations(api, declarations);
    WriteTables(api, tables);
    return declarations && tables ? 0 : 1;
}
