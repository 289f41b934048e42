/*
 * Serializes an effect into the block that EffectReader takes apart. EffectWriter fills all
 * sections side by side: its methods reserve zeroed records, add what a record refers to, and put
 * the returned offsets into its words. Write visits the effect's own node, the parameters, and
 * then the techniques with their passes, and the reader depends on this order. Assemble finally
 * joins the sections behind the header, when their sizes are known.
 */
#include "engine/common/ByteWriter.h"
#include "engine/fx/Annotation.h"
#include "engine/fx/DefineTemplate.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectFormat.h"
#include "engine/fx/Pass.h"
#include "engine/fx/SharedBytes.h"

#include <unordered_map>

namespace kivo::fx {
namespace {

using namespace format;

// Writes one effect only. The sections are not reset, and the effect's node must be the first
// record in Nodes.
class EffectWriter {
public:
    explicit EffectWriter(const DefineTemplate *defineTemplate) : defineTemplate_(defineTemplate) {
        // Empty entries, for references that are 0.
        Append(AnnotationLists, 1);
        // Two words hold a u64 mask of 0. Because of these entries, the first real state record is
        // at 8, and the first annotation list and text are at 4.
        Append(StateRecords, 2);
        Append(ShaderEntries, kShaderWords);
        Append(Strings, 1);
    }

    std::string Write(const Effect &effect) {
        uint32_t node = AddNode(effect);
        Put(Nodes, node, NodePath, AddString(effect.GetPath()));
        Append(ParamTable, 1 + effect.GetParamCount());
        Put(ParamTable, 0, 0, effect.GetParamCount());
        for (uint32_t i = 0; i < effect.GetParamCount(); ++i)
            Put(ParamTable, 0, 1 + i, AddParam(*effect.GetParams()[i], true));
        AddChildren(effect, node);
        return Assemble(effect.GetCheckCode());
    }

private:
    // Appends words with the value 0, and returns their offset in the section.
    uint32_t Append(Section section, uint32_t words) {
        uint32_t offset = uint32_t(sections_[section].Size());
        sections_[section].WriteZeros(words * sizeof(uint32_t));
        return offset;
    }
    void Put(Section section, uint32_t record, uint32_t word, uint32_t value) {
        sections_[section].Overwrite<uint32_t>(record + word * sizeof(uint32_t), value);
    }
    uint32_t AppendBytes(Section section, const void *data, size_t size) {
        uint32_t offset = uint32_t(sections_[section].Size());
        sections_[section].WriteBytes(data, size);
        // Keeps the next record at a multiple of 4. The text "abcd" has 5 bytes with its zero and
        // takes 8.
        sections_[section].AlignTo(sizeof(uint32_t));
        return offset;
    }

    uint32_t AddString(const std::string &text) {
        if (text.empty()) return 0;
        // The 0 is a placeholder until the text is appended. A repeated text finds its offset in
        // the map and adds nothing.
        auto [pooled, isNew] = strings_.try_emplace(text, 0);
        if (isNew) pooled->second = AppendBytes(Strings, text.c_str(), text.size() + 1);
        return pooled->second;
    }

    uint32_t AddStates(const States *states) {
        if (!states || !states->mask) return 0;
        // The mask fills words 0 and 1, so the values start at word 2. The count is not stored:
        // the reader counts the bits of the mask, so `count` must match them.
        uint32_t record = Append(StateRecords, 2 + states->count);
        sections_[StateRecords].Overwrite<uint64_t>(record, states->mask);
        for (uint32_t i = 0; i < states->count; ++i) Put(StateRecords, record, 2 + i, states->values[i]);
        return record;
    }

    uint32_t AddAnnotation(const Annotation *annotation) {
        if (!annotation || !annotation->GetCount()) return 0;
        uint32_t count = annotation->GetCount();
        uint32_t list = Append(AnnotationLists, 1 + count);
        Put(AnnotationLists, list, 0, count);
        for (uint32_t i = 0; i < count; ++i)
            Put(AnnotationLists, list, 1 + i, AddParam(annotation->GetParam(1 + i), false));
        return list;
    }

    uint32_t AddParam(const Param &param, bool withAnnotations) {
        uint32_t record = Append(ParamRecords, kParamWords);
        Put(ParamRecords, record, ParamName, AddString(param.GetName()));
        Put(ParamRecords, record, ParamSemantic, AddString(param.GetSemantic()));
        Put(ParamRecords, record, ParamTypeCode, uint32_t(param.GetType()));
        Put(ParamRecords, record, ParamDimension1, param.GetDimension1());
        Put(ParamRecords, record, ParamDimension2, param.GetDimension2());
        // The value goes in before the annotations, because their entries add values to the same
        // sections and ReadParam follows this order.
        Put(ParamRecords, record, ParamValue, AddValue(param));
        if (withAnnotations) Put(ParamRecords, record, ParamAnnotations, AddAnnotation(param.GetAnnotations().get()));
        return record;
    }

