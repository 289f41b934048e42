#pragma once

#include "engine/game/record/RecordFile.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/utils/xml/XmlDoc.h"

#include <map>

namespace kivo::game {

// What the recorder and the replayer have in common: the configuration, and which files stand in for others.
class Recording : public IEventRecorder {
public:
    uint32_t GetVersion() const override { return header_.version; }
    // Before Open; without it a recording holds no configuration.
    void SetConfig(utils::XmlDoc *config, const char *fileName) override;
    const char *GetReplacedPath(const char *path) const override;
    void SetReplacedPath(const char *path, const char *replacement) override { replacedPaths_[path] = replacement; }
    void InstallFileHook() override {} // the file systems tell nobody what they open
    bool IsDumping() const override { return false; }
    bool IsRecordDebug() const override { return isRecordDebug_; }

protected:
    // For each entry of the configuration's section "configfiles". Where it names no replacement, or none is wanted,
    // the file's temporary name is it: "a/b_temp.xml" for "a/b.xml".
    void ReplaceConfigFiles(bool useNamed);
    static std::string GetTemporaryName(const std::string &path);

    RecordFileHeader header_;
    utils::XmlDoc config_;
    std::string configName_;
    std::map<std::string, std::string, std::less<>> replacedPaths_;
    bool isRecordDebug_ = false;
};

} // namespace kivo::game
