#pragma once

#include "engine/utils/curves/PlayClock.h"

#include <memory>
#include <optional>
#include <span>
#include <string>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world2d {

class SpaceNode2D;

// Scripts use the same numbers. They may also set others, which loop and cannot be saved.
enum class CycleType : int32_t { None, Loop, TurnBack };

// A word in a file that stands for some bits.
struct FlagWord {
    const char *word;
    int32_t bits;
};

// Base class of tracks and color effects. It has everything except the keys: the clock, the node that is changed, and
// the common part of the file. Reference-counted: its creator has the first reference, and a node another one.
class Animation2D {
public:
    // How the two differ in files and messages.
    struct Format {
        const char *element;
        const char *noun;
        const char *wrongElement; // the error message
    };

    void AddRef() { ++references_; }
    void Release() {
        if (--references_ == 0) delete this;
    }

    // Null while it is not attached.
    SpaceNode2D *GetNode() const { return node_; }
    // Called in each logic frame while it is attached. `frameTime` is that of FrameTimeControl. Hot path.
    virtual void Update(double frameTime) = 0;
    // How often it has reached its end. This counts one frame before the clock would pass the last key.
    uint32_t GetEndCount() const { return endCount_; }

    // Errors are logged. If the file is missing or has no such element, loading changes nothing. Any other element
    // removes the keys. If saving fails, nothing is written.
    bool LoadFromFile(const char *path);
    bool LoadFromString(const char *text);
    bool SaveToFile(const char *path) const;
    std::optional<std::string> SaveToString() const;

    CycleType cycleType = CycleType::None;
    int32_t attachType; // bits: which properties of the object it changes
    bool isPlaying = true;

protected:
    Animation2D(const char *name, int32_t attachAll);
    // Copies the settings, but not the state.
    Animation2D(const Animation2D &other);
    virtual ~Animation2D() = default;

    bool IsRunning() const { return isPlaying && clock_.IsPlaying(); }
    void RestartClock(float firstTime, float lastTime);
    // Returns true if another loop has begun.
    bool Advance(double frameTime) { return !clock_.StepWithinRange(frameTime) && AdvanceNearEnd(); }

    virtual const Format &GetFormat() const = 0;
    virtual void DropKeys() = 0;
    virtual void ReadKeys(const utils::XmlDoc &element) = 0;
    virtual void WriteKeys(const utils::XmlDoc &element) const = 0;
    virtual void ReadFlags(const utils::XmlDoc &element) = 0;
    virtual void WriteFlags(const utils::XmlDoc &element) const = 0;
    static int32_t ReadFlagWords(const utils::XmlDoc &element, const char *attribute, std::span<const FlagWord> words,
                                 const char *fallback = "");
    static std::string FlagsToText(std::span<const FlagWord> words, int32_t flags);

    utils::PlayClock clock_;

private:
    friend class SpaceNode2D;

    bool LoadFromDoc(const utils::XmlDoc &element, const char *path);
    bool SaveToDoc(const utils::XmlDoc &element) const;
    bool AdvanceNearEnd();
    void CountEnds(bool hasWrapped, bool isAtEnd);

    SpaceNode2D *node_ = nullptr;
    Animation2D *next_ = nullptr; // next one of the same node
    uint32_t endCount_ = 0;
    bool isEndCounted_ = false; // whether the end of the current loop, or of the current direction, is counted
    int32_t references_ = 1;
    const std::unique_ptr<const std::string> name_; // may be null
};

} // namespace kivo::world2d
