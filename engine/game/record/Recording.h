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

// Base class of the recorder and the replayer. Handles the configuration, files that replace others, and the resources
// that the game reads. After InstallFileHook, the object must exist until the process ends.
class Recording : public IEventRecorder, private IFileListener {
public:
    uint32_t GetVersion() const override { return header_.version; }
    // Call before Open. Without it, a recording has no configuration.
    void SetConfig(utils::XmlDoc *config, const char *fileName) override;
    const char *GetReplacedPath(const char *path) const override;
    void SetReplacedPath(const char *path, const char *replacement) override;
    void InstallFileHook() override;
    bool IsDumping() const override { return false; }
    bool IsRecordDebug() const override { return isRecordDebug_; }

protected:
    // The hash of a file's content: 0 if the file does not exist, empty if it is not read as a whole.
    using ContentHash = std::optional<uint32_t>;
    // Called on any thread.
    virtual void OnResourceOpened(const std::string &path, const IFile *file) = 0;
    static int32_t GetKey(const std::string &path) { return int32_t(common::HashString(path.c_str())); }
    static ContentHash HashContent(const IFile *file);

    // Replaces each file that the configuration names in an element "configfiles", or in a child of one. With
    // `useNamed`, the configuration may also name the replacement. Otherwise it is the file's temporary name:
    // "a/b_temp.xml" for "a/b.xml".
    void ReplaceConfigFiles(bool useNamed);
    static std::string GetTemporaryName(const std::string &path);

    RecordFileHeader header_;
    utils::XmlDoc config_;
    std::string configName_;
    struct ReplacedFile {
        std::string name; // as it was given
        std::string path; // the same, however the path is written
        std::string replacement;
    };
    std::vector<ReplacedFile> replacedFiles_;
    bool isRecordDebug_ = false;

private:
    const ReplacedFile *FindReplaced(const std::string &path) const;
    void OnFileOpened(std::string_view path, const IFile *file) override;
};

} // namespace kivo::game
