#include "engine/kvimage/Converters.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"

#define ASTCENC_DYNAMIC_LIBRARY
#include <astcenc.h>

#include <map>
#include <mutex>

namespace kivo::image {

namespace {

struct ReleaseContext {
    void operator()(astcenc_context *context) const { astcenc_context_free(context); }
};
using ContextPtr = std::unique_ptr<astcenc_context, ReleaseContext>;

// A context decodes one image at a time. Creating it takes about 50 ms, far longer than decoding most images, so
// contexts are reused. For each block size there are as many as were ever in use at once.
class ContextPool {
public:
    struct Kind {
        uint32_t blockWidth, blockHeight;
        astcenc_profile profile;
        auto operator<=>(const Kind &) const = default;
    };

    ContextPtr Take(const Kind &kind) {
        {
            std::lock_guard lock(mutex_);
            if (auto idle = idle_.extract(kind)) return std::move(idle.mapped());
        }
        astcenc_config config;
        astcenc_context *context = nullptr;
        astcenc_error error = astcenc_config_init(kind.profile, kind.blockWidth, kind.blockHeight, 1,
                                                  ASTCENC_PRE_FASTEST, ASTCENC_FLG_DECOMPRESS_ONLY, &config);
        if (error == ASTCENC_SUCCESS) error = astcenc_context_alloc(&config, 1, &context);
        if (error != ASTCENC_SUCCESS) ImageLogError("ASTC Internal error: %s", astcenc_get_error_string(error));
        return ContextPtr(context);
    }

    void Return(const Kind &kind, ContextPtr context) {
        std::lock_guard lock(mutex_);
        idle_.emplace(kind, std::move(context));
    }

private:
    std::mutex mutex_;
    std::multimap<Kind, ContextPtr> idle_;
};

ContextPool &Contexts() {
    static ContextPool pool;
    return pool;
}

} // namespace

std::shared_ptr<SurfaceData> ConvertASTC(const SurfaceData &source, PixelFormat target) {
    uint32_t width = source.GetWidth(), height = source.GetHeight(), blockWidth, blockHeight;
    source.GetPixelFormat().GetASTCBlockSize(blockWidth, blockHeight);
    uint32_t needed = source.GetPixelFormat().GetDataSize(width, height, 0);
    std::shared_ptr<SurfaceData> result = SurfaceDataBitmap::Create(width, height, target, 2);
    if (!result || !needed || source.GetSize() < needed) return nullptr;

    bool halfFloats = target == PF_A16B16G16R16 || target == PF_A16R16G16B16;
    bool redFirst = target == PF_A8B8G8R8 || target == PF_A16B16G16R16;
    ContextPool::Kind kind = {blockWidth, blockHeight, halfFloats ? ASTCENC_PRF_HDR : ASTCENC_PRF_LDR};
    ContextPtr context = Contexts().Take(kind);
    if (!context) return nullptr;

    void *pixels = result->GetData();
    astcenc_image image = {width, height, 1, halfFloats ? ASTCENC_TYPE_F16 : ASTCENC_TYPE_U8, &pixels};
    const astcenc_swizzle order = {redFirst ? ASTCENC_SWZ_R : ASTCENC_SWZ_B, ASTCENC_SWZ_G,
                                   redFirst ? ASTCENC_SWZ_B : ASTCENC_SWZ_R, ASTCENC_SWZ_A};
    astcenc_error error = astcenc_decompress_image(context.get(), source.GetData(), needed, &image, &order, 0);
    Contexts().Return(kind, std::move(context));
    if (error == ASTCENC_SUCCESS) return result;
    ImageLogError("ASTC Internal error: %s", astcenc_get_error_string(error));
    return nullptr;
}

} // namespace kivo::image
