#pragma once

namespace kivo::world {

class IModel;

// Beyond `invisible`, a model is hidden. Beyond `farAway`, its coarse model is shown.
struct LodDistances {
    float invisible = 0;
    float farAway = 0;

    bool operator==(const LodDistances &) const = default;
};

// The models of a scene that have levels of detail, and named pairs of distances for them. Levels are chosen in every
// 60th update, and immediately when the camera or a model has moved far. Names are compared by their hashes.
class ILODGroup {
public:
    virtual void SetEnable(bool enable) = 0;
    virtual bool IsEnable() const = 0;

    // Without `level`, adds a model of the scene to the group, until it leaves the scene or is removed. With `level`,
    // only gives the model the distances of that level.
    virtual bool AddModel(IModel *model, const char *level = nullptr) = 0;
    virtual bool RemoveModel(IModel *model) = 0;

    virtual bool AddLevel(const char *name, const LodDistances &distances) = 0;
    // Both also change the models that use this level.
    virtual bool SetLevel(const char *name, const LodDistances &distances) = 0;
    virtual bool RemoveLevel(const char *name) = 0;
    virtual int GetLevelCount() const = 0;
    // The levels are in the order of their hashes. Returns the name, or null if the index is out of range.
    virtual const char *GetLevel(int index, LodDistances &out) const = 0;
    virtual bool GetLevelByName(const char *name, LodDistances &out) const = 0;

protected:
    ~ILODGroup() = default;
};

} // namespace kivo::world
