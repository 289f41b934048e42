/*
 * Calls two functions of a message library that is bound at run time. If a function is not found,
 * control gives 0 and fetch gives no messages.
 */
#include "engine/kvruvolive/MsgSdk.h"

#include "engine/common/Json.h"
#include "engine/kvruvolive/RuvoLiveLog.h"
#include "platform/Library.h"

namespace kivo::ruvolive {

template <class Function>
static Function *Bind(const char *name) {
    // A static in a template exists once for each Function type, so control and fetch keep
    // separate handles.
    static platform::Library library = nullptr;
    if (!library) library = platform::LoadLibrary("RuvoMsgSdk.dll");
    return reinterpret_cast<Function *>(platform::FindSymbol(library, name));
}

int MsgSdkControl(const char *message, int context) {
    auto *control = Bind<int(const char *message, int context)>("control");
    return control ? control(message, context) : 0;
}

std::vector<std::string> MsgSdkFetch() {
    auto *fetch = Bind<int(char *buffer, int size)>("fetch");
    // A call without a buffer only asks for the length. For a length of 10, the buffer gets 11
    // bytes, fetch may fill 10, and the last byte is set to zero again to end the text for the
    // parser.
    const int length = fetch ? fetch(nullptr, 0) : 0;
    if (length < 1) return {};
    std::string text(size_t(length) + 1, '\0');
    fetch(text.data(), length);
    text.back() = '\0';
    const common::Json messages = common::JsonParse(text);
    if (!messages) LogErrorText("FetchMsg Parse Error %s", text.c_str());
    return common::JsonGetStrings(messages.get());
}

} // namespace kivo::ruvolive
