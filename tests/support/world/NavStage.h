#pragma once

#include "engine/detour/DetourSystem.h"
#include "engine/detour/SceneDetour.h"
#include "tests/support/NavFiles.h"
#include "tests/support/world/TerrainStage.h"

namespace kivo::tests {

// A TerrainStage whose scene has a navigation system with an uninitialized mesh, "main". Link kivo_detour too.
class NavStage : public TerrainStage {
protected:
    ~NavStage() override {
        if (scene) std::exchange(scene, nullptr)->Release();
        common::g_interfaces.detour = nullptr;
    }

    void WriteNav(const NavFiles &nav, const std::string &stem = "town") const {
        for (const auto &[path, bytes] : nav.Files(stem)) Write(path, bytes);
    }
    bool LoadNav(const NavFiles &nav, const math3d::Vector3 &offset = {}) {
        const std::string stem = "map" + std::to_string(navCount_++);
        WriteNav(nav, stem);
        return navigation.Load("main", (stem + ".nav").c_str(), offset);
    }
    // Loads the settings of such files, so that the mesh can be built.
    bool Configure(const NavFiles &nav = {}) {
        Write("config.xml", nav.Config());
        return navigation.LoadMeshConfig("main", "config.xml");
    }
    // Adds a box with a collision shape that counts for navigation.
    world::Model &AddBlock(const math3d::Vector3 &center, const math3d::Vector3 &half, int32_t role = 0,
                           int32_t area = 0) {
        world::Model &model = Add(MakeBlock(half), center);
        model.GetSpaceNode()->SetFlag(world::NodeFlag::kDetour);
        model.SetDetourAttr(role);
        model.SetDetourFlag(area);
        return model;
    }
    static ModelFile MakeBlock(const math3d::Vector3 &half) {
        ModelFile file = ModelFile::Of(Shape::Box(half), Paint(0xFF000000));
        file.mesh.parts.push_back({.shape = Shape::Box(half)});
        return file;
    }
    // Returns the loaded tiles, sorted, for example "0,0 1,0".
    std::string ListTiles() const {
        std::set<detour::Cell> cells;
        for (const auto &entry : mesh.GetTiles()->GetTiles()) cells.insert(entry.GetCell());
        return NameCells(cells);
    }
    static std::string NameCells(const std::set<detour::Cell> &cells) {
        std::string text;
        for (const auto [x, y] : cells) text += (text.empty() ? "" : " ") + std::to_string(x) + ',' + std::to_string(y);
        return text;
    }

    detour::SceneDetour &navigation = Start();
    detour::DetourMesh &mesh = *navigation.FindMesh("main");

private:
    detour::SceneDetour &Start() {
        common::g_interfaces.detour = &detour::DetourSystem::Instance();
        auto &made = static_cast<detour::SceneDetour &>(*scene->GetDetourScene(true));
        made.AddMesh("main");
        return made;
    }

    int navCount_ = 0;
};

} // namespace kivo::tests
