/*
 * Records how the program was started and runs its message loop between two listener calls. Both
 * constructors with parameters delegate to the default one, which makes the new object current.
 */
#include "engine/toolkit/KivoApp.h"

namespace kivo::toolkit {

namespace {

KivoApp *s_current = nullptr;

std::vector<std::string> SplitAtSpaces(std::string_view text) {
    std::vector<std::string> pieces;
    for (size_t begin = 0; begin < text.size();) {
        // After the last space, find returns npos and min cuts it to the text's length. "a  b"
        // gives "a" and "b", because empty pieces are skipped.
        size_t end = std::min(text.find(' ', begin), text.size());
        if (end > begin) pieces.emplace_back(text.substr(begin, end - begin));
        begin = end + 1;
    }
    return pieces;
}

} // namespace

KivoApp::KivoApp() { s_current = this; }

KivoApp::KivoApp(std::string_view commandLine) : KivoApp() {
    commandLine_ = commandLine;
    arguments_ = SplitAtSpaces(commandLine);
}

KivoApp::KivoApp(int argumentCount, const char *const *arguments) : KivoApp() {
    if (argumentCount > 1) arguments_.assign(arguments + 1, arguments + argumentCount);
}

KivoApp::~KivoApp() { s_current = nullptr; }

KivoApp *KivoApp::GetCurrent() { return s_current; }

int KivoApp::Run() {
    // A nested call, for example from OnCreate, stops here and notifies nobody.
    if (running_) return -1;
    running_ = true;
    if (listener_) listener_->OnCreate(*this);
    int exitCode = RunMessageLoop();
    running_ = false;
    if (listener_) listener_->OnDestroy(*this);
    return exitCode;
}

} // namespace kivo::toolkit
