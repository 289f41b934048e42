#pragma once

namespace kivo::python {

// Creates the module _tinyxml: XML documents for scripts, with the names of the TinyXML library. Nodes are only added
// to a document, never removed, so an element stays valid as long as a script holds it.
void CreateTinyXmlModule();

} // namespace kivo::python
