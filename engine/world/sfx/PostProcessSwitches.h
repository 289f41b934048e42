#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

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

    // Of several that steer one parameter of a stage in a frame, the last counts.
    void Set(std::string_view stage, IUser &user);
    // For an effect that ends.
    void Clear(std::string_view stage, const IUser &user);
    // Once a frame, after all effects have been updated.
    void Apply();

    // The parameters of each of the stage's materials.
    static void ForEachTable(std::string_view stage, const std::function<void(render::IParamTable &)> &action);

private:
    std::map<std::string, std::vector<IUser *>, std::less<>> stages_; // without any: to be switched off
};

} // namespace kivo::world
