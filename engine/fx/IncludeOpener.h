#pragma once

#include <memory>
#include <string>

namespace kivo::fx {

struct ShaderSource;

// How the effect library finds and reads included files, shader files and define templates.
class IncludeOpener {
public:
    virtual ~IncludeOpener() = default;

    // Turns `name`, as written in the file `current`, into the path to open. That path is `current` for what the found
    // file includes. False: not found.
    virtual bool Locate(const std::string &current, const std::string &name, std::string &path) = 0;
    // Reads the whole file. False, with `text` unchanged, when it can't be read.
    virtual bool Open(const std::string &path, std::string &text) = 0;
};

// Takes away what some editors put before UTF-8 text: compilers take it for a symbol of the first line.
void RemoveByteOrderMark(std::string &text);

// Reads the shader file that an effect names. False, with an error in the log, when there is none.
bool ReadShaderFile(IncludeOpener &opener, const std::string &effect, ShaderSource &source);

// Works on real files: an include lies relative to the folder of the file that names it.
class DefaultIncludeOpener : public IncludeOpener {
public:
    // The opener of whoever is given none.
    static std::shared_ptr<DefaultIncludeOpener> Instance();

    bool Locate(const std::string &current, const std::string &name, std::string &path) override;
    bool Open(const std::string &path, std::string &text) override;
};

} // namespace kivo::fx
