#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace kivo::render {
class IParamTable;
}

namespace kivo::world {

// Switches post-process stages on for the effects that need them. An effect must ask again in every frame: a stage that
// nobody asks for goes back to the game's own setting. Main thread only.
class PostProcessSwitches {
public:
    class IUser {
    public:
        // Called by Apply for each material of a stage that the user has asked for. Values attached to the table
        // override those of the game and the player until the next Apply.
        virtual void ApplyParameters(render::IParamTable &table) = 0;

    protected:
        ~IUser() = default;
    };

    static PostProcessSwitches &Instance();

    // Asks for a stage in this frame. If several users set the same parameter, the last one wins.
    void Set(std::string_view stage, IUser &user);
    // Withdraws the request, for an effect that ends.
    void Clear(std::string_view stage, const IUser &user);
    // Once a frame, after all effects have been updated.
    void Apply();

    // Calls `action` with the parameters of each of the stage's materials.
    static void ForEachTable(std::string_view stage, const std::function<void(render::IParamTable &)> &action);

private:
    std::map<std::string, std::vector<IUser *>, std::less<>> stages_; // an empty list: switch the stage off
};

} // namespace kivo::world
