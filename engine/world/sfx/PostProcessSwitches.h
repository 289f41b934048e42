#pragma once

#include <functional>
#include <map>
#include <string>

namespace kivo::render {
class IParamTable;
}

namespace kivo::world {

// Switches the renderer's post-process stages on for the effects that want them: each for as long as an effect asks for
// it in every frame. Main thread only.
class PostProcessSwitches {
public:
    class IUser {
    public:
        // Its stage has just been switched on for this frame: for each of its materials. What is attached to the table
        // lies over the values that the game and the player have chosen, until the next Apply.
        virtual void ApplyParameters(render::IParamTable &table) = 0;

    protected:
        ~IUser() = default;
    };

    static PostProcessSwitches &Instance();

    // Of several that want a stage on in one frame, the last sets its parameters.
    void Set(std::string_view stage, IUser &user, bool on);
    // For an effect that ends.
    void Clear(std::string_view stage, const IUser &user);
    // Once a frame, after all effects have been updated.
    void Apply();

    // The parameters of each of the stage's materials.
    static void ForEachTable(std::string_view stage, const std::function<void(render::IParamTable &)> &action);

private:
    std::map<std::string, IUser *, std::less<>> stages_; // null: to be switched off
};

} // namespace kivo::world
