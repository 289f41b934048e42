#pragma once

#include <memory>
#include <string>

namespace kivo::fx {

struct ShaderSource;

// Finds and reads included files, shader files, and define templates for the effect library.
class IncludeOpener {
public:
    virtual ~IncludeOpener() = default;

    // Finds the path for `name`, as written in the file `current`. For includes in the found file, this path becomes
    // `current`. Returns false if the file does not exist.
    virtual bool Locate(const std::string &current, const std::string &name, std::string &path) = 0;
    // Reads the whole file. If that fails, returns false and does not change `text`.
    virtual bool Open(const std::string &path, std::string &text) = 0;
};

// Removes the byte order mark that some editors write before UTF-8 text. Compilers would treat it as part of the first
// line.
void RemoveByteOrderMark(std::string &text);

// Reads a shader file of an effect. If it does not exist, logs an error and returns false.
bool ReadShaderFile(IncludeOpener &opener, const std::string &effect, ShaderSource &source);

// Reads files from disk. Includes are relative to the folder of the file that contains them.
class DefaultIncludeOpener : public IncludeOpener {
public:
    // Used if no other opener is given.
    static std::shared_ptr<DefaultIncludeOpener> Instance();

    bool Locate(const std::string &current, const std::string &name, std::string &path) override;
    bool Open(const std::string &path, std::string &text) override;
};

} // namespace kivo::fx
