#pragma once

#include "engine/utils/xml/BXmlDecoder.h"
#include "engine/utils/xml/IXmlDoc.h"

#include <memory>

namespace kivo::utils {

// A handle to a node of a binary document. All handles to a document share its decoder.
class BinaryXmlDoc final : public IXmlDoc {
public:
    using Node = bxml::BXmlDecoder::Node;

    BinaryXmlDoc() : IXmlDoc(true) {}
    BinaryXmlDoc(const std::shared_ptr<bxml::BXmlDecoder> &decoder, const Node *node)
        : IXmlDoc(true), decoder_(decoder), node_(node) {}
    ~BinaryXmlDoc() override { BinaryXmlDoc::Clear(); }
    // Creates a handle in a pool. Null if there is not enough memory.
    static IXmlDoc *Make();
    void Release() override;

    bool LoadFromMemory(std::string_view bytes, std::string_view path) override;
    bool SaveFile(const std::string &path) const override;
    XmlDoc GetChild(std::string_view path, int index) const override;
    XmlDoc FindChild(std::string_view path) const override;
    int GetChildCount(std::string_view path) const override;
    void Clear() override;
    void CollectDiagnostics(DiagnosticList &out) const override;

private:
    XmlValue FindValue(const XmlLocation &location) const override;
    void Mark(const XmlLocation &location, uint32_t marks) const override;
    std::string_view FindName(const XmlLocation &element) const override;

    const Node *Find(const XmlLocation &location) const;
    XmlDoc MakeHandle(const Node *node) const;

    std::shared_ptr<bxml::BXmlDecoder> decoder_;
    const Node *node_ = nullptr;
};

} // namespace kivo::utils
