#pragma once

#include "engine/game/loop/CallbackEvents.h"
#include "engine/render/resource/ITexture.h"

namespace kivo::render {

// Fires when an animated texture has played to its end, either only once or every time. Removing the texture's events
// also removes this one.
template <class Callback>
class SpriteEndEvent final : public game::CallbackEvent<Callback> {
public:
    SpriteEndEvent(ITexture &sprite, bool isMultiple, Callback callback)
        : game::CallbackEvent<Callback>(std::move(callback)), sprite_(Hold(&sprite)), isMultiple_(isMultiple) {}

    const char *GetTypeName() const override { return " SpriteEndEvent"; }
    bool IsReady() override { return sprite_->HasJustEnded(); }
    bool IsOnce() const override { return !isMultiple_; }
    bool Matches(const void *object) const override { return object == sprite_.get(); }
    void Fire() override {
        sprite_->AcknowledgeEnd();
        game::CallbackEvent<Callback>::Fire();
    }

private:
    const TexturePtr sprite_;
    const bool isMultiple_;
};

} // namespace kivo::render
