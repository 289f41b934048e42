/*
 * Assembles the pipeline's XML from nested lists: Text writes the targets first, then the stages
 * in order, each with its commands through ToText. Values are inserted as they are, without
 * escaping, so an id or a technique must not contain a single quote.
 */
#pragma once

#include <string>
#include <vector>

namespace kivo::tests {

// Writes the file of the post-process pipeline. The members `attributes` are XML text.
struct PipelineFile {
    static constexpr const char *kPath = "common/pipeline/pipeline.xml";
    static constexpr const char *kInput = "[StageInput]", *kOutput = "[StageOutput]", *kDepth = "[SceneDepthTexture]";

    struct Target {
        std::string id;
        // A value given here replaces the default as a whole, so the scale has to be repeated if
        // it is still wanted.
        std::string attributes = "scale='1'";
    };
    struct Command {
        std::string technique;
        // The position in the list is the sampler's number: {kInput, kDepth} binds the stage's
        // input to sampler 0 and the depth to sampler 1. An empty list binds nothing.
        std::vector<std::string> sources = {kInput}; // one for each sampler
        std::string target = kOutput;
        std::string kind = "DrawQuadVP";
        std::string attributes;
    };
    struct Stage {
        std::string id;
        std::vector<Command> commands;
        std::string className = "Base";
        std::string attributes;
        // Inserted unchanged, so it has to be complete elements.
        std::string children; // XML, written before the commands
    };

    std::vector<Target> targets;
    std::vector<Stage> stages;
    std::string attributes;

    std::string Text() const {
        std::string text = "<Pipeline " + attributes + "><Setup>";
        for (const Target &target : targets) text += "<Target id='" + target.id + "' " + target.attributes + "/>";
        text += "</Setup><CommandQueue>";
        for (const Stage &stage : stages) {
            text += "<Stage id='" + stage.id + "' class='" + stage.className + "' " + stage.attributes + ">";
            text += stage.children;
            for (const Command &command : stage.commands) text += ToText(command);
            text += "</Stage>";
        }
        return text + "</CommandQueue></Pipeline>";
    }

private:
    static std::string ToText(const Command &command) {
        std::string text = "<Command command='" + command.kind + "' target='" + command.target + "' technique='" +
                           command.technique + "' " + command.attributes + "><Textures>";
        for (size_t sampler = 0; sampler < command.sources.size(); ++sampler)
            text += "<Texture sampler='" + std::to_string(sampler) + "' source='" + command.sources[sampler] + "'/>";
        return text + "</Textures></Command>";
    }
};

} // namespace kivo::tests
