/*
 * Rebuilds an effect with its parameters, techniques and passes from the format in EffectFormat.h.
 * FromBinary checks the header and runs one EffectReader, which walks the records with a separate
 * reader for each section. The steps do not return errors: they mark a section's reader as failed,
 * which stops the loops, and Read decides at the end. A pass with shaders takes its pipeline from
 * the cache, or else its texts from the cache or from files. Damaged data or a stage without text
 * gives null, not a partial effect.
 */
#include "engine/common/ByteReader.h"
#include "engine/fx/Annotation.h"
#include "engine/fx/DefineTemplate.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectFactory.h"
#include "engine/fx/EffectFormat.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/Pass.h"

#include <algorithm>

namespace kivo::fx {
namespace {

using namespace format;
using common::ByteReader;

// Limit for all names and texts of an effect together. Strings are shared, so a small damaged file could cause endless
// copies.
constexpr size_t kMaxTextSize = 16 * 1024 * 1024;

// The sources of shader texts and pipelines, which are not part of the compiled data.
struct ShaderSources {
    const std::string &path;
    std::shared_ptr<IncludeOpener> opener;
    // May be null. The stored keys then cannot be decoded, and shader texts are not looked up in
    // the cache.
    const DefineTemplate *defineTemplate;
    std::shared_ptr<PipelineContext> context;
    IApplied *device;
};

class EffectReader {
public:
    // The header must be complete, and its size must match the data (see HeaderError).
    EffectReader(ByteReader block, const ShaderSources &sources) : sources_(sources) {
        // One more entry than there are sections, so that the last section ends at the end of the
        // block without a special case.
        uint32_t starts[kSectionCount + 1];
        block.Seek(kHeaderSections);
        for (uint32_t i = 0; i < kSectionCount; ++i) starts[i] = block.Read<uint32_t>();
        starts[kSectionCount] = uint32_t(block.Size());
        block.Seek(kHeaderCheckCode);
        for (uint8_t &byte : checkCode_) byte = block.Read<uint8_t>();
        for (uint32_t i = 0; i < kSectionCount; ++i)
            // If the end is before the start, the size becomes too large and the reader fails.
            sections_[i] = block.Part(starts[i], uint64_t(starts[i + 1]) - starts[i]);
        // No section may overlap the header. Testing the first start is enough, because a later
        // start that is lower makes a section fail.
        if (starts[0] < kHeaderSize) sections_[0].Fail();
    }

    std::shared_ptr<Effect> Read() {
        auto effect = std::make_shared<Effect>();
        effect->SetCheckCode(checkCode_);
        ByteReader &table = sections_[ParamTable];
        // Read before any node, because ReadNode compares the numbers of bound parameters with
        // this count.
        paramCount_ = table.Read<uint32_t>();
        // The order from here on mirrors EffectWriter::Write. At refuses to go back, so reading
        // the parameters before the node would fail if both have annotations.
        Node node = ReadNode(0, *effect);
        effect->SetPath(Text(node[NodePath]).c_str());
        for (uint32_t i = 0; i < paramCount_ && Ok(); ++i) effect->AddParam(ReadParam(table.Read<uint32_t>(), true));
        for (uint32_t technique = node[NodeFirstChild]; technique && Ok();)
            technique = ReadTechnique(technique, *effect);
        // Tested first because Ok is false in this case too, and the data must not be reported as
        // damaged.
        if (shaderMissing_) return nullptr;
        if (Ok()) return effect;
        LogError("Effect::FromBinary Error: damaged effect %s", sources_.path.c_str());
        return nullptr;
    }

private:
    using Node = std::array<uint32_t, kNodeWords>;

    bool Ok() const {
        return !shaderMissing_ &&
               std::all_of(std::begin(sections_), std::end(sections_), [](auto &s) { return s.Ok(); });
    }

