#pragma once

#include <cstddef>
#include <cstdint>

// The compiled form of an effect (.kfxo) is a header, followed by eight sections without gaps. Numbers are
// little-endian u32 unless noted otherwise. Every record starts at a multiple of 4, and offsets are relative to the
// start of their section. Records are written in the order in which the effect is traversed: node, parameters, and
// techniques with their passes. Each record is written once, and only strings are shared. Where a reference is
// optional, 0 means none. The section that it refers to then starts with an empty entry.
namespace kivo::fx::format {

constexpr uint32_t kMagic = 'K' | 'F' << 8 | 'X' << 16 | 'O' << 24;

enum Section : uint32_t {
    Nodes,
    ParamTable, // count, then the offset of each parameter's record
    ParamRecords,
    AnnotationLists, // count, then the offset of each entry's parameter record
    RawValues,       // numbers of parameters, each value padded to 4 bytes
    StateRecords,    // u64 mask, then a value for each bit set, ascending
    ShaderEntries,   // kShaderStageCount entries per pass
    Strings,         // zero-terminated, padded to 4 bytes
    kSectionCount
};

// Header: 0 magic, 4 reserved, 8 total size, 12 start of each section, 44 check code (16 bytes), 60 reserved.
constexpr size_t kHeaderSize = 128;
constexpr size_t kHeaderTotalSize = 8;
constexpr size_t kHeaderSections = 12;
constexpr size_t kHeaderCheckCode = 44;

// A record for an effect, a technique, or a pass. It contains these words, the state record of each sampler unit, and
// the number of the parameter bound to each unit. The effect's record is at offset 0.
enum NodeWord : uint32_t {
    NodeName,
    NodePath, // effect only
    NodeAnnotations,
    NodeRenderStates,
    NodeShaders,     // pass only; 0: no shaders
    NodeNextSibling, // 0: last
    NodeFirstChild,  // 0: none
    NodeSamplerStatesCount,
    NodeSamplerTexturesCount,
    kNodeWords
};

// A parameter, or an entry of an annotation.
enum ParamWord : uint32_t {
    ParamName,
    ParamSemantic,
    ParamTypeCode, // ParamType
    ParamDimension1,
    ParamDimension2,
    ParamValue, // offset in RawValues, or in Strings for a string parameter
    ParamAnnotations,
    kParamWords
};

// One stage of a pass.
enum ShaderWord : uint32_t {
    ShaderFileName, // 0 if the pass does not have this stage
    ShaderEntryPoint,
    ShaderProfile,
    ShaderDefineKey, // u64: defines, encoded with the effect's template
    kShaderWords = 5
};

} // namespace kivo::fx::format
