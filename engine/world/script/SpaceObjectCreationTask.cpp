/*
 * Turns a file into a space object in two steps, so that the main thread does not wait for the
 * load. The constructor picks a maker by resource kind, Execute loads the resource and publishes
 * the outcome in progress_, and MakeObject builds the object once it reads 0 there. A maker must
 * be registered before a task of its kind is constructed.
 */
#include "engine/world/script/SpaceObjectCreationTask.h"

#include "engine/common/log/LogPrint.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/world/space/SpaceNode.h"

#include <map>

namespace kivo::world {

using common::g_interfaces;

namespace {

constexpr int32_t kNotRun = 0xFFFF;
constexpr int32_t kCreationRecord = 1;

auto &g_makers = *new std::map<ResType, SpaceObjectCreationTask::Maker>; // main thread only

} // namespace

void SpaceObjectCreationTask::SetMaker(ResType kind, Maker maker) { g_makers[kind] = maker; }

SpaceObjectCreationTask::SpaceObjectCreationTask(CreationRequest request) : request_(std::move(request)) {
    progress_ = kNotRun;
    recordDataType_ = kCreationRecord;
    if (request_.kind == ResType::Unknown) request_.kind = g_interfaces.asyncLoader->GetResType(GetName().c_str());
    if (const auto found = g_makers.find(request_.kind); found != g_makers.end()) maker_ = found->second;
}

void SpaceObjectCreationTask::Execute() {
    // A cancelled task also reports 0, but resource_ stays empty, so MakeObject returns null.
    if (cancelled) return progress_.store(0, std::memory_order_release);
    if (maker_)
        resource_.reset(g_interfaces.asyncLoader->LoadImmediate(GetName().c_str(), request_.kind));
    else
        common::LogError("Invalid object loading %s", GetName().c_str());
    const bool isLoaded = resource_ && resource_->GetLoadState() == LoadState::Loaded;
    // Pairs with the acquire in MakeObject: whoever reads 0 also sees the finished resource_.
    progress_.store(isLoaded ? 0 : -1, std::memory_order_release);
}

ISpaceObject *SpaceObjectCreationTask::MakeObject() {
    if (progress_.load(std::memory_order_acquire) != 0 || !resource_) return nullptr;
    ISpaceObject *object = maker_(*resource_, request_);
    if (object) EnsureSpaceNode(*object);
    return object;
}

} // namespace kivo::world
