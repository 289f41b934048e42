/*
 * Creates, clones and destroys OpenGL contexts, and records which thread uses which one. The
 * functions whose names begin with Do carry out the platform's part, while this code keeps the map
 * of contexts, guarded by mutex_, and the thread's own t_current. The main context comes first and
 * goes last: creating it loads the OpenGL functions, and destroying the last context unloads them.
 * Each context has a cache of its bindings, which the deletion callbacks at the end correct, so
 * that a reused name is not taken for one still bound.
 */
#include "engine/gl/GLContextMgr.h"

#include "engine/gl/GLLog.h"
#include "engine/gl/StateTracking.h"
#include "platform/Thread.h"

#include <atomic>
#include <utility>

namespace kivo::gl {

namespace {

// The calling thread's context, readable without the lock. It must change together with
// boundThread in the map, which tells the same to other threads.
struct GLCurrentContext {
    uint32_t contextId = 0;
    GLStateCache *stateCache = nullptr;
};
thread_local GLCurrentContext t_current;

// Some drivers keep a context current after its thread has ended.
struct ReleaseAtThreadEnd {
    ~ReleaseAtThreadEnd() {
        GLContextMgr &contexts = GLContextMgr::Instance();
        // Without this test, a thread that has already released its context, or whose context is
        // destroyed, would log a warning as it ends.
        if (contexts.GetContextInfo(t_current.contextId)) contexts.MakeCurrent(0);
    }
};

// Deleting an object unbinds it only in the current context. In other contexts it stays bound, although its name can be
// reused. So their caches are set to kUnknown.
class Deletion {
public:
    // `left_` is what the binding becomes. If texture 7 is bound in the current context and in
    // another one, the first cache gets 0 and the second kUnknown.
    Deletion(GLuint name, const GLStateCache &cache)
        : name_(name), left_(&cache == t_current.stateCache ? 0 : BoundName::kUnknown) {}
    void Invalidate(BoundName &bound) const {
        if (bound == name_) bound = left_;
    }

private:
    const GLuint name_;
    const GLuint left_;
};

} // namespace

void GLStateCache::Reset(GLint textureUnits, GLint vertexAttribs) {
    // The framebuffer of the window belongs to the context and not to the tracked state, so it
    // must survive the assignment below.
    const GLuint window = defaultFramebuffer;
    *this = {};
    defaultFramebuffer = window;
    maxTextureUnits = textureUnits;
    maxVertexAttribs = vertexAttribs;
    // One entry for each texture unit or vertex attribute, so that the index in OpenGL is also the
    // index here.
    for (auto *textures : {&texture2D, &texture3D, &texture2DArray, &textureCube})
        textures->resize(static_cast<size_t>(textureUnits));
    attribEnabled.resize(static_cast<size_t>(vertexAttribs));
    attribDivisor.resize(static_cast<size_t>(vertexAttribs));
    attribPointer.resize(static_cast<size_t>(vertexAttribs));
}

// The first id is 1, which leaves 0 free to mean no context.
uint32_t GLContextMgr::NextId() {
    static std::atomic<uint32_t> last = 0;
    return ++last;
}

// --- creation and end

uint32_t GLContextMgr::CreateMainContext(const GLContextParams &params) {
    if (mainContextId_) {
        GLLogError("Main GLContext has already been created.");
        return 0;
    }
    GLContextInfo info{
        .params = params, .creatorThread = platform::CurrentThreadId(), .stateCache = std::make_unique<GLStateCache>()};
    // The cache is on the heap, so its address stays the same when `info` moves into the map.
    info.id = DoCreateMainContext(info.params, *info.stateCache);
    if (!info.id) return 0;
    const uint32_t id = info.id;
    GLContextInfo *made = nullptr;
    {
        // The lock covers only the insertion, because MakeCurrent and DestroyContext below lock
        // mutex_ themselves.
        std::lock_guard lock(mutex_);
        made = &(contexts_[id] = std::move(info));
    }
    mainContextId_ = id;
    if (SetUpMainContext(*made)) return id;
    // The new context is the only one, so it may be destroyed although it is the main one. That
    // also sets mainContextId_ back to 0, and a later call can try again.
    DestroyContext(id);
    return 0;
}

bool GLContextMgr::SetUpMainContext(GLContextInfo &info) {
    // Has to come first: the functions are loaded from the current context, and the queries below
    // need both.
    if (!MakeCurrent(info.id)) return false;
    if (!InitGLInterface(info.params.type, GetLoaderFunction())) {
        GLLogError("The driver provides no OpenGL functions.");
        return false;
    }
    DoEnableDebugOutput();
    GLint textureUnits = 0, vertexAttribs = 0;
    glGetIntegerv(GL_MAX_TEXTURE_IMAGE_UNITS, &textureUnits);
    // Without vertex attributes in the driver, the limit is not a valid query; the count stays 0
    // and the attribute lists stay empty.
    if (glEnableVertexAttribArray) glGetIntegerv(GL_MAX_VERTEX_ATTRIBS, &vertexAttribs);
    info.stateCache->Reset(textureUnits, vertexAttribs);
    // Stores the sample count that SetSamples returns, which clones then copy.
    info.params.samples = SetSamples(info.params.samples);
    return true;
}

uint32_t GLContextMgr::CloneContext(uint32_t source) {
    // Held to the end, so that `original` cannot be destroyed by another thread while it is
    // copied.
    std::lock_guard lock(mutex_);
    const GLContextInfo *original = Find(source);
    if (!original) {
        GLLogError("Glcontext %d not exist", source);
        return 0;
    }
    GLContextInfo info{.params = original->params,
                       .creatorThread = platform::CurrentThreadId(),
                       .stateCache = std::make_unique<GLStateCache>()};
    // The clone shares the objects of its source, but not the bindings.
    info.stateCache->Reset(original->stateCache->maxTextureUnits, original->stateCache->maxVertexAttribs);
    info.id = DoCloneContext(source, *info.stateCache);
    const uint32_t id = info.id;
    // With id 0 nothing is stored, and the new cache is freed on return. A successful clone is not
    // made current.
    if (id) contexts_[id] = std::move(info);
    return id;
}

bool GLContextMgr::DestroyContext(uint32_t id) {
    std::lock_guard lock(mutex_);
    const GLContextInfo *info = Find(id);
    if (!info) {
        GLLogError("GLContext %d not exists", id);
        return false;
    }
    if (id == mainContextId_ && contexts_.size() > 1) {
        GLLogError("Main context must be destroyed at last.");
        return false;
    }
    // Unbinds it first if this thread uses it, so that t_current does not keep a pointer to a
    // cache that is about to be freed.
    if (info->boundThread == platform::CurrentThreadId()) ReleaseLocked();
    return DestroyLocked(id);
}

// Stops at the first context that cannot be destroyed and keeps the rest. With no contexts at all
// it returns true.
bool GLContextMgr::DestroyAllContexts() {
    std::lock_guard lock(mutex_);
    ReleaseLocked();
    while (contexts_.size() > 1) {
        auto next = contexts_.begin();
        // The main context is stepped over while others exist: with main context 1 and clones 2
        // and 3, both clones go before 1. The size above 1 ensures that there is a next entry.
        if (next->first == mainContextId_) ++next;
        if (!DestroyLocked(next->first)) return false;
    }
    return contexts_.empty() || DestroyLocked(mainContextId_);
}

// The caller holds mutex_. If the platform refuses, the entry stays in the map. The id is passed
// by value, because erasing the entry would destroy the key it was read from.
bool GLContextMgr::DestroyLocked(uint32_t id) {
    if (!DoDestroyContext(id)) return false;
    contexts_.erase(id);
    if (contexts_.empty()) {
        mainContextId_ = 0;
        // Without contexts the loaded functions have no meaning, so the interface goes back to
        // NONE.
        InitGLInterface(GLInterface::NONE, nullptr);
    }
    return true;
}

// --- threads

bool GLContextMgr::MakeCurrent(uint32_t id) {
    std::lock_guard lock(mutex_);
    if (id) return MakeCurrentLocked(id);
    if (ReleaseLocked()) return true;
    GLLogWarning("Current thread has not been bound to any glcontext");
    return false;
}

bool GLContextMgr::MakeCurrentLocked(uint32_t id) {
    GLContextInfo *info = Find(id);
    if (!info) {
        GLLogError("Failed to MakeCurrent: GLContext %d doesn't exist!", id);
        return false;
    }
    // On failure nothing has been recorded yet, so the thread's earlier context still counts as
    // its current one.
    if (!DoMakeCurrent(id)) {
        GLLogError("Failed to make context %d current", id);
        return false;
    }
    // Constructed when a thread first gets a context, so threads that never use OpenGL run no
    // cleanup.
    static thread_local ReleaseAtThreadEnd release;
    const uint32_t thread = platform::CurrentThreadId();
    // A thread has at most one context. The loop may also clear the entry of `info` itself, so its
    // thread is set afterwards.
    for (auto &[otherId, other] : contexts_)
        if (other.boundThread == thread) other.boundThread = 0;
    info->boundThread = thread;
    t_current = {id, info->stateCache.get()};
    if (IsStateTrackingEnabled()) SyncStateCache();
    return true;
}

// Returns false if the thread has no context.
bool GLContextMgr::ReleaseLocked() {
    const uint32_t thread = platform::CurrentThreadId();
    for (auto &[id, info] : contexts_) {
        if (info.boundThread != thread) continue;
        // If the platform cannot release the context, the records stay as they are and the result
        // is false as well.
        if (!DoMakeCurrent(0)) {
            GLLogError("Failed to make context %d current", 0);
            return false;
        }
        info.boundThread = 0;
        t_current = {};
        return true;
    }
    return false;
}

uint32_t GLContextMgr::GetCurrentContextId() { return t_current.contextId; }
GLStateCache *GLContextMgr::GetCurrentStateCache() { return t_current.stateCache; }

// --- queries

GLContextInfo *GLContextMgr::Find(uint32_t id) const {
    auto found = contexts_.find(id);
    return found == contexts_.end() ? nullptr : &found->second;
}

// The lock ends with this call, but the pointer refers to the entry in the map, so it must not be
// used after the context is destroyed.
const GLContextInfo *GLContextMgr::GetContextInfo(uint32_t id) const {
    std::lock_guard lock(mutex_);
    return Find(id);
}

GLStateCache *GLContextMgr::GetStateCache(uint32_t id) const {
    const GLContextInfo *info = GetContextInfo(id);
    return info ? info->stateCache.get() : nullptr;
}

void GLContextMgr::ListContextIds(std::vector<uint32_t> &ids) const {
    std::lock_guard lock(mutex_);
    ids.clear();
    for (const auto &[id, info] : contexts_) ids.push_back(id);
}

// --- the window

bool GLContextMgr::PresentMain() { return mainContextId_ && GetCurrentContextId() == mainContextId_ && DoPresent(); }

bool GLContextMgr::SetWindow(platform::WindowHandle window) {
    // If the platform rejects the window, all contexts keep their old one.
    if (!DoSetWindow(window)) return false;
    std::lock_guard lock(mutex_);
    for (auto &[id, info] : contexts_) info.params.window = window;
    return true;
}

platform::WindowHandle GLContextMgr::GetMainWindow() const {
    std::lock_guard lock(mutex_);
    const GLContextInfo *info = Find(mainContextId_);
    return info ? info->params.window : 0;
}

void GLContextMgr::SetCapture(std::shared_ptr<ICapture> capture) {
    std::lock_guard lock(mutex_);
    captures_.push_back(std::move(capture));
}

std::vector<std::shared_ptr<ICapture>> GLContextMgr::TakeCaptures() {
    std::lock_guard lock(mutex_);
    // Reads and empties the list under one lock, so each capture is handed out once.
    return std::exchange(captures_, {});
}

// --- deleted objects

template <class Clear>
void GLContextMgr::ForEachCache(std::span<const GLuint> names, Clear clear) {
    // Must run on the thread that deleted the objects, as Deletion uses that thread's current
    // cache to choose between 0 and kUnknown.
    std::lock_guard lock(mutex_);
    for (auto &[id, info] : contexts_)
        for (GLuint name : names) clear(*info.stateCache, Deletion(name, *info.stateCache));
}

void GLContextMgr::OnBuffersDeleted(std::span<const GLuint> names) {
    ForEachCache(names, [](GLStateCache &cache, const Deletion &deletion) {
        for (BoundName *bound : {&cache.arrayBuffer, &cache.uniformBuffer, &cache.elementArrayBuffer})
            deletion.Invalidate(*bound);
        // An attribute remembers the buffer that it was set up with, even if another one is bound
        // to GL_ARRAY_BUFFER since then.
        for (VertexAttribPointer &pointer : cache.attribPointer) deletion.Invalidate(pointer.buffer);
    });
}

void GLContextMgr::OnProgramDeleted(GLuint name) {
    ForEachCache({&name, 1}, [](GLStateCache &cache, const Deletion &deletion) { deletion.Invalidate(cache.program); });
}

void GLContextMgr::OnRenderbuffersDeleted(std::span<const GLuint> names) {
    ForEachCache(names, [](GLStateCache &cache, const Deletion &deletion) { deletion.Invalidate(cache.renderbuffer); });
}

void GLContextMgr::OnTexturesDeleted(std::span<const GLuint> names) {
    ForEachCache(names, [](GLStateCache &cache, const Deletion &deletion) {
        // One texture can be bound to several units, so every unit is checked.
        for (auto *units : {&cache.texture2D, &cache.texture3D, &cache.texture2DArray, &cache.textureCube})
            for (BoundName &bound : *units) deletion.Invalidate(bound);
    });
}

void GLContextMgr::OnVertexArraysDeleted(std::span<const GLuint> names) {
    ForEachCache(names, [](GLStateCache &cache, const Deletion &deletion) { deletion.Invalidate(cache.vertexArray); });
}

// Contexts do not share framebuffers.
void GLContextMgr::OnFramebuffersDeleted(std::span<const GLuint> names) {
    // Another context can have its own framebuffer with the same number, so only the current cache
    // is changed. Deleting a bound framebuffer makes OpenGL bind 0.
    GLStateCache *cache = GetCurrentStateCache();
    for (GLuint name : names) {
        if (cache && cache->readFramebuffer == name) cache->readFramebuffer = 0;
        if (cache && cache->drawFramebuffer == name) cache->drawFramebuffer = 0;
    }
}

} // namespace kivo::gl
