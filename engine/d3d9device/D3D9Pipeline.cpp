/*
 * Creates a vertex and a pixel shader from source or from stored byte code, and feeds their
 * constants. The constant tables of the two shaders drive the rest: ExportParams offers constants
 * as effect parameters, BindParams matches parameters to registers, and the commit methods send
 * values through Upload and Send. BindParams has to run before a commit, and with the same order
 * of parameters, because bindings refer to them by index. PrepareDraw notes what the shaders read,
 * and LogMissingInputs explains what a draw lacks.
 */
#include "engine/d3d9device/D3D9Pipeline.h"

#include "engine/common/ByteWriter.h"
#include "engine/common/log/LogPrint.h"
#include "engine/d3d9device/D3D9VertexFormat.h"
#include "engine/device/KivoDevice.h"
#include "engine/device/ParamNumbers.h"
#include "engine/device/ShaderMessages.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/rm/KVResource.h"

#include <algorithm>
#include <bit>

namespace kivo::device {

using namespace d3d;
using common::LogError;
using fx::ParamType;
using fx::ShaderStage;

namespace {

// Vertex comes first, as in the data that ToBinary writes.
constexpr ShaderStage kStages[] = {ShaderStage::Vertex, ShaderStage::Pixel};
constexpr uint32_t kRegisterWidth = 4; // values per register

// Indexed by register set.
constexpr ParamType kParamTypes[] = {ParamType::Bool, ParamType::Int, ParamType::Float};

} // namespace

// --- Making it

bool D3D9Pipeline::CreateShader(ShaderStage stage, std::string_view byteCode) {
    return Check(stage == ShaderStage::Vertex ? device_.CreateVertexShader(byteCode, &vertexShader_)
                                              : device_.CreatePixelShader(byteCode, &pixelShader_));
}

bool D3D9Pipeline::Compile(ShaderStage stage, const fx::ShaderSource &source) {
    const bool isVertex = stage == ShaderStage::Vertex;
    std::vector<D3DXMACRO> macros;
    if (source.defines)
        for (const auto &[name, value] : *source.defines) macros.push_back({name, std::to_string(value)});

    ID3DXBuffer byteCode, errors;
    // D3DX names the highest profile that the device supports.
    const char *profile = isVertex ? D3DXGetVertexShaderProfile(device_) : D3DXGetPixelShaderProfile(device_);
    // Row-major packing puts each matrix row in one register, which is how Upload sends
    // parameters. The call also fills the constant table of the stage.
    if (Check(D3DXCompileShader(source.text, macros, source.entryPoint, profile, D3DXSHADER_PACKMATRIX_ROWMAJOR,
                                &byteCode, &errors, &tables_[size_t(stage)])))
        return CreateShader(stage, byteCode);
    LogError("[D3D9Pipeline::Compile]Compile %s shader failed: %s.", isVertex ? "vertex" : "pixel",
             NameShaderFile(errors, source).c_str());
    return false;
}

// Reads the layout of ToBinary: two 32-bit lengths, the check code, the vertex byte code and the
// pixel byte code.
bool D3D9Pipeline::Compile(const char *data, uint32_t size) {
    common::ByteReader reader(data, size);
    // Initializers in braces are evaluated from left to right, so the vertex length is read first.
    const uint32_t lengths[] = {reader.Read<uint32_t>(), reader.Read<uint32_t>()};
    fx::CheckCode code{};
    std::ranges::copy(reader.ReadBytes(code.size()), code.begin());
    // The sum needs 64 bits: in 32 bits, lengths of 0xFFFFFFFF and 2 would wrap to 1. Data that is
    // too short or too long is refused before the pipeline is changed.
    if (!reader.Ok() || uint64_t(lengths[0]) + lengths[1] != reader.Remaining()) return false;
    SetCheckCode(code);

    // Stops at the first stage that fails. The constant table is read back from the byte code, as
    // there is no compilation here to provide it.
    return std::ranges::all_of(kStages, [&](ShaderStage stage) {
        const std::span<const uint8_t> bytes = reader.ReadBytes(lengths[size_t(stage)]);
        const std::string_view byteCode(reinterpret_cast<const char *>(bytes.data()), bytes.size());
        return CreateShader(stage, byteCode) && !Failed(D3DXGetShaderConstantTable(byteCode, &tables_[size_t(stage)]));
    });
}

std::shared_ptr<char> D3D9Pipeline::ToBinary(uint32_t *size) {
    // Leaves `size` untouched if a shader is missing.
    if (!vertexShader_ || !pixelShader_) return nullptr;
    const std::string_view byteCodes[] = {vertexShader_->GetFunction(), pixelShader_->GetFunction()};
    common::ByteWriter writer;
    for (const std::string_view byteCode : byteCodes) writer.Write<uint32_t>(uint32_t(byteCode.size()));
    writer.WriteBytes(GetCheckCode());
    for (const std::string_view byteCode : byteCodes) writer.WriteText(byteCode);
    *size = uint32_t(writer.Size());
    const auto bytes = std::make_shared<std::string>(writer.Take());
    // The result points at the characters but shares ownership of the string, so the bytes live as
    // long as the result does.
    return {bytes, bytes->data()};
}

void D3D9Pipeline::PrepareDraw() {
    // Both shaders have to exist, because both pointers are dereferenced.
    device_.PrepareShaders(*vertexShader_, *pixelShader_);
    std::vector<D3DXSEMANTIC> inputs;
    Check(D3DXGetShaderInputSemantics(vertexShader_->GetFunction(), &inputs));
    // Inputs that FindSemantic does not know are left out of the mask.
    for (const D3DXSEMANTIC &input : inputs)
        if (const auto semantic = FindSemantic(input)) read_.semantics |= 1u << uint32_t(*semantic);
    // Each unit has one bit: a sampler in register 3 adds 8.
    for (const ID3DXConstantTable &table : tables_)
        for (const D3DXCONSTANT_DESC &constant : table.constants)
            if (constant.RegisterSet == D3DXRS_SAMPLER) read_.units |= 1u << constant.RegisterIndex;
}

// --- Parameters

void D3D9Pipeline::ExportParams(fx::Effect *effect) {
    fx::ParamVector params;
    for (const ID3DXConstantTable &table : tables_)
        for (const D3DXCONSTANT_DESC &constant : table.constants) {
            // kParamTypes has no entry for samplers, so they have to be skipped before the lookup.
            if (constant.RegisterSet == D3DXRS_SAMPLER) continue;
            auto param = std::make_shared<fx::Param>(constant.Name);
            if (!param->SetType(kParamTypes[constant.RegisterSet], constant.Columns, constant.RegisterCount)) continue;
            // Both shaders may have a constant of this name, but with different sizes. If the
            // vertex shader uses 4 registers and the pixel shader 3, the parameter gets 4 rows,
            // enough for both.
            const auto known = std::ranges::find(params, constant.Name, &fx::Param::GetName);
            if (known == params.end())
                params.push_back(std::move(param));
            else if (param->GetSize() > (*known)->GetSize())
                *known = std::move(param);
        }
    for (auto &param : params) effect->AddParam(std::move(param));
}

void D3D9Pipeline::BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) {
    bindings_.clear();
    // The bindings of parameter i run from firstBindings_[i] up to, but not including,
    // firstBindings_[i + 1]. If parameter 0 is used by both shaders, 1 by neither and 2 by one,
    // the entries are 0, 2, 2, 3.
    firstBindings_.assign(1, 0);
    for (uint32_t index = 0; index < params.size(); ++index) {
        const fx::Param &param = *params[index];
        for (const ShaderStage stage : kStages) {
            const std::vector<D3DXCONSTANT_DESC> &constants = tables_[size_t(stage)].constants;
            const auto constant = std::ranges::find(constants, param.GetName(), &D3DXCONSTANT_DESC::Name);
            if (!HoldsNumbers(param) || constant == constants.end() || constant->RegisterSet == D3DXRS_SAMPLER)
                continue;
            // Compare the number of values, because a bool has 1 byte in a parameter and 4 in a constant.
            if (constant->Bytes / sizeof(float) > param.GetDimension1() * param.GetDimension2())
                owner_.GetMissingInputs().LogSizeMismatch(
                    *this, std::string(stage == ShaderStage::Vertex ? "Vertex" : "Pixel") + " shader constant " +
                               constant->Name + " buffer size greater than fx buffer size!");
            bindings_.push_back(
                {index, stage, constant->RegisterSet, constant->RegisterIndex, constant->RegisterCount});
        }
        // Also added for a parameter without bindings, whose range is then empty. Without it, the
        // ranges of later parameters would shift.
        firstBindings_.push_back(uint32_t(bindings_.size()));
    }
    unboundConstants_.clear();
    for (const ShaderStage stage : kStages)
        for (const D3DXCONSTANT_DESC &constant : tables_[size_t(stage)].constants) {
            const uint32_t unit = constant.RegisterIndex;
            // A sampler unit counts as unbound if samplerTextures has nothing for it and
            // FindUnitInName finds no unit in the name. LogMissingInputs chooses its message by
            // that.
            if (constant.RegisterSet != D3DXRS_SAMPLER)
                BindDefaultValue(stage, constant, params);
            else if ((unit >= samplerTextures.size() || !samplerTextures[unit]) && !FindUnitInName(constant.Name))
                unboundUnits_ |= 1u << unit;
        }
}

