#pragma once

#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/IMaterial.h"

#include <map>
#include <string>
#include <vector>

namespace kivo::world {

// Switches the renderer's post-process stages on for the effects that want them: each for as long as an effect asks for
// it in every frame. Main thread only.
class PostProcessSwitches {
public:
    class IUser {
    public:
        // Its stage has just been switched on for this frame.
        virtual void ApplyParameters() = 0;

    protected:
        ~IUser() = default;
    };

    static PostProcessSwitches &Instance();

    // Of several that want a stage on in one frame, the last sets its parameters.
    void Set(std::string_view stage, IUser &user, bool on);
    // The parameter as the table has it, over the stage's own, which the game and the player have chosen. Until the
    // next Apply.
    void LayOver(const IUser &user, render::IMaterial &material, const std::string &name,
                 const render::IParamTable &values);
    // For an effect that ends.
    void Clear(std::string_view stage, const IUser &user);
    // Once a frame, after all effects have been updated.
    void Apply();

private:
    struct Value {
        const IUser *user;
        render::MaterialPtr material;
        render::RuntimeParamValuePtr value;
    };

    void TakeBack(const IUser *user); // null: of all

    std::map<std::string, IUser *, std::less<>> stages_; // null: to be switched off
    std::vector<Value> values_;
};

} // namespace kivo::world
