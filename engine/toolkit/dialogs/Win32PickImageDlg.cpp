#include "engine/toolkit/dialogs/Win32PickImageDlg.h"

#include "engine/toolkit/Win32Window.h"
#include "platform/Desktop.h"

namespace kivo::toolkit {

void Win32PickImageDlg::SetOptions(const PickImageOptions *options) {
    request_.options = options ? std::optional(*options) : std::nullopt;
}

void Win32PickImageDlg::SetSizes(int smallWidth, int smallHeight, int bigWidth, int bigHeight) {
    request_.small = {smallWidth, smallHeight};
    request_.big = {bigWidth, bigHeight};
}

void Win32PickImageDlg::Start() {
    worker_.Join();
    std::error_code ignored; // saving the copies will report the error
    const std::filesystem::path folder = std::filesystem::current_path(ignored) / "res/picked_image";
    std::filesystem::create_directories(folder, ignored);
    const auto result = [this, folder](std::optional<std::string> picture) {
        if (!picture) {
            result_.status = PickStatus::Cancelled;
            return platform::PostMessage(parent_, WindowMessage::ImagePicked);
        }
        worker_ = platform::Worker([this, picture, folder, request = request_](std::stop_token stop) {
            WriteCopies(*picture, request, folder, result_, stop);
            if (!stop.stop_requested()) platform::PostMessage(parent_, WindowMessage::ImagePicked);
        });
    };
    dialog_.Open(platform::FindMediaFolder(platform::Media::Pictures),
                 {"Image Files(*.png;*.tga;*.jpg;*.jpeg;*.bmp;*.dds) ", "*.png;*.tga;*.jpg;*.jpeg;*.bmp;*.dds"}, result,
                 parent_);
}

} // namespace kivo::toolkit
