#include "engine/scriptmodules/TinyXmlModule.h"

#include "engine/script/Module.h"

#include <tinyxml.h>

namespace kivo::python {

namespace {

struct Element {
    Ref document; // keeps the node
    TiXmlElement *node = nullptr;
};

Ref MakeElement(const Ref &document, TiXmlElement *node) {
    return node ? Instance<Element>::Make({document, node}) : Ref::Share(Py_None);
}

using Name = Opt<const char *>;

bool LoadFile(TiXmlDocument &self, const char *path) { return self.LoadFile(path); }
bool SaveFile(const TiXmlDocument &self, const char *path) { return self.SaveFile(path); }
bool Parse(TiXmlDocument &self, const char *text) {
    self.Parse(text);
    return !self.Error();
}
const char *GetError(const TiXmlDocument &self) { return self.ErrorDesc(); }
std::string PrintDocument(const TiXmlDocument &self) {
    TiXmlPrinter printer;
    self.Accept(&printer);
    return printer.Str();
}
Ref GetRoot(PyObject *self) { return MakeElement(Ref::Share(self), Instance<TiXmlDocument>::Of(self).RootElement()); }
Ref AddRoot(PyObject *self, const char *name) {
    TiXmlNode *node = Instance<TiXmlDocument>::Of(self).LinkEndChild(new TiXmlElement(name));
    return MakeElement(Ref::Share(self), node->ToElement());
}

// Loading into a document would end the elements that scripts hold.
void RefuseSecond(const TiXmlDocument &self) {
    if (!self.NoChildren()) Raise(PyExc_RuntimeError, "The document has been loaded");
}
template <auto load>
bool LoadOnce(TiXmlDocument &self, const char *text) {
    RefuseSecond(self);
    return load(self, text);
}

constexpr Methods<TiXmlDocument> kDocumentMethods = {
    Method<LoadOnce<LoadFile>>("LoadFile", "LoadFile(path) -> bool"),
    Method<SaveFile>("SaveFile", "SaveFile(path) -> bool"),
    Method<LoadOnce<Parse>>("Parse", "Parse(text) -> bool"),
    Method<GetError>("ErrorDesc", "ErrorDesc() -> str"),
    Method<GetRoot>("RootElement", "RootElement() -> TiXmlElement or None"),
    Method<AddRoot>("AddElement", "AddElement(name) -> TiXmlElement"),
};

const char *GetValue(const Element &self) { return self.node->Value(); }
const char *GetText(const Element &self) { return self.node->GetText(); }
void AddText(Element &self, const char *text) { self.node->LinkEndChild(new TiXmlText(text)); }
const char *GetAttribute(const Element &self, const char *name) { return self.node->Attribute(name); }
void SetAttribute(Element &self, const char *name, const char *value) { self.node->SetAttribute(name, value); }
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
    return MakeElement(self.document, self.node->LinkEndChild(new TiXmlElement(name))->ToElement());
}

constexpr Methods<Element> kElementMethods = {
    Method<GetValue>("Value", "Value() -> str, the element's name"),
    Method<GetText>("GetText", "GetText() -> str or None"),
    Method<AddText>("AddText", "AddText(text)"),
    Method<GetAttribute>("Attribute", "Attribute(name) -> str or None"),
    Method<SetAttribute>("SetAttribute", "SetAttribute(name, value)"),
    Method<GetAttributes>("Attributes", "Attributes() -> [(name, value)]"),
    Method<GetFirstChild>("FirstChildElement", "FirstChildElement(name = any) -> TiXmlElement or None"),
    Method<GetNextSibling>("NextSiblingElement", "NextSiblingElement(name = any) -> TiXmlElement or None"),
    Method<AddElement>("AddElement", "AddElement(name) -> TiXmlElement"),
};

} // namespace

void CreateTinyXmlModule() {
    PyObject *module = CreateModule({.name = "_tinyxml"});
    AddType<TiXmlDocument>(module, {.name = "_tinyxml.TiXmlDocument",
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
