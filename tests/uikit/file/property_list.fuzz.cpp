#include "tests/support/Fuzz.h"
#include "uikit/file/PropertyList.h"

std::vector<std::string> FuzzSeeds() {
    return {
        R"(<?xml version="1.0"?><!DOCTYPE plist><plist version="1.0"><dict><key>frames</key><dict>
        <key>a.png</key><dict><key>frame</key><string>{{0,0},{4,4}}</string><key>rotated</key><true/></dict></dict>
        <key>n</key><integer>-2147483648</integer><key>r</key><real>1e38</real></dict></plist>)",
        "<array><array><array><false/><data>QQ==</data><string>&#x4e2d;<![CDATA[<]]></string></array></array></array>"};
}

void FuzzOne(std::span<const uint8_t> input) {
    const cocos2d::Value value =
        cocos2d::parsePropertyList({reinterpret_cast<const char *>(input.data()), input.size()}, "fuzz");
    value.getDescription();
    for (const auto &[key, item] : value.asValueMap()) item.asInt(), item.asFloat();
}
