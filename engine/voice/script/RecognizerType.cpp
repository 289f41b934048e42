#include "engine/voice/script/RecognizerType.h"

#include "engine/game/loop/CallbackEvents.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Services.h"
#include "engine/voice/speech/RecognizeAsyncData.h"

namespace kivo::voice {

using namespace python;

namespace {

struct Recognizer {
    IVoiceRecognizer &Require() const {
        if (!native) Raise(PyExc_RuntimeError, "Invalid Voice Recognizer");
        return *native;
    }

    IVoiceRecognizer *native = nullptr;
};

// Calls callback(id, code, message, texts) with the result of the task.
class PyRecognizeCallback final : public PyCallback {
public:
    PyRecognizeCallback(PyObject *callable, const RecognizeAsyncData &task)
        : PyCallback(callable, nullptr), task_(task) {}

    void Invoke() const {
        CheckRaised([this] {
            const auto &[code, message, results] = task_.GetResult();
            const Ref texts = results.empty() ? Ref::Share(Py_None) : TupleOf(results);
            PyCallback::Invoke(MakeTuple(task_.sequence, code, message, texts).Get());
        });
    }

private:
    const RecognizeAsyncData &task_;
};

bool Initialize(Recognizer &self, const char *token, const char *userId) {
    return self.Require().Initialize(token, userId);
}

int Recognize(Recognizer &self, const char *path, const char *format, int rate, int option, const char *language,
              PyObject *callback) {
    const IVoiceRecognizer &recognizer = self.Require();
    game::IGame &game = Service<game::IGame>::Get();
    Require(common::g_interfaces.asyncLoader);
    auto &task = *new RecognizeAsyncData(recognizer, {path, rate, option, language, format});
    game.RegisterEvent(new common::AsyncEvent(task, PyRecognizeCallback(callback, task)));
    task.StartLoad();
    return task.sequence;
}

template <const char *(IVoiceRecognizer::*getter)() const>
const char *GetText(Recognizer &self) {
    return self.native ? (self.native->*getter)() : nullptr;
}

void SetUserId(Recognizer &self, const Arg<const char *, "user id must be string!", &PyExc_ValueError> &userId) {
    if (self.native) self.native->SetUserId(userId.value);
}

bool IsInit(Recognizer &self) { return self.native && self.native->IsInit(); }

std::optional<int> GetTimeLimit(Recognizer &self) {
    return self.native ? std::optional(self.native->GetTimeLimit()) : std::nullopt;
}

const char *ToText(Recognizer &self) { return self.native ? self.native->GetName() : "Invalid Voice Recognizer"; }

constexpr Methods<Recognizer> kMethods = {
    Method<Initialize>("initialize", "initialize(token, user_id) -> bool\n"
                                     "Sets your account at the service, and returns True. Call it before recognize."),
    Method<Recognize>(
        "recognize",
        "recognize(path, format, rate, option, language, callback) -> id\n"
        "Recognizes the speech in a sound file, and then calls callback(id, code, message, texts). A code of 0 is "
        "success, and -1 a failure of the client. texts is a tuple, or None. The path starts at the game's folder. The "
        "language is \"chinese\", \"english\", or \"cantonese\". option has no effect."),
};
constexpr Attributes<Recognizer> kAttributes = {
    ReadOnly<GetText<&IVoiceRecognizer::GetName>>("name", "str, read-only: \"ostrel\" or \"baidu\"."),
    ReadOnly<GetText<&IVoiceRecognizer::GetToken>>("token", "str, read-only: The token of initialize."),
    Property<GetText<&IVoiceRecognizer::GetUserId>, SetUserId>(
        "user_id", nullptr, "str: The user id of initialize. The next request uses a new one."),
    ReadOnly<IsInit>("is_init", "bool, read-only: Always False."),
    ReadOnly<GetTimeLimit>("time_limits",
                           "int, read-only: The longest recording that the service accepts, in milliseconds."),
};

} // namespace

bool RegisterRecognizerType(PyObject *module) {
    if (g_type<Recognizer>) return AddType(module, g_type<Recognizer>); // the library has been loaded before
    return AddType<Recognizer>(module,
                               {.name = "voice.recognizer",
                                .doc = "A speech service. Ask voice.get_recognizer for one; do not call the type.",
                                .methods = kMethods,
                                .attributes = kAttributes,
                                .text = Repr<ToText>});
}

Ref WrapRecognizer(IVoiceRecognizer &recognizer) {
    Ref object = Instance<Recognizer>::New();
    Instance<Recognizer>::Of(object.Get()).native = &recognizer;
    return object;
}

void DetachRecognizer(PyObject *object) { Instance<Recognizer>::Of(object).native = nullptr; }

} // namespace kivo::voice