    uint32_t AddValue(const Param &param) {
        if (param.GetType() == ParamType::String) return AddString(*static_cast<std::string *>(param.GetData().get()));
        // RawValues has no empty entry, so 0 is also the offset of the first value. ReadParam goes
        // by the parameter's size instead.
        return param.GetSize() ? AppendBytes(RawValues, param.GetData().get(), param.GetSize()) : 0;
    }

    uint32_t AddNode(const BaseEffect &node) {
        uint32_t stateCount = node.GetSamplerStatesCount();
        const SamplerTextures &textures = node.GetSamplerTextures();
        // With states for 2 sampler units and 1 texture, the record has 9 + 2 + 1 = 12 words:
        // states at words 9 and 10, the texture at 11.
        uint32_t record = Append(Nodes, kNodeWords + stateCount + uint32_t(textures.size()));
        Put(Nodes, record, NodeName, AddString(node.GetName()));
        Put(Nodes, record, NodeAnnotations, AddAnnotation(node.GetAnnotations().get()));
        Put(Nodes, record, NodeRenderStates, AddStates(node.GetRenderStates()));
        Put(Nodes, record, NodeSamplerStatesCount, stateCount);
        Put(Nodes, record, NodeSamplerTexturesCount, uint32_t(textures.size()));
        for (uint32_t unit = 0; unit < stateCount; ++unit)
            Put(Nodes, record, kNodeWords + unit, AddStates(node.GetSamplerStates(unit)));
        for (uint32_t unit = 0; unit < textures.size(); ++unit)
            Put(Nodes, record, kNodeWords + stateCount + unit, textures[unit]);
        return record;
    }

    void AddChildren(const BaseEffect &parent, uint32_t parentRecord) {
        uint32_t previous = 0;
        for (uint32_t i = 1; i <= parent.GetChildCount(); ++i) {
            const BaseEffect &child = *parent.GetChild(i);
            // A child is written with all its descendants before its next sibling. Without sampler
            // units, a first technique at 36 has passes at 72 and 108, and the next technique is
            // at 144.
            uint32_t record = AddNode(child);
            if (previous)
                Put(Nodes, previous, NodeNextSibling, record);
            else
                Put(Nodes, parentRecord, NodeFirstChild, record);
            previous = record;
            if (const Pass *pass = dynamic_cast<const Pass *>(&child))
                Put(Nodes, record, NodeShaders, AddShaders(*pass));
            else
                AddChildren(child, record);
        }
    }

    uint32_t AddShaders(const Pass &pass) {
        // Reserves all stages, also absent ones. Their words stay 0, and the reader skips a stage
        // whose file name is 0.
        uint32_t entry = Append(ShaderEntries, kShaderStageCount * kShaderWords);
        for (uint32_t stage = 0; stage < kShaderStageCount; ++stage) {
            const ShaderSource *source = pass.GetShaderSource(ShaderStage(stage)).get();
            if (!source) continue;
            uint32_t words = entry + stage * kShaderWords * sizeof(uint32_t);
            Put(ShaderEntries, words, ShaderFileName, AddString(source->fileName));
            Put(ShaderEntries, words, ShaderEntryPoint, AddString(source->entryPoint));
            Put(ShaderEntries, words, ShaderProfile, AddString(source->profile));
            uint64_t key = defineTemplate_ && source->defines ? defineTemplate_->Encode(*source->defines) : 0;
            // The key fills words 3 and 4, which are bytes 12 to 19 of the 20 for a stage.
            sections_[ShaderEntries].Overwrite<uint64_t>(words + ShaderDefineKey * sizeof(uint32_t), key);
        }
        return entry;
    }

    std::string Assemble(const CheckCode &checkCode) const {
        common::ByteWriter block;
        block.WriteZeros(kHeaderSize);
        block.Overwrite<uint32_t>(0, kMagic);
        for (size_t i = 0; i < checkCode.size(); ++i) block.Overwrite<uint8_t>(kHeaderCheckCode + i, checkCode[i]);
        for (uint32_t i = 0; i < kSectionCount; ++i) {
            // The start is the size before the section is appended. The first is 128, and if Nodes
            // has 144 bytes, the second is 272.
            block.Overwrite<uint32_t>(kHeaderSections + i * sizeof(uint32_t), uint32_t(block.Size()));
            block.WriteText(sections_[i].Bytes());
        }
        block.Overwrite<uint32_t>(kHeaderTotalSize, uint32_t(block.Size()));
        return block.Take();
    }

    const DefineTemplate *defineTemplate_;
    common::ByteWriter sections_[kSectionCount];
    std::unordered_map<std::string, uint32_t> strings_; // offset of each text in Strings
};

} // namespace

// Without a template, the define keys are written as 0 and the defines are not kept.
std::shared_ptr<char> Effect::ToBinary(uint32_t *size, const DefineTemplate *defineTemplate) const {
    return ShareBytes(EffectWriter(defineTemplate).Write(*this), size);
}

} // namespace kivo::fx