// Queues a default for a constant that no parameter fills completely.
void D3D9Pipeline::BindDefaultValue(ShaderStage stage, const D3DXCONSTANT_DESC &constant,
                                    const fx::ParamVector &params) {
    const auto param = std::ranges::find(params, constant.Name, [](const auto &each) { return each->GetName(); });
    // A constant with a default in the shader works without a parameter, so it is not logged.
    if (param == params.end() && constant.DefaultValue.empty())
        owner_.GetMissingInputs().LogMissingParameter(*this, constant.Name);
    if (param != params.end() && HoldsNumbers(**param) &&
        constant.Bytes / sizeof(float) <= (*param)->GetDimension1() * (*param)->GetDimension2())
        return;
    // The parameter index 0 is not used, because defaults go straight to Send and not through
    // Upload.
    ConstantDefault own{{0, stage, constant.RegisterSet, constant.RegisterIndex, constant.RegisterCount},
                        constant.DefaultValue};
    // Send reads whole registers, so a short default is filled up with zeros. Without a default,
    // all values are zero.
    own.numbers.resize(constant.RegisterCount * GetRegisterWidth(constant.RegisterSet));
    unboundConstants_.push_back(std::move(own));
}

void D3D9Pipeline::CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) {
    // Defaults go first, so that a parameter which covers some of the same registers overwrites
    // them.
    for (const ConstantDefault &own : unboundConstants_) Send(own.binding, 0, own.numbers.data(), own.binding.count);
    if (params.empty()) return;
    for (const Binding &binding : bindings_) Upload(binding, *params[binding.param]);
    owner_.SetTextures(params, samplerTextures);
}

