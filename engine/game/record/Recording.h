#pragma once

#include "engine/common/Hash.h"
#include "engine/game/IFileSystem.h"
#include "engine/game/record/RecordFile.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/utils/xml/XmlDoc.h"

#include <optional>
#include <string>
#include <vector>

namespace kivo::game {

// What the recorder and the replayer have in common: the configuration, which files stand in for others, and what the
// run reads of its resources. Once they hear of those they live until the process ends.
class Recording : public IEventRecorder, private IFileListener {
public:
    uint32_t GetVersion() const override { return header_.version; }
    // Before Open; without it a recording holds no configuration.
    void SetConfig(utils::XmlDoc *config, const char *fileName) override;
    const char *GetReplacedPath(const char *path) const override;
    void SetReplacedPath(const char *path, const char *replacement) override;
    void InstallFileHook() override;
    bool IsDumping() const override { return false; }
    bool IsRecordDebug() const override { return isRecordDebug_; }

protected:
    // The hash of what a file holds: 0 for one that is not there, none for one that is not read as a whole.
    using ContentHash = std::optional<uint32_t>;
    // From any thread.
    virtual void OnResourceOpened(const std::string &path, const IFile *file) = 0;
    static int32_t GetKey(const std::string &path) { return int32_t(common::HashString(path.c_str())); }
    static ContentHash HashContent(const IFile *file);

    // For each file that the configuration names in an element "configfiles" or in a child of one. Where it names no
    // replacement, or none is wanted, the file's temporary name is it: "a/b_temp.xml" for "a/b.xml".
    void ReplaceConfigFiles(bool useNamed);
    static std::string GetTemporaryName(const std::string &path);

    RecordFileHeader header_;
    utils::XmlDoc config_;
    std::string configName_;
    struct ReplacedFile {
        std::string name; // as it was given
        std::string path; // the same for every way to write it
        std::string replacement;
    };
    std::vector<ReplacedFile> replacedFiles_;
    bool isRecordDebug_ = false;

private:
    const ReplacedFile *FindReplaced(const std::string &path) const;
    void OnFileOpened(std::string_view path, const IFile *file) override;
};

} // namespace kivo::game
