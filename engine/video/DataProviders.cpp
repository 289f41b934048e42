#include "engine/video/DataProviders.h"

namespace kivo::media {

void FrameSlot::Set(const FrameRecord &frame) {
    std::lock_guard lock(mutex_);
    frame_ = frame;
    ++serial_;
}

FrameRecord FrameSlot::Get() const {
    std::lock_guard lock(mutex_);
    return frame_;
}

namespace {

constexpr int32_t kPixelBytes = 4;

// Both formats store the bytes in the order B, G, R, A.
template <class Interface, uint64_t format>
class SlotProvider : public Interface {
public:
    explicit SlotProvider(std::shared_ptr<const FrameSlot> slot) : slot_(std::move(slot)) {}

    void GetTransform(float matrix[16]) const override {
        for (int i = 0; i < 16; ++i) matrix[i] = i % 5 == 0;
    }
    int32_t GetWidth() const override { return GetFrame().width; }
    int32_t GetHeight() const override { return GetFrame().height; }
    image::PixelFormat GetPixelFormat() const override { return image::PixelFormat(format); }
    uint64_t GetFrameSerial() const override { return slot_->GetSerial(); }
    bool HasData() const override {
        const FrameRecord frame = slot_->Get();
        latched_.Set(frame);
        return frame.data != nullptr;
    }

protected:
    FrameRecord GetFrame() const {
        FrameRecord frame = latched_.Get();
        return frame.data ? frame : slot_->Get();
    }
    FrameRecord TakeFrame() {
        FrameRecord frame = GetFrame();
        latched_.Set({});
        return frame;
    }

private:
    const std::shared_ptr<const FrameSlot> slot_;
    mutable FrameSlot latched_;
};

class MyDataProviderDX9 final : public SlotProvider<dyntex::IDataProviderDX9, 0x0810203080820100> {
public:
    using SlotProvider::SlotProvider;
    void CopyTo(void *bits, int32_t pitch, int32_t width, int32_t height) override {
        const FrameRecord frame = TakeFrame();
        if (frame.width == width && frame.height == height) frame.CopyRows(bits, pitch);
    }
};

class MyDataProviderPBO final : public SlotProvider<dyntex::IDataProviderPBO, 0x0810203080820500> {
public:
    using SlotProvider::SlotProvider;
    int32_t GetDataSize() const override { return SizeOf(GetFrame()); }
    void CopyTo(void *destination, int32_t size) override {
        const FrameRecord frame = TakeFrame();
        if (SizeOf(frame) == size) frame.CopyRows(destination, frame.width * kPixelBytes);
    }

private:
    static int32_t SizeOf(const FrameRecord &frame) { return frame.width * frame.height * kPixelBytes; }
};

} // namespace

std::shared_ptr<dyntex::IDataProvider> CreateDataProvider(dyntex::DeviceType device,
                                                          std::shared_ptr<const FrameSlot> slot) {
    if (device == dyntex::DeviceType::PixelBuffer) return std::make_shared<MyDataProviderPBO>(std::move(slot));
    if (device == dyntex::DeviceType::Direct3D9) return std::make_shared<MyDataProviderDX9>(std::move(slot));
    return nullptr;
}

} // namespace kivo::media