    // Moves to a record. Only moves forward, in the order in which records are written. So nothing is read twice, and
    // there can be no endless chain of links.
    ByteReader &At(Section section, uint32_t offset) {
        ByteReader &reader = sections_[section];
        // A parameter record has 7 words, so after the one at 0 the position is 28. Offset 28 or a
        // later one is accepted, 0 is not.
        if (offset < reader.Position()) reader.Fail();
        reader.Seek(offset);
        return reader;
    }
    template <size_t count>
    static std::array<uint32_t, count> ReadWords(ByteReader &reader) {
        std::array<uint32_t, count> words;
        for (uint32_t &word : words) word = reader.Read<uint32_t>();
        return words;
    }

    // Strings are shared, so offsets may go back and At cannot be used. A separate reader leaves
    // the section's own position alone. Offset 0 leads to the empty entry and gives an empty text.
    std::string Text(uint32_t offset) {
        ByteReader &strings = sections_[Strings];
        // Without the limit, an offset past the end would wrap around to a huge size.
        ByteReader rest = strings.Part(offset, strings.Size() - std::min<size_t>(offset, strings.Size()));
        std::string text(rest.ReadZeroTerminated());
        textSize_ += text.size();
        // The failure is passed on to the section, because Ok does not see the local reader.
        if (!rest.Ok() || textSize_ > kMaxTextSize) strings.Fail();
        return text;
    }

    // Reads the mask and the values of a state block. Returns an empty mask if there is none.
    uint64_t ReadStates(uint32_t offset, uint64_t validIds, std::array<uint32_t, 64> &values) {
        if (!offset) return 0;
        ByteReader &reader = At(StateRecords, offset);
        uint64_t mask = reader.Read<uint64_t>();
        if (mask & ~validIds) reader.Fail();
        // Values are packed without gaps. For mask 0b1001, values[0] belongs to bit 0 and
        // values[1] to bit 3. A u64 has at most 64 bits set, so the array is large enough.
        for (int i = 0; i < std::popcount(mask); ++i) values[i] = reader.Read<uint32_t>();
        return reader.Ok() ? mask : 0;
    }

    // Reads a record without its children. The words for the sampler units are taken from the
    // current position after the fixed words, so no other node may be read before this returns.
    Node ReadNode(uint32_t offset, BaseEffect &node) {
        ByteReader &reader = At(Nodes, offset);
        Node words = ReadWords<kNodeWords>(reader);
        node.SetName(Text(words[NodeName]).c_str());
        node.SetAnnotations(ReadAnnotation(words[NodeAnnotations]));
        std::array<uint32_t, 64> values;
        if (uint64_t mask = ReadStates(words[NodeRenderStates], kAllRenderStates, values))
            node.SetRenderStates(mask, values.data());
        // The failed reader also stops both loops below, so no unit beyond the limit is passed to
        // the node.
        if (std::max(words[NodeSamplerStatesCount], words[NodeSamplerTexturesCount]) > BaseEffect::kSamplerUnitCount)
            reader.Fail();
        // One word is read for each unit. An offset of 0 leaves the unit without states, and the
        // next word still belongs to the next unit.
        for (uint32_t unit = 0; unit < words[NodeSamplerStatesCount] && reader.Ok(); ++unit)
            if (uint64_t mask = ReadStates(reader.Read<uint32_t>(), kAllSamplerStates, values))
                node.SetSamplerStates(unit, mask, values.data());
        for (uint32_t unit = 0; unit < words[NodeSamplerTexturesCount] && reader.Ok(); ++unit) {
            uint32_t param = reader.Read<uint32_t>();
            // Numbers count from 1, and 0 means none. With 3 parameters, 0 to 3 are valid and 4
            // fails.
            if (param > paramCount_) reader.Fail();
            node.SetSamplerTexture(unit, param);
        }
        return words;
    }