void D3D9Pipeline::CommitChangedParams(const fx::ParamVector &params, const fx::SamplerTextures &,
                                       std::span<const uint32_t> numbers) {
    for (const uint32_t number : numbers) {
        // Numbers count from 1. With 3 parameters firstBindings_ has 4 entries, so 3 is the
        // highest number accepted and means params[2]. Zero and higher numbers are skipped.
        if (!number || number >= firstBindings_.size()) continue;
        for (uint32_t index = firstBindings_[number - 1]; index < firstBindings_[number]; ++index)
            Upload(bindings_[index], *params[number - 1]);
    }
}

// Copies each row of the parameter to one register. Bool registers get one value each.
void D3D9Pipeline::Upload(const Binding &binding, const fx::Param &param) {
    const bool isBool = binding.set == D3DXRS_BOOL;
    const uint32_t width = isBool ? 1 : param.GetDimension1();
    // Does not write past the registers of the constant. A parameter of 4 by 2 bound to bool
    // registers has 8 rows of one value, and with a count of 5 the first 5 are sent.
    const uint32_t rows = std::min(binding.count, param.GetDimension2() * (isBool ? param.GetDimension1() : 1));
    // Bool does not count as the same type, because its values differ in size between parameter
    // and register and have to be converted.
    const bool isSameType = !isBool && param.GetType() == kParamTypes[binding.set];
    const auto *numbers = static_cast<const int32_t *>(param.GetData().get());
    // Rows of four values already have the layout of registers, so a single call sends them all.
    if (isSameType && width == kRegisterWidth) return Send(binding, 0, numbers, rows);

    for (uint32_t row = 0; row < rows; ++row) {
        // Unused columns stay zero: a row of x, y, z is sent as x, y, z, 0. Columns after the
        // fourth are dropped.
        int32_t values[kRegisterWidth] = {};
        for (uint32_t column = 0; column < std::min(width, kRegisterWidth); ++column) {
            const uint32_t index = row * width + column;
            // Copies the bits, so that a float is not converted to an integer on its way through
            // the array.
            if (isSameType)
                std::memcpy(&values[column], &numbers[index], sizeof(int32_t));
            else
                values[column] = ToConstant(GetNumber(param, index), kParamTypes[binding.set]);
        }
        Send(binding, row, values, 1);
    }
}

