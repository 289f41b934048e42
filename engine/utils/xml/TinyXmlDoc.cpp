#include "engine/utils/xml/TinyXmlDoc.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/framework/Path.h"
#include "engine/utils/xml/DiagnosticList.h"
#include "engine/utils/xml/TextXmlTree.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/utils/xml/XmlPath.h"

#include <memory>

namespace kivo::utils {

namespace {

TiXmlElement *FindChildElement(TiXmlElement *parent, std::string_view name) {
    TiXmlElement *child = parent->FirstChildElement();
    while (child && child->ValueStr() != name) child = child->NextSiblingElement();
    return child;
}

TiXmlAttribute *FindAttribute(TiXmlElement *element, std::string_view name) {
    TiXmlAttribute *attribute = element->FirstAttribute();
    while (attribute && attribute->NameTStr() != name) attribute = attribute->Next();
    return attribute;
}

// The text of an element is its first child, if that is a text node.
TiXmlText *FindText(TiXmlElement *element) {
    TiXmlNode *child = element->FirstChild();
    return child ? child->ToText() : nullptr;
}

// Never destroyed, because documents in static objects may live longer.
common::ObjectPool<TinyXmlDoc> &Handles() {
    static auto &handles = *new common::ObjectPool<TinyXmlDoc>;
    return handles;
}

// The user data of an element or attribute contains its marks.
uint32_t GetMarks(const TiXmlBase &part) { return uint32_t(reinterpret_cast<uintptr_t>(part.GetUserData())); }
// Only writes marks that are new; otherwise reading would be 25 % slower.
void AddMarks(TiXmlBase &part, uint32_t marks) {
    const uint32_t old = GetMarks(part);
    if (marks & ~old) part.SetUserData(reinterpret_cast<void *>(uintptr_t(old | marks)));
}

XmlValue GetText(TiXmlElement &element) {
    const TiXmlText *text = FindText(&element);
    return text ? XmlValue(text->ValueStr()) : XmlValue();
}

// `twin` is the same element in a tree with row numbers, or null.
void Collect(TiXmlElement &element, TiXmlElement *twin, DiagnosticList &out) {
    const std::string &name = element.ValueStr();
    const auto setRow = [&](const TiXmlBase *part) { out.SetRow(part ? part->Row() : 0); };
    setRow(twin);
    out.AddValue(name, GetMarks(element), GetText(element));
    for (const TiXmlAttribute *attribute = element.FirstAttribute(); attribute; attribute = attribute->Next()) {
        if (twin) setRow(FindAttribute(twin, attribute->NameTStr()));
        out.AddAttribute(name, attribute->NameTStr(), GetMarks(*attribute), XmlValue(attribute->ValueStr()));
    }
    TiXmlElement *next = twin ? twin->FirstChildElement() : nullptr;
    for (TiXmlElement *child = element.FirstChildElement(); child; child = child->NextSiblingElement()) {
        const bool isEmpty = child->NoChildren() && !child->FirstAttribute();
        setRow(next);
        if (out.EnterChild(child->ValueStr(), GetMarks(*child), isEmpty)) Collect(*child, next, out);
        if (next) next = next->NextSiblingElement();
    }
}

// Finds the same element in another tree of the same text. Null for elements that a reader has added, which come last
// among their siblings.
TiXmlElement *FindTwin(const TiXmlElement &element, TiXmlDocument &document) {
    const TiXmlElement *parent = element.Parent()->ToElement();
    if (!parent) return document.RootElement();
    TiXmlElement *twin = FindTwin(*parent, document);
    if (twin) twin = twin->FirstChildElement();
    for (auto *before = parent->FirstChildElement(); twin && before != &element; before = before->NextSiblingElement())
        twin = twin->NextSiblingElement();
    return twin;
}

bool IsInside(const TiXmlNode *node, const TiXmlNode *ancestor) {
    while (node && node != ancestor) node = node->Parent();
    return node != nullptr;
}

} // namespace

struct TinyXmlDoc::Tree {
    TextXmlTree document;
    TinyXmlDoc *handles = nullptr;
    bool hasRemoved = false; // the elements no longer match the text

    // The last children that were requested by position. They make a loop over all children fast. Reset when elements
    // are added or removed.
    struct {
        const TiXmlElement *parent = nullptr;
        int count = -1; // not known
        int index = 0;
        TiXmlElement *child = nullptr;
    } children;

