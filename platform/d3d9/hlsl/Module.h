#pragma once

#include "platform/d3d9/ByteCode.h"

#include <spirv_cross/spirv_cross_c.h>

#include <span>

namespace platform::d3d9 {

// What ends a translation. It does not leave TranslateToGlsl.
struct TranslationError {
    std::string message;
};

// A SPIR-V module in the hands of SPIRV-Cross, on its way to GLSL 3.30.
class Module {
public:
    explicit Module(std::span<const uint32_t> words);

    operator spvc_compiler() const { return compiler_; }
    // Those of that type which the shader touches.
    std::span<const spvc_reflected_resource> GetResources(spvc_resource_type type) const;
    spvc_type GetType(spvc_type_id id) const { return spvc_compiler_get_type_handle(compiler_, id); }
    // 1 for what is no array.
    static uint32_t GetElementCount(spvc_type type);

    // Where that stands in a translated text. Throws unless there is exactly one such place.
    static size_t FindOnly(std::string_view text, std::string_view what);
    // The entry point becomes a function of that name.
    std::string Compile(const char *function);
    // Throws SPIRV-Cross's own message.
    void Check(spvc_result result) const;

private:
    std::unique_ptr<spvc_context_s, void (*)(spvc_context)> context_;
    spvc_compiler compiler_ = nullptr;
    spvc_resources resources_ = nullptr;
};

} // namespace platform::d3d9
