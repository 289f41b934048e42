#include "tests/engine/python/Host.h"
#include "tests/support/TempFolder.h"

using namespace kivo::tests;

TEST(TinyXmlModule, ReadsAndWritesDocuments) {
    TempFolder folder;
    folder.Write("ui.xml", "<ui scale=\"2\"><button id=\"a\">Play</button><label/><button id=\"b\"/></ui>");
    ASSERT_EQ(Execute("from _tinyxml import *\nd = TiXmlDocument()\nloaded = d.LoadFile('ui.xml')\n"
                      "root = d.RootElement()\nfirst = root.FirstChildElement()"),
              "");
    ExpectResults({
        {"loaded, root, root.Attributes(), first.GetText(), first.Attribute('none')",
         "(True, ui, [('scale', '2')], 'Play', None)"},
        {"first.NextSiblingElement('button').Attribute('id')", "'b'"},
        {"first.NextSiblingElement(), root.NextSiblingElement()", "(label, None)"},
        {"d.Parse('<other/>')", "RuntimeError: The document has been loaded"},
        {"TiXmlDocument().RootElement(), TiXmlDocument().Parse('<open>')", "(None, False)"},
        {"type(root)()", "TypeError: Elements come from their document"},
        {"type(root).__new__(type(root))", "TypeError: Elements come from their document"},
    });
    // An element keeps a reference to its document.
    EXPECT_EQ(Execute("made = TiXmlDocument().AddElement('made')\nmade.SetAttribute('k', '<v>')\n"
                      "made.AddElement('child').AddText('text')\n"
                      "d.RootElement().AddElement('new')\nsaved = d.SaveFile('out.xml')"),
              "");
    EXPECT_EQ(Evaluate("made.Attribute('k'), made.FirstChildElement().GetText(), saved"), "('<v>', 'text', True)");
    EXPECT_NE(folder.Read("out.xml").find("<new />"), std::string::npos);
}

TEST(TinyXmlModule, RefusesTooDeepOrLargeDocuments) {
    ASSERT_EQ(Execute("from _tinyxml import *"), "");
    ExpectResults({
        {"TiXmlDocument().LoadFile('.')", "False"},
        {"TiXmlDocument().Parse('<a>' * 100000)", "False"},
        {"[TiXmlDocument().Parse('<a %s/>' % ' '.join('a%d=\"=\"' % i for i in range(n))) for n in (3000, 30000)]",
         "[True, False]"},
        {"reduce(lambda e, i: e.AddElement('a'), range(300000), TiXmlDocument().AddElement('a'))",
         "RuntimeError: Elements are nested too deep"},
        {"TiXmlDocument().AddElement('a').SetAttribute('', 'v')", "ValueError: An attribute needs a name"},
    });
}
