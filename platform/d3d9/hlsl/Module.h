#pragma once

#include "platform/d3d9/ByteCode.h"

#include <spirv_cross/spirv_cross_c.h>

#include <span>

namespace platform::d3d9 {

// Thrown to end a translation. TranslateToGlsl catches it.
struct TranslationError {
    std::string message;
};

// Translates a SPIR-V module to GLSL 3.30, with SPIRV-Cross.
class Module {
public:
    explicit Module(std::span<const uint32_t> words);

    operator spvc_compiler() const { return compiler_; }
    // Returns the resources of this type that the shader uses.
    std::span<const spvc_reflected_resource> GetResources(spvc_resource_type type) const;
    spvc_type GetType(spvc_type_id id) const { return spvc_compiler_get_type_handle(compiler_, id); }
    // 1 if the type is not an array.
    static uint32_t GetElementCount(spvc_type type);

    // Returns the position of `what` in a translated text. Throws unless it occurs exactly once.
    static size_t FindOnly(std::string_view text, std::string_view what);
    // Returns the GLSL, in which the entry point is a function with this name.
    std::string Compile(const char *function);
    // If `result` is an error, throws SPIRV-Cross's message.
    void Check(spvc_result result) const;

private:
    std::unique_ptr<spvc_context_s, void (*)(spvc_context)> context_;
    spvc_compiler compiler_ = nullptr;
    spvc_resources resources_ = nullptr;
};

} // namespace platform::d3d9
