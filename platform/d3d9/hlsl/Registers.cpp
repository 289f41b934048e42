#include "platform/d3d9/hlsl/Registers.h"

#include <bit>
#include <set>

namespace platform::d3d9 {
namespace {

using Uniform = ShaderCode::Uniform;

std::string GetPrefix(Stage stage) { return stage == Stage::Vertex ? "vertex" : "pixel"; }

// Goes through the constants, which glslang has gathered in blocks, and finds the uniforms that OpenGL makes of them.
class ConstantWalker {
public:
    ConstantWalker(Module &module, const Defaults &defaults, ShaderCode &code)
        : module_(module), defaults_(defaults), code_(code) {}

    void AddBlock(const spvc_reflected_resource &block) {
        const std::string name = GetPrefix(code_.stage) + "Constants" + std::to_string(block.id);
        spvc_compiler_set_name(module_, block.id, name.c_str());
        spvc_compiler_set_name(module_, block.base_type_id, (name + "Type").c_str());
        const spvc_buffer_range *ranges = nullptr;
        size_t count = 0;
        module_.Check(spvc_compiler_get_active_buffer_ranges(module_, block.id, &ranges, &count));
        std::set<unsigned> members;
        for (const spvc_buffer_range &range : std::span(ranges, count)) members.insert(range.index);
        for (const unsigned member : members) AddConstant(block.base_type_id, member, name);
    }

    // Call at the end, because a structure may be used more than once.
    void RenameMembers() {
        for (const auto &[type, member] : members_) {
            spvc_compiler_set_member_name(module_, type, member, GetMemberName(member).c_str());
            spvc_compiler_unset_member_decoration(module_, type, member, SpvDecorationRowMajor);
        }
    }

private:
    // The shader's own name may be a keyword in GLSL.
    static std::string GetMemberName(unsigned member) { return "member" + std::to_string(member); }

    spvc_type GetMemberType(spvc_type_id parent, unsigned member) const {
        return module_.GetType(spvc_type_get_member_type(module_.GetType(parent), member));
    }

    void AddConstant(spvc_type_id block, unsigned member, const std::string &path) {
        const spvc_type type = GetMemberType(block, member);
        const D3DXREGISTER_SET set = ChooseSet(type);
        D3DXCONSTANT_DESC constant{spvc_compiler_get_member_name(module_, block, member), set, used_[set]};
        const size_t first = code_.uniforms.size();
        AddMember(block, member, path, set);
        for (const Uniform &uniform : std::span(code_.uniforms).subspan(first)) {
            constant.Columns = uniform.GetNumbersInRegister();
            constant.Bytes += 4 * uniform.columns * uniform.rows * uniform.elements;
        }
        if (spvc_type_get_basetype(type) == SPVC_BASETYPE_STRUCT) constant.Columns = 4;
        constant.RegisterCount = used_[set] - constant.RegisterIndex;
        if (const auto given = defaults_.find(constant.Name);
            given != defaults_.end() && given->second.size() == constant.Bytes / 4)
            constant.DefaultValue = ToRegisters(constant, std::span(code_.uniforms).subspan(first), given->second);
        code_.constants.push_back(std::move(constant));
    }

    static std::vector<uint32_t> ToRegisters(const D3DXCONSTANT_DESC &constant, std::span<const Uniform> uniforms,
                                             const std::vector<double> &numbers) {
        const uint32_t width = GetRegisterWidth(constant.RegisterSet);
        std::vector<uint32_t> values(constant.RegisterCount * width);
        auto next = numbers.begin();
        for (const Uniform &uniform : uniforms)
            for (uint32_t row = 0; row < uniform.rows * uniform.elements; ++row)
                for (uint32_t column = 0; column < uniform.columns; ++column) {
                    uint32_t at = row, place = column;
                    if (uniform.isPackedByColumns) {
                        at = row / uniform.rows * uniform.columns + column;
                        place = row % uniform.rows;
                    }
                    at += uniform.firstRegister - constant.RegisterIndex;
                    const double number = *next++;
                    values[at * width + place] = constant.RegisterSet == D3DXRS_FLOAT4
                                                     ? std::bit_cast<uint32_t>(float(number))
                                                     : uint32_t(int32_t(number));
                }
        return values;
    }

