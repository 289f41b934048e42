#include "engine/fx/ParserActions.h"

#include "engine/fx/Annotation.h"
#include "engine/fx/Effect.h"
#include "engine/fx/IntegerRules.h"
#include "engine/fx/ParseContext.h"

#include <cstring>
#include <unordered_set>

namespace kivo::fx {
namespace {

std::shared_ptr<Param> MakeParam(ParseContext &context, const SourcePosition &position, TypeSpec type,
                                 const std::string &name, int32_t arrayLength) {
    auto param = std::make_shared<Param>(name);
    if (!param->SetType(type.type, type.components, uint64_t(int64_t(type.rows) * arrayLength)))
        context.Error(position, "Initialize annotation param %s Failed", name.c_str());
    return param;
}

void Initialize(ParseContext &context, const SourcePosition &position, Param &param, InitValue value) {
    const char *name = param.GetName().c_str();
    if (param.GetType() == ParamType::String) {
        if (value.GetText())
            param.SetString(value.GetText()->c_str());
        else
            context.Error(position, "Must init %s with string!", name);
        return;
    }
    value.ConvertTo(param.GetType());
    if (value.ByteSize() == param.GetSize())
        std::memcpy(param.GetData().get(), value.Data(), value.ByteSize());
    else
        context.Error(position, "Must init %s with same buffer size!", name);
}

} // namespace

int32_t CalculateInt(ParseContext &context, const SourcePosition &position, int32_t left, const char *operation,
                     int32_t right) {
    std::optional<int32_t> result = Calculate(*FindOperator(operation, 2), left, right);
    if (!result) context.Error(position, "%d %s %d has no result", left, operation, right);
    return result.value_or(0);
}

void DeclareParam(ParseContext &context, const SourcePosition &position, TypeSpec type, const std::string &name,
                  int32_t arrayLength, const std::string &semantic, std::shared_ptr<Annotation> annotations,
                  InitValue initializer) {
    if (!context.AddParamName(name)) context.Error(position, "Duplicate param name %s", name.c_str());
    std::shared_ptr<Param> param = MakeParam(context, position, type, name, arrayLength);
    context.GetEffect().AddParam(param);
    if (param->GetType() == ParamType::None) return;
    param->SetSemantic(semantic);
    param->SetAnnotations(std::move(annotations));
    if (initializer.IsEmpty()) return;
    param->SetHasOwnValue();
    if (param->GetType() == ParamType::Texture)
        context.Error(position, "Can't init texture type %s", name.c_str());
    else
        Initialize(context, position, *param, std::move(initializer));
}

std::shared_ptr<Param> MakeAnnotationEntry(ParseContext &context, const SourcePosition &position, TypeSpec type,
                                           const std::string &name, int32_t arrayLength, InitValue initializer) {
    std::shared_ptr<Param> entry = MakeParam(context, position, type, name, arrayLength);
    if (entry->GetType() != ParamType::None && entry->GetType() != ParamType::Texture)
        Initialize(context, position, *entry, std::move(initializer));
    return entry;
}

std::shared_ptr<Annotation> MakeAnnotations(ParseContext &context, const SourcePosition &position,
                                            const std::vector<std::shared_ptr<Param>> &entries) {
    if (entries.empty()) return nullptr;
    std::unordered_set<std::string> names;
    for (const auto &entry : entries)
        if (!names.insert(entry->GetName()).second)
            context.Error(position, "Duplicate annotation param name %s", entry->GetName().c_str());
    return Annotation::Create(entries.data(), entries.size());
}

void OpenChild(ParseContext &context, const std::string &name, std::shared_ptr<Annotation> annotations) {
    context.ApplyScope();
    BaseEffect *child = context.PushChildScope();
    child->SetName(name.c_str());
    child->SetAnnotations(std::move(annotations));
}

void DeclareShader(ParseContext &context, const SourcePosition &position, ShaderStage stage,
                   const std::string &fileName, std::string profile, std::string entryPoint) {
    if (!context.LoadShader(stage, fileName, std::move(profile), std::move(entryPoint)))
        context.Error(position, "Load shader source failed, file %s may not exist", fileName.c_str());
}

} // namespace kivo::fx
