#include "engine/scriptmodules/TinyXmlModule.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "engine/script/Module.h"
#include "engine/utils/xml/TextXmlTree.h"

namespace kivo::python {

template <>
inline constexpr bool kAnyThread<utils::TextXmlTree> = true;

namespace {

using Document = utils::TextXmlTree;

// Largest depth of a tree, because the library prints and destroys trees recursively.
constexpr int kMaxDepth = 500;

struct Element : AnyThread {
    void VisitScripts(Visitor &visit) { visit.Show(document.Get()); }

    Ref document; // keeps the node
    TiXmlElement *node = nullptr;
};

Ref MakeElement(const Ref &document, TiXmlElement *node) {
    return node ? Instance<Element>::Make({{}, document, node}) : Ref::Share(Py_None);
}

using Name = Opt<const char *>;

bool LoadFile(Document &self, const char *path) {
    std::string text;
    if (!common::ReadWholeFile(path, text)) {
        self.SetError(TiXmlBase::TIXML_ERROR_OPENING_FILE, nullptr, nullptr, TIXML_ENCODING_UNKNOWN);
        return false;
    }
    sys::ReplaceAll(text, "\r\n", "\n");
    return self.ParseText(text);
}
bool SaveFile(const Document &self, const char *path) {
    char *text = nullptr;
    size_t size = 0;
    std::FILE *memory = open_memstream(&text, &size);
    if (!memory) return false;
    const bool isPrinted = self.TiXmlDocument::SaveFile(memory);
    const bool isSaved =
        std::fclose(memory) == 0 && isPrinted && common::WriteWholeFile(framework::Path(path).ToString(), text, size);
    std::free(text);
    return isSaved;
}
bool Parse(Document &self, const char *text) { return self.ParseText(text); }
const char *GetError(const Document &self) { return self.ErrorDesc(); }
std::string PrintDocument(const Document &self) {
    TiXmlPrinter printer;
    self.Accept(&printer);
    return printer.Str();
}
Ref GetRoot(PyObject *self) { return MakeElement(Ref::Share(self), Instance<Document>::Of(self).RootElement()); }
Ref AddRoot(PyObject *self, const char *name) {
    TiXmlNode *node = Instance<Document>::Of(self).LinkEndChild(new TiXmlElement(name));
    return MakeElement(Ref::Share(self), node->ToElement());
}

// Loading another file into a document would destroy the elements that scripts hold.
void RefuseSecondLoad(const Document &self) {
    if (!self.NoChildren()) Raise(PyExc_RuntimeError, "The document has been loaded");
}
template <auto load>
bool LoadOnce(Document &self, const char *text) {
    RefuseSecondLoad(self);
    return load(self, text);
}

constexpr Methods<Document> kDocumentMethods = {
    Method<LoadOnce<LoadFile>>(
        "LoadFile", "LoadFile(path) -> bool\n"
                    "Reads a file. The path starts at the game's folder. Returns False if this fails: ErrorDesc() says "
                    "why. Raises RuntimeError if the document is not empty, which is also possible after a failure."),
    Method<SaveFile>("SaveFile",
                     "SaveFile(path) -> bool\n"
                     "Writes the document to a file. The path starts at the game's folder. Creates missing folders."),
    Method<LoadOnce<Parse>>("Parse",
                            "Parse(text) -> bool\n"
                            "Reads a string. Returns False if this fails: ErrorDesc() says why. Raises RuntimeError if "
                            "the document is not empty, which is also possible after a failure."),
    Method<GetError>("ErrorDesc", "ErrorDesc() -> str\n"
                                  "Returns why the document could not be read, or an empty string."),
    Method<GetRoot>("RootElement", "RootElement() -> TiXmlElement or None\n"
                                   "Returns the first outermost element."),
    Method<AddRoot>("AddElement", "AddElement(name) -> TiXmlElement\n"
                                  "Adds an outermost element at the end."),
};

const char *GetValue(const Element &self) { return self.node->Value(); }
const char *GetText(const Element &self) { return self.node->GetText(); }
void AddText(Element &self, const char *text) { self.node->LinkEndChild(new TiXmlText(text)); }
const char *GetAttribute(const Element &self, const char *name) { return self.node->Attribute(name); }
void SetAttribute(Element &self, const char *name, const char *value) {
    // After an attribute without a name, the library would abort the process when another attribute is added.
    if (!*name) Raise(PyExc_ValueError, "An attribute needs a name");
    size_t count = 0;
    for (const TiXmlAttribute *a = self.node->FirstAttribute(); a; a = a->Next()) ++count;
    if (count >= Document::kMaxAttributes && !self.node->Attribute(name))
        Raise(PyExc_RuntimeError, "The element has too many attributes");
    self.node->SetAttribute(name, value);
}
Ref GetAttributes(const Element &self) {
    Ref list = Checked(PyList_New(0));
    for (const TiXmlAttribute *a = self.node->FirstAttribute(); a; a = a->Next())
        Checked(PyList_Append(list.Get(), MakeTuple(a->Name(), a->Value()).Get()));
    return list;
}
Ref GetFirstChild(const Element &self, Name name) {
    return MakeElement(self.document, name ? self.node->FirstChildElement(name) : self.node->FirstChildElement());
}
Ref GetNextSibling(const Element &self, Name name) {
    return MakeElement(self.document, name ? self.node->NextSiblingElement(name) : self.node->NextSiblingElement());
}
Ref AddElement(const Element &self, const char *name) {
    int depth = 0;
    for (const TiXmlNode *node = self.node; node; node = node->Parent()) ++depth;
    if (depth > kMaxDepth) Raise(PyExc_RuntimeError, "Elements are nested too deep");
    return MakeElement(self.document, self.node->LinkEndChild(new TiXmlElement(name))->ToElement());
}

constexpr Methods<Element> kElementMethods = {
    Method<GetValue>("Value", "Value() -> str\n"
                              "Returns the name of the element."),
    Method<GetText>("GetText", "GetText() -> str or None\n"
                               "Returns the text at the start of the element, before any other element."),
    Method<AddText>("AddText", "AddText(text)\n"
                               "Adds a text at the end of the element."),
    Method<GetAttribute>("Attribute", "Attribute(name) -> str or None\n"
                                      "Returns the value of an attribute, or None if there is no such attribute."),
    Method<SetAttribute>("SetAttribute", "SetAttribute(name, value)\n"
                                         "Sets or adds an attribute. The value is a string."),
    Method<GetAttributes>("Attributes", "Attributes() -> [(name, value)]\n"
                                        "Returns all attributes."),
    Method<GetFirstChild>("FirstChildElement",
                          "FirstChildElement(name = any) -> TiXmlElement or None\n"
                          "Returns the first element in this one, or the first one with this name."),
    Method<GetNextSibling>("NextSiblingElement",
                           "NextSiblingElement(name = any) -> TiXmlElement or None\n"
                           "Returns the next element after this one, or the next one with this name."),
    Method<AddElement>("AddElement", "AddElement(name) -> TiXmlElement\n"
                                     "Adds an element at the end of this one."),
};

} // namespace

void CreateTinyXmlModule() {
    PyObject *module = CreateModule({.name = "_tinyxml"});
    AddType<Document>(module, {.name = "_tinyxml.TiXmlDocument",
                               .doc = "TiXmlDocument()",
                               .methods = kDocumentMethods,
                               .text = Repr<PrintDocument>,
                               .isSubclassable = false});
    AddType<Element>(module, {.name = "_tinyxml.TiXmlElement",
                              .methods = kElementMethods,
                              .refusal = {&PyExc_TypeError, "Elements come from their document"},
                              .text = Repr<GetValue>,
                              .isSubclassable = false});
}

} // namespace kivo::python

extern "C" [[gnu::visibility("default")]] void init_tinyxml() { kivo::python::CreateTinyXmlModule(); }
