#pragma once

#include "engine/collision/IColObject.h"

#include <span>
#include <vector>

namespace kivo::world {
class IModel;
class IScene;
class ISpaceNode;
} // namespace kivo::world

namespace kivo::collision {

struct Triangles {
    std::span<const math3d::Vector3> vertices;
    std::span<const uint16_t> indices;
    // One color per vertex. A triangle takes the color of its first vertex. If empty, all triangles get the system's
    // default color.
    std::span<const uint32_t> colors = {};
    const math3d::Matrix *transform = nullptr;
};

// A collision object made of colored triangles: add triangles, then call Finalize to build the shape. Triangles may be
// added and finalized on the loader thread. Functions that take models are for the main thread only.
class IColMesh {
public:
    // The same object as an IColObject, with the same reference count.
    virtual IColObject *GetColObject() = 0;
    void Release() { GetColObject()->Release(); }

    virtual void Reserve(size_t vertexCount, size_t triangleCount) = 0;
    // Returns false and adds nothing if there is no triangle, if an index or a position is invalid, or after Finalize.
    virtual bool AddTriangles(const Triangles &triangles) = 0;
    // Add the models whose node flags ask for collision: all models of a scene, or those directly below a node.
    // AddNodeModels converts the triangles to the node's space without its scale. Give the object the node's position
    // and rotation, and it matches what is drawn.
    virtual void AddSceneModels(world::IScene &scene) = 0;
    virtual void AddNodeModels(world::ISpaceNode &node) = 0;
    // The same for a single model and its own node, whatever its flags are.
    virtual void AddModel(const world::IModel &model) = 0;
    // Builds the shape, or logs an error if there are no triangles. An object without a shape cannot be added to a
    // scene.
    virtual void Finalize() = 0;
    // Removes the triangles, so that others can be added. The object keeps its old shape until the next Finalize.
    virtual void Clear() = 0;

    virtual int GetTriangleCount() const = 0;
    virtual int GetVertexCount() const = 0;
    virtual std::vector<math3d::Vector3> GetVertices() const = 0;
    // The corners of each triangle are in reverse order, unless the transform passed to AddTriangles mirrored it.
    virtual std::span<const int32_t> GetIndices() const = 0;
    // One color per triangle. SetColors does nothing if the number of colors is different.
    virtual std::span<const uint32_t> GetColors() const = 0;
    virtual void SetColors(std::span<const uint32_t> colors) = 0;

protected:
    ~IColMesh() = default;
};

} // namespace kivo::collision
