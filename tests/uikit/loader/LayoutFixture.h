#pragma once

#include "tests/support/uikit/LayoutFiles.h"
#include "tests/support/uikit/WidgetFixture.h"
#include "uikit/loader/CSLoader.h"

namespace cocos2d::ui {

// "ui/all.json" is a layout with every class and field. The files that it needs are in the same folder, and only there.
class LayoutFixture : public WidgetFixture {
protected:
    LayoutFixture() {
        for (const std::string name : {"square.png", "dot.png"}) {
            folder.Write("ui/" + name, folder.Read(name));
            std::filesystem::remove(name);
        }
        folder.Write("ui/sheet.plist", kivo::tests::SheetFile{"square.png", {{"frame", "{{0,0},{3,2}}"}}}.Bytes());
        folder.Write("ui/sparks.plist", "<plist><dict><key>maxParticles</key><integer>5</integer></dict></plist>");
        folder.Write("ui/nested.json", R"({"nodeTree": {"classname": "Widget", "name": "own", "x": 1, "y": 2}})");
        folder.Write("ui/all.json", kivo::tests::kLayoutWithEverything);
    }
    ~LayoutFixture() override {
        CSLoader::setIsLoadTexture(true);
        CSLoader::setLoadTextureLimit(0.01f, 15);
    }

    // The extension chooses the format, text or binary.
    void writeLayout(const std::string &name, const std::string &json) {
        folder.Write(name, name.ends_with(".csb") ? kivo::tests::CompiledLayout(json) : json);
    }
    void writeTree(const std::string &name, const std::string &root) {
        writeLayout(name, R"({"nodeTree": )" + root + "}");
    }

    // Searches all descendants. Returns null if there is none with this name and class.
    template <class T = Node>
    static T *find(const Node *root, std::string_view name) {
        for (Node *child : root->getChildren())
            if (T *found = child->getName() == name ? dynamic_cast<T *>(child) : find<T>(child, name)) return found;
        return nullptr;
    }
};

} // namespace cocos2d::ui
