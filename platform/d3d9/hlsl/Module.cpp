#include "platform/d3d9/hlsl/Module.h"

namespace platform::d3d9 {
namespace {

constexpr std::pair<spvc_compiler_option, unsigned> kOptions[] = {
    {SPVC_COMPILER_OPTION_GLSL_VERSION, 330},
    {SPVC_COMPILER_OPTION_GLSL_ES, false},
    {SPVC_COMPILER_OPTION_GLSL_ENABLE_420PACK_EXTENSION, false},
    {SPVC_COMPILER_OPTION_GLSL_EMIT_UNIFORM_BUFFER_AS_PLAIN_UNIFORMS, true},
    {SPVC_COMPILER_OPTION_GLSL_SUPPORT_NONZERO_BASE_INSTANCE, false},
};

spvc_context CreateContext() {
    spvc_context context = nullptr;
    if (spvc_context_create(&context) != SPVC_SUCCESS) throw TranslationError{"out of memory"};
    return context;
}

} // namespace

Module::Module(std::span<const uint32_t> words) : context_(CreateContext(), spvc_context_destroy) {
    spvc_parsed_ir parsed = nullptr;
    Check(spvc_context_parse_spirv(context_.get(), words.data(), words.size(), &parsed));
    Check(spvc_context_create_compiler(context_.get(), SPVC_BACKEND_GLSL, parsed, SPVC_CAPTURE_MODE_TAKE_OWNERSHIP,
                                       &compiler_));
    spvc_set active = nullptr;
    Check(spvc_compiler_get_active_interface_variables(compiler_, &active));
    Check(spvc_compiler_create_shader_resources_for_active_variables(compiler_, &resources_, active));
    Check(spvc_compiler_set_enabled_interface_variables(compiler_, active));

    spvc_compiler_options options = nullptr;
    Check(spvc_compiler_create_compiler_options(compiler_, &options));
    for (const auto &[option, value] : kOptions) Check(spvc_compiler_options_set_uint(options, option, value));
    Check(spvc_compiler_install_compiler_options(compiler_, options));
}

std::span<const spvc_reflected_resource> Module::GetResources(spvc_resource_type type) const {
    const spvc_reflected_resource *list = nullptr;
    size_t count = 0;
    Check(spvc_resources_get_resource_list_for_type(resources_, type, &list, &count));
    return {list, count};
}

uint32_t Module::GetElementCount(spvc_type type) {
    const unsigned dimensions = spvc_type_get_num_array_dimensions(type);
    if (dimensions > 1) throw TranslationError{"constants, inputs and outputs cannot be arrays of arrays"};
    return dimensions ? spvc_type_get_array_dimension(type, 0) : 1;
}

size_t Module::FindOnly(std::string_view text, std::string_view what) {
    const size_t at = text.find(what);
    if (at == text.npos || text.find(what, at + 1) != text.npos)
        throw TranslationError{"the translation does not have one \"" + std::string(what) + "\""};
    return at;
}

std::string Module::Compile(const char *function) {
    const char *source = nullptr;
    Check(spvc_compiler_compile(compiler_, &source));
    constexpr std::string_view head = "\nvoid main()";
    std::string text = source;
    return text.replace(FindOnly(text, head), head.size(), std::string("\nvoid ") + function + "()");
}

void Module::Check(spvc_result result) const {
    if (result != SPVC_SUCCESS) throw TranslationError{spvc_context_get_last_error_string(context_.get())};
}

} // namespace platform::d3d9
