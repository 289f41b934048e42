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

// Scripts know the numbers, and may store others: those loop, and cannot be saved.
enum class CycleType : int32_t { None, Loop, TurnBack };

// How a file says that bits are set.
struct FlagWord {
    const char *word;
    int32_t bits;
};

// What tracks and colour effects share, but for their keys: a clock, a node to work on, and the frame of their file. It
// begins with one reference, its maker's; a node holds one.
class Animation2D {
public:
    // What tells the two apart in files and messages.
    struct Format {
        const char *element;
        const char *noun;
        const char *wrongElement; // the error line
    };

    void AddRef() { ++references_; }
    void Release() {
        if (--references_ == 0) delete this;
    }

    // Null while it is not attached.
    SpaceNode2D *GetNode() const { return node_; }
    // One logic frame of FrameTimeControl's length, while it is attached. Hot.
    virtual void Update(double frameTime) = 0;
    // How often it has come to an end. That is one frame before its clock would pass the last key.
    uint32_t GetEndCount() const { return endCount_; }

    // What fails is logged. A file that is missing or has no such element changes nothing; any other element leaves it
    // without keys. Saving writes nothing when it fails.
    bool LoadFromFile(const char *path);
    bool LoadFromString(const char *text);
    bool SaveToFile(const char *path) const;
    std::optional<std::string> SaveToString() const;

    CycleType cycleType = CycleType::None;
    int32_t attachType; // bits: what of the object it changes
    bool isPlaying = true;

protected:
    Animation2D(const char *name, int32_t attachAll);
    // With the other's settings, but not its state.
    Animation2D(const Animation2D &other);
    virtual ~Animation2D() = default;

    bool IsRunning() const { return isPlaying && clock_.IsPlaying(); }
    void RestartClock(float firstTime, float lastTime);
    // True when it has begun another loop.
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
    Animation2D *next_ = nullptr; // on that node
    uint32_t endCount_ = 0;
    bool isEndCounted_ = false; // that of the loop, or of the way to or fro, in which it is
    int32_t references_ = 1;
    const std::unique_ptr<const std::string> name_; // may be null
};

} // namespace kivo::world2d
