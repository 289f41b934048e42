#include "engine/zidaruz/hal/KivoCocosShader.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/Effect.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/PipelineContext.h"
#include "engine/fx/ShaderSource.h"
#include "engine/game/IResFileSystem.h"

#include <unordered_set>

namespace kivo::zidaruz {

namespace hal = cocos2d::hal;

namespace {

// Never destroyed, because a shader may exist until the process ends.
std::unordered_set<KivoCocosShader *> &GetAllShaders() {
    static auto &shaders = *new std::unordered_set<KivoCocosShader *>;
    return shaders;
}

// The names of the inputs of the UI's vertex shaders.
fx::PipelineContext &GetAttributeNames() {
    using device::Semantic;
    static fx::PipelineContext names{{{uint32_t(Semantic::Position), "position"},
                                      {uint32_t(Semantic::TexCoord0), "texcoord0"},
                                      {uint32_t(Semantic::TexCoord0) + 1, "texcoord1"},
                                      {uint32_t(Semantic::Color0), "diffuse"}}};
    return names;
}

// Replaces each dot in the path with the mark of the shader language, even in the names of folders. A path that already
// contains the mark is not changed.
std::string AdaptToLanguage(const std::string &path) {
    const device::KivoDevice &device = *device::KivoDevice::Current();
    const auto language = hal::HighLevelLanguage(device.GetDeviceKind());
    const std::string_view infix = language == hal::HighLevelLanguage::GLSL           ? "_gl."
                                   : language == hal::HighLevelLanguage::GLSL_VARIANT ? device.GetShaderFileInfix()
                                                                                      : ".";
    if (path.find(infix) != std::string::npos) return path;
    std::string adapted;
    for (const char &c : path) adapted += c == '.' ? infix : std::string_view(&c, 1);
    return adapted;
}

} // namespace

KivoCocosShader::KivoCocosShader(hal::ShaderStage stage)
    : isVertex_(stage == hal::ShaderStage::VERTEX), source_(std::make_shared<fx::ShaderSource>()) {
    source_->entryPoint = "main";
    source_->profile = "es100";
    source_->defines = std::make_shared<fx::DefineMap>(*device::KivoDevice::Current()->GetDefineMap());
    GetAllShaders().insert(this);
}

KivoCocosShader::~KivoCocosShader() {
    dropPairs();
    GetAllShaders().erase(this);
    if (s_currentVertex == this) s_currentVertex = nullptr;
    if (s_currentPixel == this) s_currentPixel = nullptr;
}

bool KivoCocosShader::setSource(const std::string &text) {
    dropPairs();
    source_->text = text;
    fx::RemoveByteOrderMark(source_->text);
    return true;
}

bool KivoCocosShader::loadFromFile(const std::string &path) {
    const std::string adapted = AdaptToLanguage(path);
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    const game::FilePtr file = files && files->Exists(adapted) ? files->Open(adapted) : nullptr;
    if (!file) return common::LogError("Shader file %s is not found!", adapted.c_str()), false;
    setName(adapted);
    return setSource({file->GetData(), file->GetSize()});
}

void KivoCocosShader::setName(const std::string &name) {
    dropPairs();
    source_->fileName = source_->locatedPath = name;
}

void KivoCocosShader::setDefine(const std::string &name, const std::string &value) {
    dropPairs();
    source_->defines->Set(name, value == "1", true);
}

fx::Effect *KivoCocosShader::compile(KivoCocosShader &pixelShader) {
    if (!isVertex_ || pixelShader.isVertex_) return nullptr;
    if (fx::Effect *effect = find(&pixelShader)) return effect;
    auto pipeline = device::KivoDevice::Current()->CompilePipeline(source_, pixelShader.source_, &GetAttributeNames());
    if (!pipeline) return nullptr;
    const std::shared_ptr<fx::Effect> effect = fx::Effect::FromPipeline(std::move(pipeline));
    pairs_.push_back({&pixelShader, effect});
    pixelShader.pairs_.push_back({this, effect});
    return effect.get();
}

void KivoCocosShader::dropPairs() {
    for (const Pair &pair : pairs_)
        std::erase_if(pair.partner->pairs_, [this](const Pair &theirs) { return theirs.partner == this; });
    pairs_.clear();
}

void KivoCocosShader::dropAllPairs() {
    for (KivoCocosShader *shader : GetAllShaders()) shader->pairs_.clear();
}

} // namespace kivo::zidaruz
