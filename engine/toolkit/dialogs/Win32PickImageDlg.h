#pragma once

#include "engine/toolkit/IDialogs.h"
#include "engine/toolkit/dialogs/PickedImage.h"
#include "platform/Worker.h"
#include "platform/dialog/FileDialog.h"

namespace kivo::toolkit {

// Lets the user choose an image. A worker thread writes two copies of it to res/picked_image in the current folder, and
// then the parent gets WindowMessage::ImagePicked. Do not read the result between Start and that message. If no image
// could be loaded, the paths are those of the previous choice. Main thread only.
class Win32PickImageDlg final : public IPickImageDlg {
public:
    bool HasParent() const override { return parent_; }
    bool SetParentWindow(int parentWindow) override { return !parent_ && (parent_ = parentWindow); }
    void SetOptions(const PickImageOptions *options) override;
    void SetSizes(int smallWidth, int smallHeight, int bigWidth, int bigHeight) override;
    void Start() override;
    int GetStatus() const override { return int(result_.status); }
    std::string GetSmallPath() const override { return result_.smallPath; }
    std::string GetBigPath() const override { return result_.bigPath; }

private:
    platform::WindowHandle parent_ = 0;
    platform::dialog::FileDialog dialog_;
    PickRequest request_;
    PickResult result_;
    platform::Worker worker_; // last member, so that it ends first
};

} // namespace kivo::toolkit
