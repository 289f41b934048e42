#pragma once

#include "engine/utils/xml/IXmlDoc.h"

class TiXmlElement;

namespace kivo::utils {

// A handle to an element of a text document. The tree exists as long as a handle to it does. If the element is removed,
// its handles have no element anymore.
class TinyXmlDoc final : public IXmlDoc {
public:
    struct Tree;

    TinyXmlDoc() : IXmlDoc(false) {}
    TinyXmlDoc(Tree *tree, TiXmlElement *element);
    ~TinyXmlDoc() override { Leave(); }
    // Creates a handle in a pool. Null if there is not enough memory.
    static IXmlDoc *Make();
    void Release() override;

    bool LoadFromMemory(std::string_view bytes, std::string_view path) override;
    bool Parse(std::string_view text) override { return LoadFromMemory(text, {}); }
    bool CreateRoot(std::string_view name) override;
    bool SaveFile(const std::string &path) const override;
    std::string GetXmlText() const override;

    XmlDoc GetChild(std::string_view path, int index) const override;
    XmlDoc FindChild(std::string_view path) const override;
    int GetChildCount(std::string_view path) const override;
    XmlDoc AddChild(std::string_view name) override;
    bool RemoveChild(std::string_view path) override;
    void Clear() override;
    bool CopyChildrenFrom(const IXmlDoc *other) override;
    bool AttributesDiffer(const IXmlDoc *other) const override;
    void CollectDiagnostics(DiagnosticList &out) const override;

private:
    XmlValue FindValue(const XmlLocation &location) const override;
    void Mark(const XmlLocation &location, uint32_t marks) const override;
    bool WriteText(const XmlLocation &location, std::string_view text) override;
    std::string_view FindName(const XmlLocation &element) const override;
    bool Rename(const XmlLocation &element, std::string_view name) override;

    void Join(Tree *tree, TiXmlElement *element);
    void Leave();
    TiXmlElement *Find(const XmlLocation &location) const;
    XmlDoc MakeHandle(TiXmlElement *element) const;

    Tree *tree_ = nullptr;
    TiXmlElement *element_ = nullptr;
    // All handles to a tree are linked.
    TinyXmlDoc *previous_ = nullptr, *next_ = nullptr;
};

} // namespace kivo::utils
