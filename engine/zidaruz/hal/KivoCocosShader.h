#pragma once

#include "uikit/hal/Shader.h"

#include <memory>
#include <vector>

namespace kivo::fx {
class Effect;
struct ShaderSource;
} // namespace kivo::fx

namespace kivo::zidaruz {

// One stage of a UI program. A compiled pair is an effect that both of its shaders refer to. It is released as soon as
// one of them is destroyed or changed. So a draw finds its effect without a table, and never one of a destroyed shader.
class KivoCocosShader final : public cocos2d::hal::Shader {
public:
    explicit KivoCocosShader(cocos2d::hal::ShaderStage stage);
    ~KivoCocosShader();
    KivoCocosShader(const KivoCocosShader &) = delete;
    KivoCocosShader &operator=(const KivoCocosShader &) = delete;

    bool setSource(const std::string &text) override;
    bool loadFromFile(const std::string &path) override;
    void setName(const std::string &name) override;
    void setDefine(const std::string &name, const std::string &value) override;
    void use() override { (isVertex_ ? s_currentVertex : s_currentPixel) = this; }

    // Returns the effect for this vertex shader and a pixel shader, compiling it if necessary. Null if that fails; the
    // next call then tries again.
    fx::Effect *compile(KivoCocosShader &pixelShader);
    // Returns the effect for the two shaders that were used last. Null if they have not been compiled. Hot path.
    static fx::Effect *getCurrentEffect() { return s_currentVertex ? s_currentVertex->find(s_currentPixel) : nullptr; }
    static void dropAllPairs();

private:
    struct Pair {
        KivoCocosShader *partner;
        std::shared_ptr<fx::Effect> effect;
    };

    fx::Effect *find(const KivoCocosShader *partner) const {
        for (const Pair &pair : pairs_)
            if (pair.partner == partner) return pair.effect.get();
        return nullptr;
    }
    void dropPairs();

    static inline KivoCocosShader *s_currentVertex = nullptr;
    static inline KivoCocosShader *s_currentPixel = nullptr;

    const bool isVertex_;
    std::vector<Pair> pairs_; // mostly one
    const std::shared_ptr<fx::ShaderSource> source_;
};

} // namespace kivo::zidaruz
