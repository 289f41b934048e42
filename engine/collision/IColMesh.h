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
    // One a vertex; a triangle has that of its first. Empty: all get the system's default colour.
    std::span<const uint32_t> colors = {};
    const math3d::Matrix *transform = nullptr;
};

// A collision object made of coloured triangles: they are added, then Finalize gives it its shape. Triangles may be
// added and finalized on the loader thread; models are the main thread's.
class IColMesh {
public:
    // The same object, with the same count of references.
    virtual IColObject *GetColObject() = 0;
    void Release() { GetColObject()->Release(); }

    virtual void Reserve(size_t vertexCount, size_t triangleCount) = 0;
    // False, and nothing is added, without a triangle, with an index or a place that cannot be, and once finalized.
    virtual bool AddTriangles(const Triangles &triangles) = 0;
    // The models whose nodes ask for collision: all of a scene, or those right below a node. An object of the node's
    // position and rotation is then solid where they are drawn, at whatever scale.
    virtual void AddSceneModels(world::IScene &scene) = 0;
    virtual void AddNodeModels(world::ISpaceNode &node) = 0;
    // The same for one model, whatever it asks for, and its own node.
    virtual void AddModel(const world::IModel &model) = 0;
    // Without triangles it logs an error and stays without a shape, which no scene takes.
    virtual void Finalize() = 0;
    // Makes room for other triangles. Until they are finalized, the object keeps its shape.
    virtual void Clear() = 0;

    virtual int GetTriangleCount() const = 0;
    virtual int GetVertexCount() const = 0;
    virtual std::vector<math3d::Vector3> GetVertices() const = 0;
    // Each triangle's corners are in the reverse of the order given, unless its transform mirrored it.
    virtual std::span<const int32_t> GetIndices() const = 0;
    // One a triangle; any other number of them changes nothing.
    virtual std::span<const uint32_t> GetColors() const = 0;
    virtual void SetColors(std::span<const uint32_t> colors) = 0;

protected:
    ~IColMesh() = default;
};

} // namespace kivo::collision
