#include "platform/d3d9/gl/Factory.h"

#include "platform/d3d9/gl/Buffer.h"
#include "platform/d3d9/gl/Driver.h"
#include "platform/d3d9/gl/Image.h"
#include "platform/d3d9/gl/Program.h"

#include <bit>

namespace platform::d3d9 {
namespace {

template <class Made>
HRESULT MakeBuffer(uint32_t size, Ref<Made> *made, auto... more) {
    if (!size) return D3DERR_INVALIDCALL;
    auto buffer = std::make_unique<Buffer>(size);
    if (!buffer->HasMemory()) return D3DERR_OUTOFMEMORY;
    *made = std::make_shared<Made>(std::move(buffer), more...);
    return D3D_OK;
}

// `shape` has no format yet.
template <class Made>
HRESULT MakeImage(Image::Shape shape, uint32_t usage, D3DFORMAT format, D3DPOOL pool, Ref<Made> *made) {
    const Driver &driver = *Driver::Get();
    const bool isVolume = shape.target == GL_TEXTURE_3D;
    shape.format =
        driver.FindFormat(format, usage, std::is_same_v<Made, IDirect3DSurface9> ? D3DRTYPE_SURFACE : D3DRTYPE_TEXTURE);
    shape.isDrawnTo = usage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL);
    if (!shape.format || (isVolume && (shape.isDrawnTo || shape.format->kind == Format::Compressed)))
        return D3DERR_NOTAVAILABLE;

    const auto [shortest, longest] = std::minmax({shape.width, shape.height, shape.depth});
    if (!shortest || longest > (isVolume ? driver.longestVolumeSide : driver.longestSide) || !shape.levels ||
        shape.levels > uint32_t(std::bit_width(longest)) || (usage && pool != D3DPOOL_DEFAULT))
        return D3DERR_INVALIDCALL;

    auto image = std::make_shared<Image>(shape);
    if (!shape.isDrawnTo && !image->HasMemory()) return D3DERR_OUTOFMEMORY;
    *made = std::make_shared<Made>(std::move(image));
    return D3D_OK;
}

HRESULT MakeTarget(const D3DSURFACE_DESC &desc, uint32_t usage, Ref<IDirect3DSurface9> *surface) {
    return MakeImage({GL_RENDERBUFFER, desc.Width, desc.Height, 1, 1, Driver::Get()->FitSamples(desc.MultiSampleType)},
                     usage, desc.Format, D3DPOOL_DEFAULT, surface);
}

template <class Made>
HRESULT MakeShader(Stage stage, std::string_view byteCode, Ref<Made> *made) {
    std::optional<ShaderCode> code = ReadByteCode(byteCode);
    if (!code || code->stage != stage) return D3DERR_INVALIDCALL;
    *made = std::make_shared<Made>(byteCode, std::make_unique<Shader>(std::move(*code)));
    return D3D_OK;
}

} // namespace

HRESULT Factory::CreateVertexBuffer(uint32_t size, D3DPOOL, Ref<IDirect3DVertexBuffer9> *buffer) {
    return MakeBuffer(size, buffer);
}

HRESULT Factory::CreateIndexBuffer(uint32_t size, D3DFORMAT format, D3DPOOL, Ref<IDirect3DIndexBuffer9> *buffer) {
    if (format != D3DFMT_INDEX16 && format != D3DFMT_INDEX32) return D3DERR_INVALIDCALL;
    return MakeBuffer(size, buffer, format);
}

HRESULT Factory::CreateTexture(uint32_t width, uint32_t height, uint32_t levels, uint32_t usage, D3DFORMAT format,
                               D3DPOOL pool, Ref<IDirect3DTexture9> *texture) {
    return MakeImage({GL_TEXTURE_2D, width, height, 1, levels}, usage, format, pool, texture);
}

HRESULT Factory::CreateCubeTexture(uint32_t edge, uint32_t levels, uint32_t usage, D3DFORMAT format, D3DPOOL pool,
                                   Ref<IDirect3DCubeTexture9> *texture) {
    return MakeImage({GL_TEXTURE_CUBE_MAP, edge, edge, 1, levels}, usage, format, pool, texture);
}

HRESULT Factory::CreateVolumeTexture(uint32_t width, uint32_t height, uint32_t depth, uint32_t levels, uint32_t usage,
                                     D3DFORMAT format, D3DPOOL pool, Ref<IDirect3DVolumeTexture9> *texture) {
    return MakeImage({GL_TEXTURE_3D, width, height, depth, levels}, usage, format, pool, texture);
}

HRESULT Factory::CreateRenderTarget(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) {
    return MakeTarget(desc, D3DUSAGE_RENDERTARGET, surface);
}

HRESULT Factory::CreateDepthStencilSurface(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) {
    return MakeTarget(desc, D3DUSAGE_DEPTHSTENCIL, surface);
}

HRESULT Factory::CreateOffscreenPlainSurface(uint32_t width, uint32_t height, D3DFORMAT format,
                                             Ref<IDirect3DSurface9> *surface) {
    return MakeImage({.width = width, .height = height}, 0, format, D3DPOOL_SYSTEMMEM, surface);
}

HRESULT Factory::CreateVertexDeclaration(const D3DVERTEXELEMENT9 *elements,
                                         Ref<IDirect3DVertexDeclaration9> *declaration) {
    auto made = std::make_shared<IDirect3DVertexDeclaration9>();
    for (const D3DVERTEXELEMENT9 *element = elements; *element != D3DDECL_END; ++element) {
        if (element->Stream >= kStreamCount || element->Type > D3DDECLTYPE_USHORT4N || element->Usage >= kUsageCount ||
            element->UsageIndex >= kUsageIndexCount)
            return D3DERR_INVALIDCALL;
        made->elements[element->Usage][element->UsageIndex] = *element;
    }
    *declaration = std::move(made);
    return D3D_OK;
}

HRESULT Factory::CreateVertexShader(std::string_view byteCode, Ref<IDirect3DVertexShader9> *shader) {
    return MakeShader(Stage::Vertex, byteCode, shader);
}

HRESULT Factory::CreatePixelShader(std::string_view byteCode, Ref<IDirect3DPixelShader9> *shader) {
    return MakeShader(Stage::Pixel, byteCode, shader);
}

} // namespace platform::d3d9
