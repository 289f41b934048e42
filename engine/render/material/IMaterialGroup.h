#pragma once

#include "engine/render/material/IMaterialController.h"
#include "engine/render/material/IMaterialGroupData.h"

#include <functional>

namespace kivo::render {

class IMaterialGroupCallback {
public:
    virtual ~IMaterialGroupCallback() = default;
    // The group has other materials than before, or a controller has changed their techniques.
    virtual void OnMaterialsChanged() = 0;
};

// The materials that one object draws with: those of its meshes, one list after the other. They are the meshes' own
// as long as nothing is changed through the group, and copies while something is: whoever takes the last difference
// back gives these up, and the object is drawn with its like again. It counts its holders; main thread only.
class IMaterialGroup {
public:
    static constexpr int32_t kControllerCount = 4;
    static constexpr int32_t kEngineController = 0; // those above it are the game's
    static constexpr int32_t kScriptController = 1;
    static constexpr int32_t kEffectController = 2;

    virtual void AddRef() = 0;
    virtual void Release() = 0;

    // Appends the data's materials as they are now.
    virtual void AddData(IMaterialGroupData *data) = 0;
    // Takes out the data that was added as that one, from 0, with its materials. Later ones move up; nobody is told.
    virtual void RemoveData(int32_t position) = 0;
    // That data has other materials from now on, of which it says the same as of those before. Copies stay as they are;
    // nobody is told.
    virtual void ReplaceData(int32_t position, IMaterialGroupData *data) = 0;
    // Lets go of all data and materials; the controllers keep their overrides.
    virtual void Clear() = 0;
    virtual int32_t GetMaterialCount() const = 0;
    // Borrowed until the callback is told; null out of range.
    virtual IMaterial *GetMaterial(int32_t index) const = 0;
    // One at most, borrowed; null ends it.
    virtual void SetCallback(IMaterialGroupCallback *callback) = 0;

    // For somebody who may change them at any time: they are copies until ResetAll, changed or not.
    virtual void EnableCopy() = 0;
    // They are copies while the action changes them, and for as long as that tells them from the meshes' materials.
    virtual void Change(const std::function<void()> &action) = 0;
    virtual bool IsCopyEnabled() const = 0;
    // By the game. That is also true for changes that leave the materials as the meshes have them, which take no
    // copies, and not for copies that fading, an effect or the shader level have made: those follow the meshes'
    // materials.
    virtual bool IsChanged() const = 0;
    // The mesh's own that one of the group's was copied from; that one itself if it is no copy.
    virtual IMaterial *GetSource(IMaterial *material) const = 0;
    // Takes back all that was changed through the group or on its copies, but for the fading and the level.
    virtual void ResetAll() = 0;
    // After changes to macros.
    virtual void RebuildTechniques() = 0;
    // Made when it is first asked for; null outside 0 to 3.
    virtual IMaterialController *GetController(int32_t layer) = 0;

    // What fading leaves of all that it draws: 0 to 1. No controller and no setter of a material touches it.
    virtual void SetOpacity(float share) = 0;

    // The shader level by which techniques are swapped. Set it before the data is added: what has been looked up stays.
    virtual void SetLevel(int32_t level) = 0;
    virtual int32_t GetLevel() const = 0;

    // For every material. Colours are 0xAARRGGBB.
    virtual void SetLightingEnable(bool on) = 0;
    virtual void SetSpecularEnable(bool on) = 0;
    virtual void SetVColorEnable(bool on) = 0;
    virtual void SetCullBack(bool on) = 0;
    virtual void SetDiffuse(uint32_t colour) = 0;
    virtual void SetAmbient(uint32_t colour) = 0;
    virtual void SetEmissive(uint32_t colour) = 0;
    virtual void SetSpecular(uint32_t colour) = 0;
    virtual void SetPower(uint32_t power) = 0;
    virtual void SetAlphaRef(uint8_t reference) = 0;

protected:
    virtual ~IMaterialGroup() = default;
};

using MaterialGroupPtr = common::Held<IMaterialGroup>;

inline MaterialGroupPtr Hold(IMaterialGroup *group) { return common::Hold(group); }

} // namespace kivo::render
