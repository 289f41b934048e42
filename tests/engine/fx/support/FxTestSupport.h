#pragma once

#include "engine/fx/Effect.h"
#include "engine/fx/EffectCacheSL.h"
#include "engine/fx/EffectFactory.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/IApplied.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/Pass.h"

#include <map>
#include <string>
#include <vector>

namespace kivo::fx::test {

// Collects the library's log as long as the object exists.
class LogCapture {
public:
    LogCapture() { SetLogInterface(log_); }
    ~LogCapture() { SetLogInterface(nullptr); }

    // Returns all lines so far, errors unchanged, and clears them.
    std::vector<std::string> Take() { return std::move(log_->lines); }

private:
    struct Lines : LogInterface {
        void Error(const char *text) override { lines.push_back(text); }
        void Warning(const char *text) override { lines.push_back(std::string("warning: ") + text); }
        void Log(int level, const char *text) override { lines.push_back(std::to_string(level) + ": " + text); }
        std::vector<std::string> lines;
    };
    std::shared_ptr<Lines> log_ = std::make_shared<Lines>();
};

using Calls = std::vector<std::string>;

// Records its calls. It is stored as the text "pipeline <check code>".
class FakePipeline : public IPipeline {
public:
    explicit FakePipeline(Calls *calls) : calls_(calls) {}

    void BindParams(const ParamVector &params, const SamplerTextures &) override {
        calls_->push_back("bind " + std::to_string(params.size()));
    }
    void CommitParams(const ParamVector &params, const SamplerTextures &) override {
        calls_->push_back("commit " + std::to_string(params.size()));
    }
    void ExportParams(Effect *effect) override {
        auto param = std::make_shared<Param>("World");
        param->SetType(ParamType::Float, 4, 4);
        effect->AddParam(param);
    }
    std::shared_ptr<char> ToBinary(uint32_t *size) override;

private:
    Calls *calls_;
};

// Records its calls.
class FakeDevice : public IApplied {
public:
    void ApplyRenderState(uint32_t id, uint32_t value) override {
        calls.push_back("render " + std::to_string(id) + "=" + std::to_string(value));
    }
    void ApplySamplerState(uint32_t sampler, uint32_t id, uint32_t value) override {
        calls.push_back("sampler " + std::to_string(sampler) + " " + std::to_string(id) + "=" + std::to_string(value));
    }
    std::shared_ptr<IPipeline> LoadPipeline(const char *data, uint32_t size, PipelineContext *) override;
    std::shared_ptr<IPipeline> CompilePipeline(const std::shared_ptr<ShaderSource> &vertex,
                                               const std::shared_ptr<ShaderSource> &pixel, PipelineContext *) override {
        calls.push_back("compile " + (vertex ? vertex->text : "-") + " " + (pixel ? pixel->text : "-"));
        return compiles ? std::make_shared<FakePipeline>(&calls) : nullptr;
    }
    void SetPipeline(const std::shared_ptr<IPipeline> &) override { calls.push_back("pipeline"); }

    Calls TakeCalls() { return std::move(calls); }

    bool compiles = true;
    Calls calls;
};

// Files in memory. Counts the requests for each file, and lists the searches ("where > what").
class FakeOpener : public IncludeOpener {
public:
    bool Locate(const std::string &current, const std::string &name, std::string &path) override {
        located.push_back(current + " > " + name);
        path = name;
        return name != "lost";
    }
    bool Open(const std::string &path, std::string &text) override {
        ++asked[path];
        auto file = files.find(path);
        if (file == files.end()) return false;
        text = file->second;
        return true;
    }

    std::map<std::string, std::string> files;
    std::map<std::string, int> asked;
    std::vector<std::string> located;
};

// The default cache with files in memory.
class FakeCache : public DefaultEffectCacheSL {
public:
    std::shared_ptr<char> Load(const std::string &path, uint32_t *size) override;
    bool Save(const std::string &path, const char *data, uint32_t size) override {
        files[path].assign(data, size);
        return true;
    }
    void Clear() override { files.clear(); }

    std::map<std::string, std::string> files;
};

// Returns an effect that uses all features of the compiled format.
std::shared_ptr<Effect> MakeRichEffect();

} // namespace kivo::fx::test
