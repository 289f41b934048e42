#include "engine/ruvomini/RuvoMini.h"

#include "engine/common/log/LogPrint.h"
#include "engine/ruvolaunch/Installed.h"
#include "engine/ruvolaunch/RuvoLib.h"
#include "platform/Files.h"

namespace kivo::ruvomini {

namespace {

using namespace ruvolaunch;

class RuvoMini final : public IRuvoMini {
public:
    void Start() override {
        const std::string client = platform::ProgramPath();
        if (client.empty()) return common::LogError("Failed to get module file name.");
        const std::string program = RuvoLibFolderOf(client) + "ruvomini/RuvoMini";
        if (!RuvoLibPathExists(program)) return common::LogError("Can't find RuvoMini.exe");
        if (const int result = RuvoLibStartRuvoMini(program.c_str(), "vlmhd"))
            common::LogError("StartRuvoMini failed %d", result);
    }

    void Close() override { RuvoLibCloseRuvoMini(); }

    std::string Control(const char *json, int context) override {
        if (const int result = RuvoLibControlMini(json, context)) common::LogError("ControlRuvo failed %d", result);
        return {};
    }

    std::string GetMessage() override {
        std::string text;
        int code;
        return RuvoLibGetMiniJson(text, code) >= 1 ? text : "";
    }

    void SetSpeaker() override {}
    void SetAudience() override {}
};

} // namespace

IRuvoMini &GetRuvoMini() {
    static RuvoMini mini;
    return mini;
}

} // namespace kivo::ruvomini
