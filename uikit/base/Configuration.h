#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/Value.h"

namespace cocos2d {

// Capabilities of the graphics device, and settings that the UI and the game read by key. The capabilities are 0 or
// false until gatherGPUInfo() has run. Main thread only.
class Configuration : public Ref {
public:
    static Configuration *getInstance();
    static void destroyInstance();

    // Queries the current renderer. The director calls this when it gets its view.
    void gatherGPUInfo();

    int getMaxTextureSize() const { return _maxTextureSize; }
    int getMaxSamplesAllowed() const { return _maxSamplesAllowed; }
    bool supportsPVRTC() const { return _supportsPVRTC; }
    bool supportsETC() const { return _supportsETC1; }
    bool supportsS3TC() const { return _supportsS3TC; }
    bool supportsR8() const { return _supportsR8; }
    bool supportsL8() const { return _supportsL8; }
    bool supportsNPOT() const { return _supportsNPOT; }
    // The render interface has neither extensions nor vertex arrays.
    bool checkForGLExtension(const std::string & /*name*/) const { return false; }
    bool supportsShareableVAO() const { return false; }

    int getMaxSupportDirLightInShader() const { return _maxDirLightInShader; }
    int getMaxSupportPointLightInShader() const { return _maxPointLightInShader; }
    int getMaxSupportSpotLightInShader() const { return _maxSpotLightInShader; }

    Value getValue(const std::string &key, const Value &defaultValue = Value::Null) const;
    void setValue(const std::string &key, const Value &value) { _values[key] = value; }
    const ValueMap &getValues() const { return _values; }
    // Adds the keys from "data" of a property list, except those that exist already. Its "metadata" must contain
    // "format" 1. New settings of the director are applied immediately.
    void loadConfigFile(const std::string &filename);
    // All keys and values as text, one per line.
    std::string getInfo() const;

private:
    Configuration();

    int _maxTextureSize = 0;
    int _maxSamplesAllowed = 0;
    bool _supportsPVRTC = false;
    bool _supportsETC1 = false;
    bool _supportsS3TC = false;
    bool _supportsR8 = false;
    bool _supportsL8 = false;
    bool _supportsNPOT = false;
    int _maxDirLightInShader = 1;
    int _maxPointLightInShader = 1;
    int _maxSpotLightInShader = 1;
    ValueMap _values;
};

} // namespace cocos2d
