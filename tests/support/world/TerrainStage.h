#pragma once

#include "engine/terrain/ChunkLod.h"
#include "engine/terrain/TerrainSystem.h"
#include "tests/support/TerrainFiles.h"
#include "tests/support/world/SceneStage.h"

namespace kivo::tests {

// A SceneStage with the terrain module. "r.png", "g.png", "b.png", and "w.png" have one color each. Link kivo_terrain
// too.
class TerrainStage : public SceneStage {
protected:
    TerrainStage() {
        common::g_interfaces.world = &world;
        common::g_interfaces.terrain = &terrain::TerrainSystem::Instance();
        for (const std::string letter : {"r", "g", "b", "w"}) rig.WritePicture(letter + ".png", letter);
    }
    ~TerrainStage() override {
        terrain::TerrainSystem::Instance().SetWaterTechnique(14);
        if (scene) std::exchange(scene, nullptr)->Release();
        common::g_interfaces.terrain = nullptr;
        common::g_interfaces.world = nullptr;
    }

    void WriteLand(const TerrainFiles &land) const {
        for (const auto &[path, bytes] : land.Files("land")) Write(path, bytes);
    }
    // Opens the terrain through a scene file. No chunk is loaded yet.
    terrain::ITerrain &OpenLand(XmlAttributes more = {}) {
        SceneFile file;
        more.insert({"File", "land"});
        file.Add("Scene/Terrain", more);
        Load(file);
        if (!scene->GetTerrain()) throw std::runtime_error("No terrain: " + rig.GetWarnings());
        return *scene->GetTerrain();
    }
    // Opens the terrain and loads all chunks.
    terrain::ITerrain &LoadLand(const TerrainFiles &land, XmlAttributes more = {}) {
        WriteLand(land);
        terrain::ITerrain &opened = OpenLand(more);
        files.SetTerrainRange(0, 1e9f);
        files.SetViewerPosition(0, {});
        Settle();
        return opened;
    }
    // Runs frames like the game, until nothing is left to load.
    void Settle() {
        do {
            rig.renderer.UpdateFrameTime();
            scene->Update(0);
            if (rig.loader.IsPausing()) rig.renderer.RefreshTextures(), rig.loader.Resume();
            std::this_thread::yield();
        } while (files.GetLoadingProgress() < 1);
    }
    // Looks straight down. From the default position, the window shows x from -8 to 8 and z from 4 to -4 at height 0.
    void LookDown(const math3d::Vector3 &from = {0, 4, 0}) {
        camera->GetSpaceNode()->SetWorldOrientation(from, {0, -1, 0}, {0, 0, 1});
    }
    // Returns null if the chunk is not active.
    terrain::ChunkLod *FindChunk(int column, int row) const {
        return terrain::ChunkLod::Of(
            scene->GetTerrain()->FindObject(terrain::ChunkLod::GetNameOf({column, row}).c_str()));
    }
};

} // namespace kivo::tests