    // Entries may not have annotations of their own. This ends the recursion with ReadParam, and
    // nothing else moves the list's reader during the loop.
    std::shared_ptr<Annotation> ReadAnnotation(uint32_t offset) {
        if (!offset) return nullptr;
        ByteReader &list = At(AnnotationLists, offset);
        uint32_t count = list.Read<uint32_t>();
        std::vector<std::shared_ptr<Param>> entries;
        for (uint32_t i = 0; i < count && Ok(); ++i) entries.push_back(ReadParam(list.Read<uint32_t>(), false));
        return entries.empty() ? nullptr : Annotation::Create(entries.data(), entries.size());
    }

    std::shared_ptr<Param> ReadParam(uint32_t offset, bool mayHaveAnnotations) {
        ByteReader &reader = At(ParamRecords, offset);
        auto words = ReadWords<kParamWords>(reader);
        auto param = std::make_shared<Param>(Text(words[ParamName]));
        param->SetSemantic(Text(words[ParamSemantic]));
        ParamType type = ParamType(words[ParamTypeCode]);
        bool typed = type == ParamType::None || param->SetType(type, words[ParamDimension1], words[ParamDimension2]);
        if (!typed || (words[ParamAnnotations] && !mayHaveAnnotations)) reader.Fail();
        // Stops before the value, because its size depends on a type that was accepted.
        if (!reader.Ok()) return param;
        if (type == ParamType::String) param->SetString(Text(words[ParamValue]).c_str());
        param->SetHasOwnValue();
        if (param->GetSize()) ReadValue(At(RawValues, words[ParamValue]).ReadBytes(param->GetSize()), *param);
        param->SetAnnotations(ReadAnnotation(words[ParamAnnotations]));
        return param;
    }

    static void ReadValue(std::span<const uint8_t> bytes, Param &param) {
        void *value = param.GetData().get();
        if (param.GetType() == ParamType::Bool) // other bytes are not valid bools
            std::transform(bytes.begin(), bytes.end(), static_cast<bool *>(value),
                           [](uint8_t byte) { return byte != 0; });
        else
            std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t *>(value));
    }

    // These functions return the offset of the next sibling.
    uint32_t ReadTechnique(uint32_t offset, Effect &effect) {
        BaseEffect &technique = *effect.NewChild();
        Node node = ReadNode(offset, technique);
        for (uint32_t pass = node[NodeFirstChild]; pass && Ok();) pass = ReadPass(pass, effect, technique);
        return node[NodeNextSibling];
    }
    uint32_t ReadPass(uint32_t offset, const Effect &effect, BaseEffect &technique) {
        auto &pass = static_cast<Pass &>(*technique.NewChild());
        Node node = ReadNode(offset, pass);
        // Both nodes are already added, so the child counts are their numbers. The second pass of
        // the first technique gets technique 1 and pass 2.
        if (node[NodeShaders]) ReadShaders(node[NodeShaders], pass, effect.GetChildCount(), technique.GetChildCount());
        return node[NodeNextSibling];
    }

    void ReadShaders(uint32_t offset, Pass &pass, uint32_t technique, uint32_t passNumber) {
        ByteReader &reader = At(ShaderEntries, offset);
        uint64_t keys[kShaderStageCount];
        for (uint32_t stage = 0; stage < kShaderStageCount; ++stage) {
            // Each read has its own declarator, which fixes the order. As arguments of one call,
            // the reads could run in any order.
            uint32_t fileName = reader.Read<uint32_t>(), entryPoint = reader.Read<uint32_t>();
            uint32_t profile = reader.Read<uint32_t>();
            keys[stage] = reader.Read<uint64_t>();
            // An absent stage is skipped only after its key is read, so that the next stage starts
            // at its own words.
            if (!fileName || !reader.Ok()) continue;
            auto source = std::make_shared<ShaderSource>();
            source->fileName = Text(fileName);
            source->entryPoint = Text(entryPoint);
            source->profile = Text(profile);
            if (sources_.defineTemplate) source->defines = sources_.defineTemplate->Decode(keys[stage]);
            pass.SetShaderSource(ShaderStage(stage), source);
        }
        if (!Ok()) return;
        FetchPipeline(pass, keys[0], technique, passNumber);
        // With a pipeline from the cache, no text is loaded. Otherwise all stages are tried, even
        // if one has no text.
        for (uint32_t stage = 0; stage < kShaderStageCount && !pass.GetPipeline(); ++stage)
            if (const auto &source = pass.GetShaderSource(ShaderStage(stage)))
                shaderMissing_ |= !LoadText(*source, ShaderStage(stage), keys[stage], technique, passNumber);
        pass.SetPipelineContext(sources_.context);
    }

