#include "platform/d3d9/D3DX.h"

#include "platform/Library.h"
#include "platform/d3d9/hlsl/Compiler.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace platform::d3d9 {
namespace {

std::atomic<uint32_t> s_translations = 0;

// It lies beside the platform's own library, wherever the program does.
decltype(&TranslateHlsl) LoadCompiler() {
    std::string path = LibraryPathOf(reinterpret_cast<const void *>(&LibraryPathOf));
    path.erase(path.rfind('/') + 1);
    return reinterpret_cast<decltype(&TranslateHlsl)>(FindExport(path + "D3DCompiler.dll", "TranslateHlsl"));
}

// The byte code of the latest shaders, by all that went into them. Pipelines share stages: the UI's hundreds have a few
// dozen between them.
class RecentShaders {
public:
    // Empty when it is not there.
    std::string Find(const std::string &key) {
        std::lock_guard lock(mutex_);
        const auto found = byteCodes_.find(key);
        return found == byteCodes_.end() ? "" : found->second;
    }
    void Add(std::string key, const std::string &byteCode) {
        std::lock_guard lock(mutex_);
        if (byteCodes_.size() == kMost) byteCodes_.clear();
        byteCodes_.emplace(std::move(key), byteCode);
    }

private:
    static constexpr size_t kMost = 256;

    std::mutex mutex_;
    std::unordered_map<std::string, std::string> byteCodes_;
};

} // namespace

HRESULT D3DXCompileShader(std::string_view text, std::span<const D3DXMACRO> macros, const std::string &function,
                          std::string_view profile, uint32_t flags, ID3DXBuffer *byteCode, ID3DXBuffer *errors,
                          ID3DXConstantTable *table) {
    if (!profile.starts_with("vs_") && !profile.starts_with("ps_")) return D3DERR_INVALIDCALL;
    static const auto translate = LoadCompiler();
    if (!translate) {
        *errors = "the library D3DCompiler cannot be loaded";
        return D3DERR_NOTAVAILABLE;
    }
    ++s_translations;

    HlslShader shader{.stage = profile.starts_with("vs_") ? Stage::Vertex : Stage::Pixel,
                      .rowMajor = bool(flags & D3DXSHADER_PACKMATRIX_ROWMAJOR),
                      .text = text.substr(0, text.find('\0')),
                      .entryPoint = function};
    for (const auto &[name, definition] : macros) shader.macros += "#define " + name + " " + definition + "\n";

    static RecentShaders &recent = *new RecentShaders; // the loader may compile to the very end
    std::string key = std::string(profile) + std::to_string(flags) + '\0' + function + '\0' + shader.macros + '\0';
    key += shader.text;
    *byteCode = recent.Find(key);
    if (byteCode->empty()) {
        ShaderCode code;
        if (!translate(shader, code, *errors)) return D3DXERR_INVALIDDATA;
        recent.Add(std::move(key), *byteCode = WriteByteCode(code));
    }
    return D3DXGetShaderConstantTable(*byteCode, table);
}

HRESULT D3DXGetShaderConstantTable(std::string_view byteCode, ID3DXConstantTable *table) {
    std::optional<ShaderCode> code = ReadByteCode(byteCode);
    if (!code) return D3DXERR_INVALIDDATA;
    table->constants = std::move(code->constants);
    return D3D_OK;
}

uint32_t GetTranslationCount() { return s_translations; }

} // namespace platform::d3d9