    // Uses the few registers for bools and ints while there are any left, then those for floats. glslang stores a bool
    // as an unsigned number.
    D3DXREGISTER_SET ChooseSet(spvc_type type) const {
        const spvc_basetype number = spvc_type_get_basetype(type);
        const bool isBool = number == SPVC_BASETYPE_UINT32 && spvc_type_get_vector_size(type) == 1;
        const D3DXREGISTER_SET set = isBool ? D3DXRS_BOOL : number == SPVC_BASETYPE_INT32 ? D3DXRS_INT4 : D3DXRS_FLOAT4;
        return Module::GetElementCount(type) <= kRegisterCounts[set] - used_[set] ? set : D3DXRS_FLOAT4;
    }

    void AddMember(spvc_type_id parent, unsigned member, std::string path, D3DXREGISTER_SET set) {
        members_.emplace(parent, member);
        path += "." + GetMemberName(member);
        const spvc_type type = GetMemberType(parent, member);
        const uint32_t elements = Module::GetElementCount(type);
        if (elements > kRegisterCounts[set]) throw TranslationError{"too many constants"};
        if (spvc_type_get_basetype(type) != SPVC_BASETYPE_STRUCT) {
            // HLSL's rows are SPIR-V's columns.
            const unsigned rows = spvc_type_get_columns(type);
            const bool byColumns =
                rows > 1 && spvc_compiler_has_member_decoration(module_, parent, member, SpvDecorationRowMajor);
            return Add(
                {path, GetNumber(type), spvc_type_get_vector_size(type), rows, elements, byColumns, set, used_[set]});
        }
        const bool isArray = spvc_type_get_num_array_dimensions(type);
        for (uint32_t element = 0; element < elements; ++element)
            for (unsigned inner = 0; inner < spvc_type_get_num_member_types(type); ++inner)
                AddMember(spvc_type_get_base_type_id(type), inner,
                          isArray ? path + "[" + std::to_string(element) + "]" : path, set);
    }

    static Uniform::Number GetNumber(spvc_type type) {
        const spvc_basetype number = spvc_type_get_basetype(type);
        if (number == SPVC_BASETYPE_FP32) return Uniform::Number::Float;
        if (spvc_type_get_columns(type) == 1 && number == SPVC_BASETYPE_INT32) return Uniform::Number::Int;
        if (spvc_type_get_columns(type) == 1 && number == SPVC_BASETYPE_UINT32) return Uniform::Number::Bool;
        throw TranslationError{"a constant has a type that no register holds"};
    }

    void Add(Uniform uniform) {
        used_[uniform.set] += uniform.GetRegisterCount();
        if (used_[uniform.set] > kRegisterCounts[uniform.set]) throw TranslationError{"too many constants"};
        code_.uniforms.push_back(std::move(uniform));
    }

    Module &module_;
    const Defaults &defaults_;
    ShaderCode &code_;
    uint32_t used_[D3DXRS_SAMPLER] = {}; // registers, by their set
    std::set<std::pair<spvc_type_id, unsigned>> members_;
};

SamplerKind GetSamplerKind(spvc_type type) {
    const SpvDim dimension = spvc_type_get_image_dimension(type);
    return dimension == SpvDimCube ? SamplerKind::Cube
           : dimension == SpvDim3D ? SamplerKind::Volume
                                   : SamplerKind::Flat;
}

} // namespace

void AssignConstants(Module &module, const Defaults &defaults, ShaderCode &code) {
    ConstantWalker walker(module, defaults, code);
    for (const spvc_reflected_resource &block : module.GetResources(SPVC_RESOURCE_TYPE_UNIFORM_BUFFER))
        walker.AddBlock(block);
    walker.RenameMembers();
}

void AssignSamplers(Module &module, ShaderCode &code) {
    module.Check(spvc_compiler_build_combined_image_samplers(module));
    const spvc_combined_image_sampler *pairs = nullptr;
    size_t count = 0;
    module.Check(spvc_compiler_get_combined_image_samplers(module, &pairs, &count));
    for (const spvc_reflected_resource &texture : module.GetResources(SPVC_RESOURCE_TYPE_SEPARATE_IMAGE)) {
        const uint32_t unit = spvc_compiler_get_decoration(module, texture.id, SpvDecorationBinding);
        if (unit >= kSamplerCount) throw TranslationError{std::string("there is no sampler for ") + texture.name};
        code.constants.push_back({texture.name, D3DXRS_SAMPLER, unit, 1, 1, 4});
        for (const spvc_combined_image_sampler &pair : std::span(pairs, count)) {
            if (pair.image_id != texture.id) continue;
            const std::string name = GetPrefix(code.stage) + "Sampler" + std::to_string(code.samplers.size());
            spvc_compiler_set_name(module, pair.combined_id, name.c_str());
            code.samplers.push_back({name, GetSamplerKind(module.GetType(texture.base_type_id)), unit});
        }
    }
}

} // namespace platform::d3d9
