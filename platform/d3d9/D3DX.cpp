#include "platform/d3d9/D3DX.h"

#include "platform/d3d9/ByteCode.h"
#include "platform/d3d9/CompilerProcess.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace platform::d3d9 {
namespace {

std::atomic<uint32_t> s_translations = 0;

// Caches the byte code of recent shaders. The key contains everything that affects the result. Pipelines share stages:
// the hundreds of UI pipelines use only a few dozen.
class RecentShaders {
public:
    // Empty if the shader is not cached.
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
    ++s_translations;

    static RecentShaders &recent = *new RecentShaders; // never destroyed: the loader may compile until the end
    static CompilerProcess &compiler = *new CompilerProcess;
    const bool isRowMajor = flags & D3DXSHADER_PACKMATRIX_ROWMAJOR;
    std::string request = std::string(profile) + '\0' + (isRowMajor ? "row_major" : "column_major") + '\0';
    request += function + '\0';
    for (const auto &[name, definition] : macros) request += "#define " + name + " " + definition + "\n";
    request += '\0';
    const size_t textBegin = request.size();
    request += text.substr(0, text.find('\0'));

    if (std::string known = recent.Find(request); !known.empty()) {
        *byteCode = std::move(known);
        return D3DXGetShaderConstantTable(*byteCode, table);
    }
    std::string response = compiler.Translate(request, textBegin);
    if (D3DXGetShaderConstantTable(response, table) != D3D_OK) {
        *errors = std::move(response);
        return D3DXERR_INVALIDDATA;
    }
    recent.Add(std::move(request), *byteCode = std::move(response));
    return D3D_OK;
}

HRESULT D3DXGetShaderConstantTable(std::string_view byteCode, ID3DXConstantTable *table) {
    std::optional<ShaderCode> code = ReadByteCode(byteCode);
    if (!code) return D3DXERR_INVALIDDATA;
    table->constants = std::move(code->constants);
    return D3D_OK;
}

HRESULT D3DXGetShaderInputSemantics(std::string_view byteCode, std::vector<D3DXSEMANTIC> *semantics) {
    std::optional<ShaderCode> code = ReadByteCode(byteCode);
    if (!code) return D3DXERR_INVALIDDATA;
    *semantics = std::move(code->attributes);
    return D3D_OK;
}

uint32_t GetTranslationCount() { return s_translations; }

} // namespace platform::d3d9
