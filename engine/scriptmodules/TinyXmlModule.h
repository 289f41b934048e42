#pragma once

namespace kivo::python {

// _tinyxml: XML documents for scripts, by the names of the TinyXML library. Nodes only come to a document, none leaves
// it, so that an element is good for as long as a script holds it.
void CreateTinyXmlModule();

} // namespace kivo::python
