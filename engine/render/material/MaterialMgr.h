#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/loading/ResourceTable.h"
#include "engine/render/material/Material.h"

#include <map>
#include <unordered_set>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Makes all materials and knows them for as long as somebody holds them; those from files are shared by their names.
// Materials may be made and released on any thread. None is loaded under the lock: who wants one that another thread is
// loading waits for that one alone.
class MaterialMgr final : public game::IResFactory {
public:
    using Ptr = common::Held<Material>;

    static MaterialMgr &Instance();

    // Null, with the reason in the log, when it is to be loaded and that fails.
    Ptr GetMaterial(const char *file, bool load);
    Ptr CreateMaterial(const char *file) { return GetMaterial(file, true); }
    SharedObject *Create(const char *name, bool loadNow) override { return GetMaterial(name, loadNow).release(); }
    Ptr CloneMaterial(const IMaterial &material);
    Ptr CreateMaterialFromTechnique(ITechnique &technique);
    Ptr CreateEmptyMaterial();

    // --- How files find their techniques

    // A file that names `key` gets the technique `value`; an empty value ends that.
    void SetEffectParser(const std::string &key, const std::string &value);
    void GetEffectParser(const std::string &key, std::string &value); // unchanged without one
    // On Direct3D 9 a file's technique is taken as it is written, whatever the shader level, until this is switched
    // off.
    void SetFilesNameOwnLevel(bool on) { filesNameOwnLevel_ = on; }
    bool DoFilesFollowLevel() const;
    // With the renderer's debug macros, which it puts into the set.
    static TechniquePtr FindTechnique(std::string_view name, IShaderMacro *macros, bool levelLookup);

    // --- Main thread

    // Moves the texture animations. Materials without one cost nothing.
    void UpdateFrame();
    // For all materials, from the next RefreshMaterialMacros on.
    void SetGlobalMacro(const std::string &name, const std::string &value) { globalMacros_[name] = value; }
    void RefreshMaterialMacros();
    void DumpInfo(const utils::XmlDoc &parent);
    // At shutdown. What is still held is reported, loses its technique and textures, and goes with its last holder.
    void Clear();

    // --- For Material

    void OnMaterialReleased(Material &material);
    void SetAnimated(Material &material, bool on);

private:
    MaterialMgr() = default;
    ~MaterialMgr() = delete; // lives as long as the process

    std::vector<Ptr> HoldAll();

    game::ResourceTable<Material> files_;
    common::CriticalSection lock_;           // guards the next three, which hold no references
    std::unordered_set<Material *> objects_; // those without a file
    std::vector<Material *> animated_;
    std::map<std::string, std::string> effectParsers_;

    std::atomic<bool> filesNameOwnLevel_ = true;
    std::map<std::string, std::string> globalMacros_;
};

} // namespace kivo::render
