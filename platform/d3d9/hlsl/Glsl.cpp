#include "platform/d3d9/hlsl/Glsl.h"

#include "platform/d3d9/hlsl/Registers.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <set>

// Direct3D connects the stages by semantics, and the types on both sides may differ. OpenGL connects them by name, and
// the types must match. So the shader's inputs and outputs become plain global variables, and our own main function
// copies them from and to variables that are all vec4 and named after their semantics.

namespace platform::d3d9 {
namespace {

constexpr const char *kBody = "shaderBody";

struct Semantic {
    std::string name; // in capitals
    uint32_t index = 0;

    std::string ToString() const { return name + std::to_string(index); }
};

// Parses a semantic like "TexCoord3". Names from later shader models are replaced by the old ones.
Semantic ParseSemantic(std::string text) {
    for (char &c : text)
        if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
    for (const std::string_view hint : {"_CENTROID", "_PP"}) // interpolation hints, which are not part of the name
        if (text.ends_with(hint)) text.resize(text.size() - hint.size());
    const size_t digits = text.find_last_not_of("0123456789") + 1;
    Semantic semantic{text.substr(0, digits), uint32_t(std::strtoul(text.c_str() + digits, nullptr, 10))};
    if (semantic.name.empty()) throw TranslationError{"an input or output has no semantic"};
    if (semantic.name == "SV_TARGET") semantic.name = "COLOR";
    if (semantic.name == "POSITIONT" || semantic.name == "SV_POSITION") semantic.name = "POSITION";
    return semantic;
}

// Indexed by D3DDECLUSAGE.
constexpr std::string_view kUsages[kUsageCount] = {"POSITION", "BLENDWEIGHT", "BLENDINDICES", "NORMAL", "TEXCOORD",
                                                   "TANGENT",  "BINORMAL",    "COLOR",        "FOG"};

std::string GetTypeName(spvc_type type) {
    const spvc_basetype number = spvc_type_get_basetype(type);
    const unsigned size = spvc_type_get_vector_size(type);
    const bool isInt = number == SPVC_BASETYPE_INT32, isUnsigned = number == SPVC_BASETYPE_UINT32;
    if (size == 1) return isInt ? "int" : isUnsigned ? "uint" : "float";
    return (isInt ? "ivec" : isUnsigned ? "uvec" : "vec") + std::to_string(size);
}

class MainWriter {
public:
    MainWriter(Module &module, ShaderCode &code) : module_(module), code_(code) {}

    std::string Write() {
        for (const auto &input : module_.GetResources(SPVC_RESOURCE_TYPE_STAGE_INPUT)) AddVariable(input, true);
        for (const auto &output : module_.GetResources(SPVC_RESOURCE_TYPE_STAGE_OUTPUT)) AddVariable(output, false);
        std::string text = module_.Compile(kBody);
        for (const auto &[name, declaration] : globals_) MakeGlobal(text, name, declaration);
        if (IsVertexStage()) FinishPosition(text);
        return text + declarations_ + "\nvoid main()\n{\n" + before_ + "    " + kBody + "();\n" + after_ + "}\n";
    }

private:
    bool IsVertexStage() const { return code_.stage == Stage::Vertex; }

    // Each row of a matrix and each element of an array takes one index of the semantic.
    void AddVariable(const spvc_reflected_resource &variable, bool isInput) {
        const std::string name = (isInput ? "shaderInput" : "shaderOutput") + std::to_string(variable.id);
        spvc_compiler_set_name(module_, variable.id, name.c_str());
        Semantic semantic =
            ParseSemantic(spvc_compiler_get_decoration_string(module_, variable.id, SpvDecorationHlslSemanticGOOGLE));
        const spvc_type type = module_.GetType(variable.type_id);
        const uint32_t elements = Module::GetElementCount(type), rows = spvc_type_get_columns(type);
        const unsigned size = spvc_type_get_vector_size(type);
        const bool isArray = spvc_type_get_num_array_dimensions(type);
        auto at = [](bool isIndexed, uint32_t index) { return isIndexed ? "[" + std::to_string(index) + "]" : ""; };

        const std::string whole =
            rows > 1 ? "mat" + std::to_string(rows) + "x" + std::to_string(size) : GetTypeName(type);
        globals_.emplace_back(name, whole + " " + name + at(isArray, elements) + ";");
        for (uint32_t part = 0; part < elements * rows; ++part) {
            // glslang splits some arrays itself, but gives all elements the same semantic.
            while (!(isInput ? inputs_ : outputs_).insert(semantic.ToString()).second) ++semantic.index;
            if (semantic.index >= kUsageIndexCount) throw TranslationError{"there is no " + semantic.ToString()};
            const std::string own = name + at(isArray, part / rows) + at(rows > 1, part % rows);
            constexpr const char *fill[] = {"", ", 0, 0, 1", ", 0, 1", ", 1", ""};
            if (isInput)
                before_ += "    " + own + " = " + GetTypeName(type) + "(" + DeclareInput(semantic) + ");\n";
            else
                AddOutput(semantic, "vec4(" + own + fill[size] + ")");
        }
    }