// `first` counts from the start of the constant: row 2 of a constant at register 8 goes to
// register 10. `values` has to hold 4 numbers for each float or int register and 1 for each bool
// register.
void D3D9Pipeline::Send(const Binding &binding, uint32_t first, const void *values, uint32_t count) {
    const bool isVertex = binding.stage == ShaderStage::Vertex;
    const auto *floats = static_cast<const float *>(values);
    const auto *ints = static_cast<const int32_t *>(values);
    first += binding.first;
    if (binding.set == D3DXRS_FLOAT4)
        Check(isVertex ? device_.SetVertexShaderConstantF(first, floats, count)
                       : device_.SetPixelShaderConstantF(first, floats, count));
    else if (binding.set == D3DXRS_INT4)
        Check(isVertex ? device_.SetVertexShaderConstantI(first, ints, count)
                       : device_.SetPixelShaderConstantI(first, ints, count));
    else
        Check(isVertex ? device_.SetVertexShaderConstantB(first, ints, count)
                       : device_.SetPixelShaderConstantB(first, ints, count));
}

// --- Draws

void D3D9Pipeline::LogMissingInputs(const DrawParam &param, Inputs missing) const {
    MissingInputs &inputs = owner_.GetMissingInputs();
    for (const ID3DXConstantTable &table : tables_)
        for (const D3DXCONSTANT_DESC &constant : table.constants) {
            const uint32_t unit = constant.RegisterIndex;
            // Samplers whose unit has its bit in missing.units are reported, once for each shader
            // that has them.
            if (constant.RegisterSet != D3DXRS_SAMPLER || !(missing.units >> unit & 1)) continue;
            // Tells a sampler that BindParams could not connect from one that merely has no
            // texture in this draw.
            if (unboundUnits_ >> unit & 1)
                inputs.LogUnboundSampler(*this, constant.Name);
            else
                inputs.LogMissingTexture(param, constant.Name, unit);
        }
    // Reports from the lowest bit to the highest: 0b101 gives 0 and then 2. `missing` is a copy,
    // so its bits can be used up.
    for (; missing.semantics; missing.semantics &= missing.semantics - 1)
        inputs.LogMissingVertexInput(param, "usage", uint32_t(std::countr_zero(missing.semantics)));
}

} // namespace kivo::device
