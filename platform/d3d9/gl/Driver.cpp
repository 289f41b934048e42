/*
 * Finds out once what the OpenGL driver can do, and answers questions about formats and sample
 * counts from that. The first Get asks through a temporary context without a window, and the
 * answer is kept for good, even if it is a failure. Later calls need no context.
 */
#include "platform/d3d9/gl/Driver.h"

#include "platform/GLContext.h"

#include <algorithm>
#include <cstdio>
#include <optional>

namespace platform::d3d9 {
namespace {

constexpr std::pair<std::string_view, uint32_t> kVendorIds[] = {
    {"ATI", 0x1002}, {"AMD", 0x1002}, {"NVIDIA", 0x10DE}, {"nouveau", 0x10DE}, {"Intel", 0x8086}};

std::string GetText(GLenum what) {
    const auto *text = reinterpret_cast<const char *>(glGetString(what));
    return text ? text : "";
}

uint32_t GetNumber(GLenum what) {
    GLint value = 0;
    glGetIntegerv(what, &value);
    return uint32_t(value);
}

// The driver's own version follows that of OpenGL: "4.5 (Compatibility Profile) Maker 22.3.6".
uint64_t ParseDriverVersion(const std::string &text) {
    // Starts at the first digit after the first space, which skips OpenGL's version: the example
    // gives 22.3.6. If there is none, the text is read from its end and the version is 0.
    const size_t at = std::min(text.find_first_of("0123456789", text.find(' ')), text.size());
    uint16_t words[4] = {};
    std::sscanf(text.c_str() + at, "%hu.%hu.%hu.%hu", &words[0], &words[1], &words[2], &words[3]);
    uint64_t version = 0;
    // The first number lands in the highest 16 bits: 22.3.6 becomes 0x0016000300060000.
    for (const uint16_t word : words) version = version << 16 | word;
    return version;
}

// OpenGL rounds the requested number up to the next one that it supports.
std::vector<uint32_t> FindSampleCounts() {
    GLuint picture = 0;
    glGenRenderbuffers(1, &picture);
    glBindRenderbuffer(GL_RENDERBUFFER, picture);
    std::vector<uint32_t> counts;
    // If 4 and 8 are supported, asking for 2 gives 4, then asking for 5 gives 8, and 9 ends the
    // loop. The maximum ensures progress even if OpenGL reports less than was wanted.
    for (GLint wanted = 2, got = 0; uint32_t(wanted) <= GetNumber(GL_MAX_SAMPLES); wanted = std::max(wanted, got) + 1) {
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, wanted, GL_RGBA8, 1, 1);
        glGetRenderbufferParameteriv(GL_RENDERBUFFER, GL_RENDERBUFFER_SAMPLES, &got);
        if (got >= wanted) counts.push_back(uint32_t(got));
    }
    return counts;
}

std::optional<Driver> Ask() {
    const std::shared_ptr<GLContext> context = GLContext::CreateWithoutWindow();
    if (!context || !context->MakeCurrent()) return std::nullopt;
    const std::string extensions = GetText(GL_EXTENSIONS), vendor = GetText(GL_VENDOR);
    Driver driver{.identifier = {GetText(GL_RENDERER), ParseDriverVersion(GetText(GL_VERSION))},
                  .longestSide = std::min(GetNumber(GL_MAX_TEXTURE_SIZE), GetNumber(GL_MAX_RENDERBUFFER_SIZE)),
                  .longestVolumeSide = GetNumber(GL_MAX_3D_TEXTURE_SIZE),
                  .clearsTextures = extensions.find("ARB_clear_texture") != extensions.npos,
                  .compressedFormats = gl::GetCompressedFormats(),
                  .sampleCounts = FindSampleCounts()};
    for (const auto &[name, id] : kVendorIds)
        if (vendor.starts_with(name)) driver.identifier.VendorId = id;
    if (extensions.find("texture_filter_anisotropic") != extensions.npos)
        driver.maxAnisotropy = GetNumber(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT);
    GLfloat pointSizes[2] = {1, 1};
    glGetFloatv(GL_POINT_SIZE_RANGE, pointSizes);
    driver.maxPointSize = pointSizes[1];
    GLContext::Release();
    return driver;
}

} // namespace

const Driver *Driver::Get() {
    // Never freed, so the pointer stays valid even while other static objects are destroyed.
    static const std::optional<Driver> &driver = *new std::optional(Ask());
    return driver ? &*driver : nullptr;
}

const Format *Driver::FindFormat(D3DFORMAT code, uint32_t usage, D3DRESOURCETYPE type) const {
    const Format *format = gl::FindFormat(code);
    // A depth format needs the depth usage, and any other format must not have it.
    if (!format || format->IsDepth() != bool(usage & D3DUSAGE_DEPTHSTENCIL)) return nullptr;
    if (usage & D3DUSAGE_RENDERTARGET && format->kind != Format::Drawable) return nullptr;
    if (format->kind == Format::Compressed &&
        (type != D3DRTYPE_TEXTURE || !std::ranges::count(compressedFormats, format->internal)))
        return nullptr;
    return format;
}

uint32_t Driver::FitSamples(uint32_t wanted) const {
    if (wanted < 2 || sampleCounts.empty()) return D3DMULTISAMPLE_NONE;
    // Needs ascending counts. The search leaves out the last one, so that it is the answer to
    // anything greater: with 4 and 8, 3 gives 4, and both 5 and 16 give 8.
    return *std::lower_bound(sampleCounts.begin(), sampleCounts.end() - 1, wanted);
}

} // namespace platform::d3d9