    // Returns the GLSL expression that reads the input as a vec4.
    std::string DeclareInput(const Semantic &semantic) {
        if (IsVertexStage()) return DeclareAttribute(semantic);
        if (semantic.name == "VPOS") return "vec4(floor(gl_FragCoord.xy), 0, 0)";
        if (semantic.name == "VFACE") return "vec4(gl_FrontFacing ? 1 : -1)";
        return DeclareVarying("in", semantic);
    }

    std::string DeclareAttribute(const Semantic &semantic) {
        const auto usage = D3DDECLUSAGE(std::ranges::find(kUsages, semantic.name) - kUsages);
        if (usage == kUsageCount) throw TranslationError{"no vertex has " + semantic.ToString()};
        if (code_.attributes.size() == kMaxAttributes) throw TranslationError{"too many inputs"};
        const std::string name = "a" + semantic.ToString();
        declarations_ += "layout(location = " + std::to_string(code_.attributes.size()) + ") in vec4 " + name + ";\n";
        code_.attributes.push_back({usage, semantic.index});
        return name;
    }

    std::string DeclareVarying(const std::string &direction, const Semantic &semantic) {
        const std::string &name = code_.varyings.emplace_back("v" + semantic.ToString());
        declarations_ += direction + " vec4 " + name + ";\n";
        return name;
    }

    void AddOutput(const Semantic &semantic, const std::string &value) {
        auto assign = [&](const std::string &to, const char *part = "") {
            after_ += "    " + to + " = " + value + part + ";\n";
        };
        if (IsVertexStage()) {
            if (semantic.ToString() == "POSITION0") return assign("gl_Position");
            if (semantic.name == "PSIZE") return assign("gl_PointSize", ".x");
            return assign(DeclareVarying("out", semantic));
        }
        if (semantic.name == "DEPTH") return assign("gl_FragDepth", ".x");
        if (semantic.name != "COLOR" || semantic.index >= kTargetCount)
            throw TranslationError{"a pixel shader cannot write " + semantic.ToString()};
        const std::string index = std::to_string(semantic.index);
        declarations_ += "layout(location = " + index + ") out vec4 target" + index + ";\n";
        assign("target" + index);
    }

    static void MakeGlobal(std::string &text, const std::string &name, const std::string &declaration) {
        const std::string_view declarations(text.data(), Module::FindOnly(text, std::string("\nvoid ") + kBody));
        const bool isArray = declarations.find(" " + name + "[") != text.npos;
        const size_t at = Module::FindOnly(declarations, " " + name + (isArray ? "[" : ";"));
        const size_t begin = text.rfind('\n', at) + 1;
        text.replace(begin, text.find('\n', at) - begin, declaration);
    }

    // Converts the position to OpenGL's conventions. Everything is drawn upside down, so that the first row of a target
    // is the top one. Pixel centers move from whole numbers to halves, and depth starts at -1 instead of 0.
    void FinishPosition(std::string &text) {
        if (!outputs_.contains("POSITION0") && text.find("gl_Position") == text.npos)
            throw TranslationError{"a vertex shader must write POSITION"};
        // Passes that draw the same triangles with different shaders must get the same depth.
        text.insert(text.find("\n\n") + 1, "invariant gl_Position;\n");
        declarations_ += std::string("uniform vec2 ") + kHalfPixelUniform + ";\n";
        before_ += "    gl_PointSize = 1.0;\n";
        after_ += std::string("    gl_Position.xy = vec2(1, -1) * gl_Position.xy + gl_Position.w * ") +
                  kHalfPixelUniform + ";\n    gl_Position.z = 2.0 * gl_Position.z - gl_Position.w;\n";
    }

    Module &module_;
    ShaderCode &code_;
    std::set<std::string> inputs_, outputs_;                   // semantics
    std::vector<std::pair<std::string, std::string>> globals_; // name and declaration
    std::string declarations_, before_, after_;
};

} // namespace

std::optional<ShaderCode> TranslateToGlsl(Stage stage, std::span<const uint32_t> words, const Defaults &defaults,
                                          std::string &errors) {
    try {
        Module module(words);
        ShaderCode code{.stage = stage};
        AssignConstants(module, defaults, code);
        AssignSamplers(module, code);
        code.glsl = MainWriter(module, code).Write();
        return code;
    } catch (const TranslationError &error) {
        errors = "ERROR: " + error.message;
        return std::nullopt;
    }
}

} // namespace platform::d3d9