    void SelectChildren(TiXmlElement *parent) {
        if (children.parent != parent) children = {parent, -1, 0, parent->FirstChildElement()};
    }

    TiXmlElement *FindChild(TiXmlElement *parent, int index) {
        SelectChildren(parent);
        if (index < 0) return nullptr;
        if (index < children.index) children.index = 0, children.child = parent->FirstChildElement();
        for (; children.child && children.index < index; ++children.index) {
            children.child = children.child->NextSiblingElement();
        }
        return children.child;
    }

    int CountChildren(TiXmlElement *parent) {
        SelectChildren(parent);
        if (children.count >= 0) return children.count;
        children.count = 0;
        for (auto *child = parent->FirstChildElement(); child; child = child->NextSiblingElement()) ++children.count;
        return children.count;
    }

    void Append(TiXmlNode *parent, TiXmlNode *child) {
        children = {};
        parent->LinkEndChild(child);
    }

    // Removes a node. Handles to elements inside it lose their element.
    void Remove(TiXmlNode *node) {
        children = {};
        hasRemoved = true;
        for (TinyXmlDoc *handle = handles; handle; handle = handle->next_) {
            if (IsInside(handle->element_, node)) handle->element_ = nullptr;
        }
        node->Parent()->RemoveChild(node);
    }
};

IXmlDoc *TinyXmlDoc::Make() { return Handles().Alloc(); }
void TinyXmlDoc::Release() { Handles().Free(this); }

TinyXmlDoc::TinyXmlDoc(Tree *tree, TiXmlElement *element) : IXmlDoc(false) { Join(tree, element); }

void TinyXmlDoc::Join(Tree *tree, TiXmlElement *element) {
    tree_ = tree;
    element_ = element;
    next_ = tree->handles;
    if (next_) next_->previous_ = this;
    tree->handles = this;
}

void TinyXmlDoc::Leave() {
    if (!tree_) return;
    (previous_ ? previous_->next_ : tree_->handles) = next_;
    if (next_) next_->previous_ = previous_;
    if (!tree_->handles) delete tree_;
    tree_ = nullptr;
    element_ = nullptr;
    previous_ = next_ = nullptr;
}

bool TinyXmlDoc::LoadFromMemory(std::string_view text, std::string_view path) {
    auto tree = std::make_unique<Tree>();
    TextXmlTree &document = tree->document;
    const bool parsed = document.ParseText(text);
    Leave(); // only now, because the text may belong to the old document
    if (!parsed) {
        common::LogError("TinyXml parse error : %s row %d col %d%s%.*s", document.ErrorDesc(), document.ErrorRow(),
                         document.ErrorCol(), path.empty() ? "" : " in ", int(path.size()), path.data());
        return false;
    }
    Join(tree.release(), document.RootElement());
    return true;
}

bool TinyXmlDoc::CreateRoot(std::string_view name) {
    Leave();
    auto tree = std::make_unique<Tree>();
    TiXmlElement *root = name.empty() ? nullptr : new TiXmlElement(std::string(name));
    if (root) tree->document.LinkEndChild(root);
    Join(tree.release(), root);
    return true;
}

bool TinyXmlDoc::SaveFile(const std::string &path) const {
    if (!tree_) return false;
    const std::string text = GetXmlText();
    return common::WriteWholeFile(framework::Path(path).ToString(), text.data(), text.size());
}

std::string TinyXmlDoc::GetXmlText() const {
    TiXmlPrinter printer;
    printer.SetIndent("\t");
    printer.SetLineBreak("\r\n");
    if (tree_) tree_->document.Accept(&printer);
    return printer.Str();
}

TiXmlElement *TinyXmlDoc::Find(const XmlLocation &location) const {
    TiXmlElement *element = FollowXmlPath<TiXmlElement *>(element_, location.path, nullptr,
                                                          [](TiXmlElement *parent, std::string_view name) {
                                                              AddMarks(*parent, kKnown);
                                                              TiXmlElement *child = FindChildElement(parent, name);
                                                              if (child) AddMarks(*child, kKnown);
                                                              return child;
                                                          });
    if (!element || location.child == XmlLocation::kElement) return element;
    AddMarks(*element, kKnown);
    return tree_->FindChild(element, location.child);
}

XmlDoc TinyXmlDoc::MakeHandle(TiXmlElement *element) const {
    if (!element) return {};
    AddMarks(*element, kReached);
    return XmlDoc(Handles().Alloc(tree_, element));
}

XmlDoc TinyXmlDoc::GetChild(std::string_view path, int index) const { return MakeHandle(Find({path, index})); }

XmlDoc TinyXmlDoc::FindChild(std::string_view path) const { return MakeHandle(Find({path})); }

int TinyXmlDoc::GetChildCount(std::string_view path) const {
    TiXmlElement *parent = Find({path});
    if (!parent) return 0;
    AddMarks(*parent, kKnown);
    return tree_->CountChildren(parent);
}

XmlDoc TinyXmlDoc::AddChild(std::string_view name) {
    if (!element_) return {};
    auto *child = new TiXmlElement(std::string(name));
    tree_->Append(element_, child);
    return MakeHandle(child);
}

bool TinyXmlDoc::RemoveChild(std::string_view path) {
    TiXmlElement *child = path.empty() ? nullptr : Find({path});
    if (child) tree_->Remove(child);
    return child != nullptr;
}

void TinyXmlDoc::Clear() {
    while (element_ && element_->FirstChild()) tree_->Remove(element_->FirstChild());
}

bool TinyXmlDoc::CopyChildrenFrom(const IXmlDoc *other) {
    const auto *source = dynamic_cast<const TinyXmlDoc *>(other);
    if (!source || !element_ || element_->FirstChild()) return false;
    const TiXmlNode *child = source->element_ ? source->element_->FirstChild() : nullptr;
    for (; child; child = child->NextSibling()) tree_->Append(element_, child->Clone());
    return true;
}

bool TinyXmlDoc::AttributesDiffer(const IXmlDoc *other) const {
    const auto *second = dynamic_cast<const TinyXmlDoc *>(other);
    if (!second) return true;
    const TiXmlAttribute *a = element_ ? element_->FirstAttribute() : nullptr;
    const TiXmlAttribute *b = second->element_ ? second->element_->FirstAttribute() : nullptr;
    for (; a && b; a = a->Next(), b = b->Next()) {
        if (a->NameTStr() != b->NameTStr() || a->ValueStr() != b->ValueStr()) return true;
    }
    return a || b;
}

XmlValue TinyXmlDoc::FindValue(const XmlLocation &location) const {
    TiXmlElement *element = Find(location);
    if (!element) return {};
    AddMarks(*element, kKnown);
    if (!location.name) return GetText(*element);
    TiXmlAttribute *attribute = FindAttribute(element, *location.name);
    if (!attribute) return {};
    AddMarks(*attribute, kKnown);
    return XmlValue(attribute->ValueStr());
}

void TinyXmlDoc::Mark(const XmlLocation &location, uint32_t marks) const {
    TiXmlElement *element = Find(location);
    TiXmlBase *part = element;
    if (element && location.name) part = FindAttribute(element, *location.name);
    if (part) AddMarks(*part, marks);
}

void TinyXmlDoc::CollectDiagnostics(DiagnosticList &out) const {
    if (!element_) return;
    const bool hasRows = out.wantsRows && !tree_->hasRemoved;
    const std::unique_ptr<TextXmlTree> rows = hasRows ? tree_->document.ParseRows() : nullptr;
    Collect(*element_, rows ? FindTwin(*element_, *rows) : nullptr, out);
}

bool TinyXmlDoc::WriteText(const XmlLocation &location, std::string_view text) {
    TiXmlElement *element = Find(location);
    if (!element) return false;
    if (location.name) {
        element->SetAttribute(std::string(*location.name), std::string(text));
        AddMarks(*FindAttribute(element, *location.name), kKnown); // set by code, so it is not a mistake in the file
        return true;
    }
    TiXmlText *old = FindText(element);
    if (old) old->SetValue(std::string(text));
    return old != nullptr;
}

std::string_view TinyXmlDoc::FindName(const XmlLocation &location) const {
    const TiXmlElement *element = Find(location);
    return element ? std::string_view(element->ValueStr()) : std::string_view();
}

bool TinyXmlDoc::Rename(const XmlLocation &location, std::string_view name) {
    TiXmlElement *element = Find(location);
    if (element) element->SetValue(std::string(name));
    return element != nullptr;
}

} // namespace kivo::utils
