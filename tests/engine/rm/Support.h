/*
 * Gives the resource tests a common fixture, with the shared manager and a fresh log and device
 * for each test, and helpers that write single letters to vertex buffers and read them back as
 * text.
 */
#pragma once

#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/ResourceMemory.h"
#include "engine/rm/UpdateCommand.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/device/RecordingDevice.h"
#include "tests/support/device/RecordingResources.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kivo::rm {

using testing::ElementsAre;
using tests::RecordingDevice;
using tests::RecordingTexture;
using tests::RecordingVertexBuffer;

// A device, and the log of its libraries.
class ResourceTest : public testing::Test {
protected:
    ResourceManager &manager = ResourceManager::Instance();
    // Declared before the device, so it is there first and goes last, and can catch messages from
    // the device's whole life.
    tests::CapturedLog log;
    RecordingDevice device;

    std::shared_ptr<KVResource> MakeBuffer(uint32_t size, const ResourceOptions &options = {}) {
        // The zeros live in a temporary string that ends with this statement, so creation has to
        // read them before it returns.
        return manager.CreateResource(VertexBufferDesc{size, std::string(size, 0).data()}, options);
    }
    // Gives the shadow in use now. A later write can switch shadows, so ask again after each one.
    static RecordingVertexBuffer &Bytes(KVResource &buffer) {
        return static_cast<RecordingVertexBuffer &>(*buffer.GetVertexBufferImpl());
    }
    // Writes one letter at this offset.
    static void Put(KVResource &buffer, uint32_t offset, char letter, WriteOptions options = {}) {
        // The letter is a parameter of this call, and a history can replay the command later, so
        // it needs its own copy.
        buffer.Update(UpdateVertexBufferCommand::CreateCopy(offset, 1, &letter), options);
    }
    // Returns the content that draws use now, with '.' for zeros.
    static std::string Text(KVResource &buffer) {
        std::string text(Bytes(buffer).bytes.begin(), Bytes(buffer).bytes.end());
        for (char &letter : text)
            if (!letter) letter = '.';
        return text;
    }
    // Runs an empty frame, which also brings the commits made before it to their end.
    void EndFrame() {
        device.BeginRender();
        device.EndRender();
    }
};

} // namespace kivo::rm
