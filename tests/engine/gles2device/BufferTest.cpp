#include "DeviceFixture.h"
#include "GLWindow.h"

#include "engine/gl/GLEnumName.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLES2Buffers.h"
#include "engine/gles2device/GLES2VertexFormat.h"
#include "engine/rm/UpdateCommand.h"

#include <cstring>
#include <thread>

namespace kivo::device {
namespace {

using namespace gl;
using testing::ElementsAre;

class BufferTest : public GLWindow {
protected:
    // Returns the content of the buffer, starting at `offset`.
    static std::string Text(const BufferStorage &storage, uint32_t offset, uint32_t size) {
        std::string text(size, '?');
        if (!storage.GetName()) return text.assign(reinterpret_cast<const char *>(storage.GetBase()) + offset, size);
        glBindBuffer(GL_ARRAY_BUFFER, storage.GetName());
        glGetBufferSubData(GL_ARRAY_BUFFER, offset, size, text.data());
        return text;
    }
};

TEST_F(BufferTest, StoresWrittenBytes) {
    for (uint32_t size : {BufferStorage::kMaxInMemorySize, BufferStorage::kMaxInMemorySize + 1}) {
        GLES2VertexBuffer buffer;
        ASSERT_TRUE(
            buffer.Initialize(rm::ResourceUsage::Dynamic, rm::VertexBufferDesc{size, std::string(size, '.').data()}));
        const BufferStorage &storage = *buffer.GetStorage();
        EXPECT_EQ(storage.GetName() == 0, size == BufferStorage::kMaxInMemorySize);
        EXPECT_EQ(buffer.GetSize(), size);

        buffer.Update(2, 3, "abc", false);
        buffer.Update(7, 0, "x", false);
        const rm::BufferRange ranges[] = {{5, 2, "de"}, {7, 1, "f"}, {8, 2, nullptr}, {10, 1, "g"}, {0, 1, "h"}};
        buffer.UpdateRanges(ranges, false);
        EXPECT_EQ(Text(storage, 0, 12), "h.abcdef..g.");

        auto *text = static_cast<char *>(buffer.Lock({size - 2, 2}, false));
        ASSERT_TRUE(text);
        std::memcpy(text, "yz", 2);
        buffer.Unlock();
        EXPECT_EQ(Text(storage, size - 4, 4), "..yz");

        EXPECT_TRUE(log.Lines().empty());
        buffer.Update(size - 1, 2, "!!", false);
        buffer.Update(0xFFFFFFFF, 2, "!!", false);
        EXPECT_EQ(buffer.Lock({size, 1}, false), nullptr);
        EXPECT_EQ(buffer.Lock({0, 0}, false), nullptr);
        const rm::BufferRange outside[] = {{size - 2, 1, "Y"}, {size - 1, 2, "!!"}, {0, 1, "H"}};
        buffer.UpdateRanges(outside, false);
        EXPECT_EQ(Text(storage, 0, 3) + Text(storage, size - 2, 2), "H.aYz");
        const std::string message = "Update vertexbuffer overflow! Offset " + std::to_string(size - 1) +
                                    ", size 2, buffer size " + std::to_string(size);
        EXPECT_TRUE(log.Has(message));
        log.Clear();
        buffer.Release();
    }
    GLES2IndexBuffer indices;
    ASSERT_TRUE(indices.Initialize({}, rm::IndexBufferDesc{rm::IndexType::Bits32, 2000}));
    EXPECT_EQ(indices.GetIndexType(), rm::IndexType::Bits32);
    indices.Update(1999, 2, "!!", false);
    EXPECT_TRUE(log.Has("Update indexbuffer overflow! Offset 1999, size 2, buffer size 2000"));
}

struct MapCall {
    GLintptr offset;
    GLsizeiptr size;
    GLbitfield access;
    bool operator==(const MapCall &) const = default;
};
std::vector<MapCall> g_maps;
decltype(glMapBufferRange) g_map;

void *RecordMap(GLenum target, GLintptr offset, GLsizeiptr size, GLbitfield access) {
    g_maps.push_back({offset, size, access});
    return g_map(target, offset, size, access);
}

TEST_F(BufferTest, MapsAdjacentRangesOnce) {
    GLES2VertexBuffer buffer;
    ASSERT_TRUE(buffer.Initialize(rm::ResourceUsage::Stream, rm::VertexBufferDesc{2000}));
    g_map = glMapBufferRange;
    ReplacedCommand map(glMapBufferRange, RecordMap);
    const std::string data(32, 'x');
    const rm::BufferRange ranges[] = {{0, 16, data.data()}, {16, 16, data.data()}, {64, 8, data.data()}};
    buffer.UpdateRanges(ranges, true);
    constexpr GLbitfield write = 2, newRange = 4, newBuffer = 8;
    EXPECT_THAT(std::exchange(g_maps, {}),
                ElementsAre(MapCall{0, 32, write | newBuffer}, MapCall{64, 8, write | newRange}));
    for (bool discard : {false, true}) {
        ASSERT_TRUE(buffer.Lock({8, 4}, discard));
        buffer.Unlock();
    }
    EXPECT_THAT(std::exchange(g_maps, {}), ElementsAre(MapCall{8, 4, write}, MapCall{8, 4, write | newBuffer}));

    ReplacedCommand fail(glMapBufferRange, [](GLenum, GLintptr, GLsizeiptr, GLbitfield) -> void * { return nullptr; });
    buffer.Update(1, 2, "ab", false);
    EXPECT_EQ(buffer.Lock({1, 2}, false), nullptr);
    EXPECT_TRUE(log.Has("glMapBufferRange(GL_ARRAY_BUFFER, 1, 2, 0x6) on object "));
    EXPECT_TRUE(log.Has("glMapBufferRange(GL_ARRAY_BUFFER, 1, 2, 0x2) on object "));
    buffer.Release();
}

// The buffer alternates between two copies. The driver must be told not to wait for the GPU if the GPU no longer uses
// the copy.
TEST_F(DeviceFixture, WritesWithoutWaitingIfTheGPUIsDone) {
    g_map = glMapBufferRange;
    ReplacedCommand map(glMapBufferRange, RecordMap);
    constexpr GLbitfield unsynchronized = GL_MAP_UNSYNCHRONIZED_BIT;
    for (uint32_t copies : {1u, 2u}) {
        device.SetShadowCount(copies);
        auto buffer = rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{2000}, {.shadows = copies});
        auto write = [&] {
            buffer->Update(rm::UpdateVertexBufferCommand::CreateCopy(0, 1, "x"));
            return std::exchange(g_maps, {}).at(0).access & unsynchronized;
        };
        for (int frame = 0; frame < 4; ++frame) {
            device.BeginRender();
            buffer->Commit();
            glFinish();
            device.EndRender();
        }
        EXPECT_EQ(write(), copies > 1 ? unsynchronized : 0);
        device.BeginRender();
        for (uint32_t i = 0; i < copies; ++i) {
            buffer->Commit();
            write();
        }
        EXPECT_EQ(write(), 0u) << "this frame draws from it";
        device.EndRender();
    }
}

TEST_F(BufferTest, WritesWithoutGLMapCommands) {
    ReplacedCommand noRange(glMapBufferRange, nullptr);
    auto check = [&] {
        GLES2IndexBuffer buffer;
        ASSERT_TRUE(buffer.Initialize(rm::ResourceUsage::Static,
                                      rm::IndexBufferDesc{rm::IndexType::Bits16, 1200, std::string(1200, '.').data()}));
        const rm::BufferRange ranges[] = {{4, 2, "ab"}, {6, 2, "cd"}, {10, 1, "e"}};
        buffer.UpdateRanges(ranges, false);
        EXPECT_EQ(Text(*buffer.GetStorage(), 3, 9), ".abcd..e.");
        const std::string all(1200, 'x');
        buffer.Update(0, 1200, all.data(), true);
        EXPECT_EQ(Text(*buffer.GetStorage(), 0, 1200), all);
        buffer.Release();
    };
    check();
    ReplacedCommand noMap(glMapBuffer, nullptr);
    check();
}

TEST_F(BufferTest, DrawsFromMemoryAndFromOpenGL) {
    // A triangle over the lower left half. There are many unused vertices between its corners.
    struct Vertex {
        float x, y;
        uint32_t color;
    };
    for (uint32_t count : {3u, 1000u}) {
        std::vector<Vertex> vertices(count, {9, 9, 0});
        vertices[0] = {-1, -1, 0xFF0000FF};
        vertices[1] = {1, -1, 0xFF0000FF};
        vertices[count - 1] = {-1, 1, 0xFF0000FF};
        std::vector<uint16_t> indices(count, 0);
        std::copy_n(std::begin({uint16_t(0), uint16_t(1), uint16_t(count - 1)}), 3, indices.end() - 3);
        GLES2VertexBuffer vertexBuffer;
        ASSERT_TRUE(vertexBuffer.Initialize({}, rm::VertexBufferDesc{count * 12, vertices.data()}));
        GLES2IndexBuffer indexBuffer;
        ASSERT_TRUE(indexBuffer.Initialize({}, rm::IndexBufferDesc{rm::IndexType::Bits16, count * 2, indices.data()}));

        GLES2VertexFormat format;
        VertexElements elements;
        elements.Add({Semantic::Position, ComponentType::Float, 2, false, false});
        elements.Add({Semantic::Color0, ComponentType::UByte, 4, true, true});
        ASSERT_TRUE(format.Initialize(StreamAssignment(elements)));
        EXPECT_FALSE(format.Initialize(StreamAssignment(elements)));
        EXPECT_EQ(format.GetStreamCount(), 1u);
        EXPECT_EQ(format.GetVertexSize(), 12u);
        EXPECT_EQ(format.GetLayoutHash(), StreamAssignment(elements).GetLayoutHash());

        const GLuint program =
            UseNewProgram("layout(location = 0) in vec2 position; layout(location = 1) in vec4 vertexColour;"
                          "out vec4 c; void main() { c = vertexColour; gl_Position = vec4(position, 0, 1); }",
                          "in vec4 c; void main() { gl_FragColor = c; }");
        glClear(GL_COLOR_BUFFER_BIT);
        for (uint32_t i = 0; i < 2; ++i) {
            const GLES2VertexFormat::Attribute &attribute = format.GetAttributes()[i];
            SetAttribSource(i, {vertexBuffer.GetStorage()->GetName(), attribute.count, attribute.type,
                                attribute.normalized, 12, vertexBuffer.GetStorage()->GetBase() + attribute.offset});
        }
        EnableAttribs(3);
        BindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer.GetStorage()->GetName());
        glDrawElements(GL_TRIANGLES, 3, GL_UNSIGNED_SHORT, indexBuffer.GetStorage()->GetBase() + (count - 3) * 2);
        EnableAttribs(0);
        glDeleteProgram(program);
        const std::vector<uint32_t> pixels = ReadPixels(kWidth, kHeight);
        EXPECT_EQ(pixels.front(), 0xFFFF0000u);
        EXPECT_EQ(pixels.back(), 0xFF000000u);
        vertexBuffer.Release();
        indexBuffer.Release();
    }
}

