#pragma once

#include "engine/fx/InitValue.h"
#include "engine/fx/Param.h"
#include "engine/fx/ShaderSource.h"
#include "engine/fx/SourcePosition.h"
#include "engine/fx/TypeSpec.h"

#include <memory>
#include <string>
#include <vector>

// What the rules of the kfx grammar do, state assignments apart. What a rule refuses is an error at the position given;
// the parse goes on after it.

namespace kivo::fx {

class Annotation;
class ParseContext;

// 0 for a division that has no result.
int32_t CalculateInt(ParseContext &context, const SourcePosition &position, int32_t left, const char *operation,
                     int32_t right);

// Adds a parameter to the effect, whatever is wrong with it.
void DeclareParam(ParseContext &context, const SourcePosition &position, TypeSpec type, const std::string &name,
                  int32_t arrayLength, const std::string &semantic, std::shared_ptr<Annotation> annotations,
                  InitValue initializer);

std::shared_ptr<Param> MakeAnnotationEntry(ParseContext &context, const SourcePosition &position, TypeSpec type,
                                           const std::string &name, int32_t arrayLength, InitValue initializer);
// Null without entries.
std::shared_ptr<Annotation> MakeAnnotations(ParseContext &context, const SourcePosition &position,
                                            const std::vector<std::shared_ptr<Param>> &entries);

// Begins a technique or a pass.
void OpenChild(ParseContext &context, const std::string &name, std::shared_ptr<Annotation> annotations);
void DeclareShader(ParseContext &context, const SourcePosition &position, ShaderStage stage,
                   const std::string &fileName, std::string profile, std::string entryPoint);

} // namespace kivo::fx
