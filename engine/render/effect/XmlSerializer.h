#pragma once

#include "engine/render/effect/ISerializer.h"
#include "engine/utils/xml/XmlDoc.h"

#include <optional>
#include <vector>

namespace kivo::render {

// Writes XML as text.
class XmlSerializer : public ISerializer {
public:
    void BeginWrite(std::string_view rootName) override;
    bool Open(std::string_view bytes) override;
    bool OpenFile(const std::string &machinePath) override;
    void Attach(const utils::XmlDoc &element) override;
    void Close() override;
    bool SaveFile(const std::string &machinePath) override;
    std::string_view GetData() override;

    bool HasChild(std::string_view name) const override;
    void EnterChild(std::string_view name) override;
    bool EnterChildAt(int32_t index) override;
    void LeaveChild() override;
    int32_t GetChildCount() const override;
    std::string GetChildName(int32_t index) const override;

    bool HasAttribute(std::string_view name) const override;
    void WriteText(std::string_view name, std::string_view text) override;
    std::string ReadText(std::string_view name) const override;
    void WriteScalar(ParamValueType type, std::string_view name, uint32_t value) override;
    void ReadScalar(ParamValueType type, std::string_view name, uint32_t &value) const override;
    void WriteValue(ParamValueType type, std::string_view name, std::span<const float> values) override;
    void ReadValue(ParamValueType type, std::string_view name, std::span<float> values) const override;
    void Reject(std::string_view name) const override { Current()->Reject({}, name); }
    void Skip() const override { Current()->Skip({}); }

    const utils::XmlDoc &GetRoot() const { return path_.front(); }

private:
    const utils::XmlDoc &Current() const { return path_.back(); }

    std::vector<utils::XmlDoc> path_{1}; // the root, and each element that has been entered
    bool opened_ = false;                // the document was read, not created
    std::string text_;
};

// The same text, compressed. Little-endian:
//
//   offset  size
//        0     4  "ZXML"
//        4     4  length of the text
//        8     4  n
//       12     n  the text as a zlib stream
//
// GetData returns only the stream. The text is compressed once: what is written after that does not get into the
// output.
class XmlZLibSerializer final : public XmlSerializer {
public:
    bool Open(std::string_view bytes) override;
    void Close() override;
    bool SaveFile(const std::string &machinePath) override;
    std::string_view GetData() override;

private:
    std::optional<std::string> packed_;
    uint32_t textSize_ = 0;
};

// Null if there is no such kind.
std::unique_ptr<ISerializer> CreateSerializer(SerializerKind kind);

} // namespace kivo::render