TEST_F(BufferTest, FillsABufferOnAnotherThread) {
    GLES2VertexBuffer buffer;
    const uint32_t context = chain->CloneMainContext();
    std::thread([&] {
        ASSERT_TRUE(chain->BindContext(context));
        ASSERT_TRUE(buffer.Initialize({}, rm::VertexBufferDesc{2000}));
        buffer.Update(0, 3, "abc", false);
        chain->ReleaseContext();
    }).join();
    AwaitPublishedGLWork();
    EXPECT_EQ(Text(*buffer.GetStorage(), 0, 3), "abc");
    const GLuint name = buffer.GetStorage()->GetName();
    std::thread([&] { buffer.Release(); }).join();
    EXPECT_TRUE(glIsBuffer(name)) << "no context there";
    DeletePendingGLObjects();
    EXPECT_FALSE(glIsBuffer(name));
}

// A driver may execute commands later. If another thread deleted the buffer, these commands would find nothing bound.
TEST_F(BufferTest, DeletesOnTheThreadThatDraws) {
    GLuint buffer = 0;
    glGenBuffers(1, &buffer);
    BindBuffer(GL_ARRAY_BUFFER, buffer);
    std::thread([&] {
        ASSERT_TRUE(chain->BindContext(0));
        DeleteGLObject(GLObject::Buffer, buffer);
        chain->ReleaseContext();
    }).join();
    EXPECT_TRUE(glIsBuffer(buffer));
    chain->Present();
    EXPECT_FALSE(glIsBuffer(buffer));
}

// A buffer stays bound in a context even if another thread deletes it.
TEST_F(BufferTest, UnbindsDeletedBuffers) {
    for (GLenum target : {GL_ARRAY_BUFFER, GL_ELEMENT_ARRAY_BUFFER}) {
        GLuint buffer = 0;
        glGenBuffers(1, &buffer);
        BindBuffer(target, buffer);
        std::thread([&] {
            ASSERT_TRUE(chain->BindContext(0));
            glDeleteBuffers(1, &buffer);
            chain->ReleaseContext();
        }).join();
        BindBuffer(target, 0); // as for a small buffer, which is in ordinary memory
        GLint bound = -1;
        glGetIntegerv(target == GL_ARRAY_BUFFER ? GL_ARRAY_BUFFER_BINDING : GL_ELEMENT_ARRAY_BUFFER_BINDING, &bound);
        EXPECT_EQ(bound, 0) << GLEnumName(target);
    }
}

} // namespace
} // namespace kivo::device