    void FetchPipeline(Pass &pass, uint64_t vertexKey, uint32_t technique, uint32_t passNumber) {
        EffectFactory &factory = EffectFactory::Instance();
        if (!(factory.behavior & CacheReadPipeline) || !sources_.device) return;
        // Without a template the defines cannot be encoded again, so the stored key of the first
        // stage is used.
        uint64_t key = sources_.defineTemplate ? pass.GetPipelineKey(*sources_.defineTemplate) : vertexKey;
        auto pipeline = factory.FetchPipelineByKey(sources_.path, key, technique, passNumber, sources_.device,
                                                   sources_.context.get());
        // A pipeline with another check code was made for another state of the effect. It is
        // ignored, and ReadShaders loads the texts instead.
        if (pipeline && pipeline->GetCheckCode() == checkCode_) pass.SetPipeline(std::move(pipeline));
    }

    bool LoadText(ShaderSource &source, ShaderStage stage, uint64_t key, uint32_t technique, uint32_t pass) {
        EffectFactory &factory = EffectFactory::Instance();
        if (sources_.defineTemplate && factory.behavior & CacheReadShader)
            factory.FetchShaderSourceByKey(sources_.path, key, technique, pass, stage, checkCode_, &source.locatedPath,
                                           &source.text);
        if (!source.text.empty()) return true;
        if (ReadShaderFile(*sources_.opener, sources_.path, source) && source.text.empty())
            LogError("LoadBinary failed: Shader Source Code is empty");
        return !source.text.empty();
    }

    const ShaderSources &sources_;
    ByteReader sections_[kSectionCount];
    CheckCode checkCode_;
    uint32_t paramCount_ = 0;
    size_t textSize_ = 0;
    // Kept apart from the readers' failures: the data can be intact while a stage has no text.
    bool shaderMissing_ = false;
};

// Returns null if the header is valid and complete.
const char *HeaderError(const void *data, uint32_t size) {
    ByteReader header(data, size);
    if (size < kHeaderSize) return "too small size";
    if (header.Read<uint32_t>() != kMagic) return "input file must be kfxo format.";
    header.Seek(kHeaderTotalSize);
    // A larger input is accepted. FromBinary passes on only the bytes up to the total size.
    return size < header.Read<uint32_t>() ? "input size less than total size" : nullptr;
}

} // namespace

std::shared_ptr<Effect> Effect::FromBinary(const void *data, uint32_t size, const std::string &path,
                                           std::shared_ptr<IncludeOpener> opener, const DefineTemplate *defineTemplate,
                                           std::shared_ptr<PipelineContext> context, IApplied *device,
                                           std::shared_ptr<const EffectCompiler> compiler) {
    if (const char *error = HeaderError(data, size)) {
        LogError("Effect::FromBinary Error: %s", error);
        return nullptr;
    }
    if (!opener) opener = DefaultIncludeOpener::Instance();
    uint32_t totalSize = common::LoadNumber<uint32_t>(static_cast<const uint8_t *>(data) + kHeaderTotalSize);
    ShaderSources sources{path, std::move(opener), defineTemplate, std::move(context), device};
    // The reader only refers to `sources`, which must therefore live until Read is done.
    std::shared_ptr<Effect> effect = EffectReader({data, totalSize}, sources).Read();
    if (!effect) return nullptr;
    effect->compiler_ = std::move(compiler);
    if (device) effect->TestPipelines(device);
    return effect;
}

} // namespace kivo::fx
