#pragma once

#include "engine/fx/InitValue.h"
#include "engine/fx/Param.h"
#include "engine/fx/ShaderSource.h"
#include "engine/fx/SourcePosition.h"
#include "engine/fx/TypeSpec.h"

#include <memory>
#include <string>
#include <vector>

// The actions of the kfx grammar, except for state assignments. If an action fails, it reports an error at the given
// position, and parsing continues.

namespace kivo::fx {

class Annotation;
class ParseContext;

// Returns 0 if a division is invalid.
int32_t CalculateInt(ParseContext &context, const SourcePosition &position, int32_t left, const char *operation,
                     int32_t right);

// Always adds a parameter to the effect, even if it has errors.
void DeclareParam(ParseContext &context, const SourcePosition &position, TypeSpec type, const std::string &name,
                  int32_t arrayLength, const std::string &semantic, std::shared_ptr<Annotation> annotations,
                  InitValue initializer);

std::shared_ptr<Param> MakeAnnotationEntry(ParseContext &context, const SourcePosition &position, TypeSpec type,
                                           const std::string &name, int32_t arrayLength, InitValue initializer);
// Returns null if there are no entries.
std::shared_ptr<Annotation> MakeAnnotations(ParseContext &context, const SourcePosition &position,
                                            const std::vector<std::shared_ptr<Param>> &entries);

// Starts a technique or a pass.
void OpenChild(ParseContext &context, const std::string &name, std::shared_ptr<Annotation> annotations);
void DeclareShader(ParseContext &context, const SourcePosition &position, ShaderStage stage,
                   const std::string &fileName, std::string profile, std::string entryPoint);

} // namespace kivo::fx
