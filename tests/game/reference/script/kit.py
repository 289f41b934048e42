"""What members of the UI, of animation graphs, and of taggeddict do. Their help texts do not explain this.

A key is "Class.member", "Class", or "function". If several modules have a class with this name, it begins with the
module. A key with a wildcard is for all members of the UI that have no key of their own. If several match, the longest
one counts. For a getter without a key, the text of its setter is used.
"""

MODULES = "cc", "ccext", "ccs", "ccui"
NOTE = ("An argument of a type such as `TextHAlignment` is one of the constants `cc.TEXTHALIGNMENT_...`, which are "
        "numbers. No argument can be `None`.")

TEXTS = {
    # Functions of cc
    "captureScreen": "Has no effect, and never calls the function. Use render.save_screen_to_file.",
    "setLogLevel":
        "Sets the lowest level of messages from the UI that are logged: 0 for all, 30 for warnings and errors, or 40 "
        "for errors.",
    # Base classes and actions
    "Ref.getReferenceCount": "Returns how many references keep the object alive.",
    "Ref.release": "Releases a reference of retain(). Raises an exception if there is none.",
    "Ref.retain": "Keeps the object alive until release(), even without a parent.",
    "Action": "An action exists while a node runs it. To keep it longer, call retain().",
    "Action.clone": "Returns a copy that is not running.",
    "Action.getTarget": "Returns the node that runs the action, or None.",
    "Action.isDone": "Returns whether the action has reached its end.",
    "Action.setTag":
        "Sets the number by which Node.getActionByTag finds the action. At first it is -1, which finds nothing.",
    "ActionManager.addAction": "Starts an action on a node, like Node.runAction().",
    "ActionManager.getActionByTag": "Returns the action of the node that has this tag, or None.",
    "ActionManager.getNumberOfRunningActionsInTarget": "Returns how many actions the node runs.",
    "ActionManager.removeAction": "Stops an action.",
    "ActionManager.removeAllActions": "Stops the actions of all nodes.",
    "ActionManager.removeAllActionsFromTarget": "Stops all actions of a node.",
    "Animate.create":
        "Shows the frames of an animation on a sprite, which keeps the last one. Has no effect on other nodes.",
    "Animate.getAnimation": "Returns the animation that the action shows.",
    "Animation.createWithSpriteFrames":
        "Creates an animation of sprite frames. The number is the time of each frame in seconds.",
    "Animation.getDelayPerUnit": "Returns the time of each frame in seconds.",
    "Animation.getDuration": "Returns the time of all frames together in seconds.",
    "Animation.getFrames": "Returns the frames in the order in which they are shown.",
    "CallFunc.create": "Calls a function without arguments, usually within a sequence.",
    "DelayTime.create": "Waits for this time in seconds.",
    "EaseIn.create":
        "Runs an action that starts slowly. The number is the strength: higher numbers are slower at first, and 1 has "
        "no effect.",
    "EaseInOut.create": "Runs an action that starts and ends slowly. The number is the strength, as for EaseIn.",
    "EaseOut.create": "Runs an action that ends slowly. The number is the strength, as for EaseIn.",
    "EaseRateAction.getRate": "Returns the strength. Numbers of 0 or less have become 1.",
    "FadeIn.create": "Changes the opacity to 255 within this time in seconds.",
    "FadeOut.create": "Changes the opacity to 0 within this time in seconds.",
    "FadeTo.create": "Changes the opacity to a value from 0 to 255. The first number is the time in seconds.",
    "FiniteTimeAction.getDuration": "Returns the length in seconds, including all parts and repetitions.",
    "Hide.create": "Hides a node.",
    "MoveBy.create":
        "Moves a node by a distance in points. The number is the time in seconds. Several such actions add up.",
    "MoveTo.create": "Moves a node to a position in its parent. The number is the time in seconds.",
    "ProgressTo.create":
        "Changes the percentage of a ProgressTimer. The numbers are the time in seconds and the new percentage.",
    "RemoveSelf.create": "Removes a node from its parent, usually at the end of a sequence.",
    "Repeat.create": "Runs an action this number of times.",
    "RepeatForever.create": "Runs an action again and again. It cannot be part of another action.",
    "RotateBy.create": "Turns a node clockwise by an angle in degrees. The first number is the time in seconds.",
    "RotateTo.create":
        "Turns a node to an angle in degrees, in the shorter direction. The first number is the time in seconds.",
    "ScaleBy.create":
        "Multiplies the scale of a node by one factor, or by one for each axis. The first number is the time in "
        "seconds.",
    "ScaleTo.create":
        "Changes the scale of a node to one factor, or to one for each axis. The first number is the time in seconds.",
    "Scheduler.isScheduled": "Returns whether the node has a timer with this name.",
    "Scheduler.schedule": "Starts a timer for a node, like Node.schedule().",
    "Scheduler.setTimeScale": "Sets the speed of all actions and timers. 1 is normal, and 0 stops them.",
    "Scheduler.unschedule": "Ends the timer of the node that has this name.",
    "Scheduler.unscheduleAllForTarget": "Ends all timers of a node.",
    "Scheduler.update": "Advances all actions and timers by this time in seconds, in addition to the normal time.",
    "Sequence.create": "Runs actions one after the other.",
    "Show.create": "Shows a node.",
    "Spawn.create": "Runs actions at the same time.",
    "TintTo.create":
        "Changes the color of a node, given as a color or as three numbers from 0 to 255. The first number is the time "
        "in seconds.",
    # The director and the view
    "Configuration.checkForGLExtension": "Always returns False.",
    "Configuration.getInfo": "Returns all keys and values as text, one per line.",
    "Configuration.getMaxSamplesAllowed":
        "Returns the highest number of samples for antialiasing on this graphics device.",
    "Configuration.getMaxSupportDirLightInShader": "Returns a number from the settings file. The UI does not use it.",
    "Configuration.getMaxSupportPointLightInShader": "Returns a number from the settings file. The UI does not use it.",
    "Configuration.getMaxSupportSpotLightInShader": "Returns a number from the settings file. The UI does not use it.",
    "Configuration.getMaxTextureSize":
        "Returns the largest width and height of a texture on this graphics device, in pixels.",
    "Configuration.getValue": "Returns the value of a key. If there is none, returns the second argument.",
    "Configuration.loadConfigFile": "Reads settings from a property list. Keys that already have a value keep it.",
    "Configuration.setValue": "Stores a number, string, list, or dict under a key for your own use.",
    "Configuration.supportsETC": "Returns whether the graphics device has ETC1 textures.",
    "Configuration.supportsL8": "Returns whether the graphics device has textures with 8 bits of gray.",
    "Configuration.supportsNPOT": "Always returns True, because textures can have any width and height.",
    "Configuration.supportsPVRTC": "Returns whether the graphics device has PVRTC textures.",
    "Configuration.supportsR8": "Returns whether the graphics device has textures with 8 bits of red.",
    "Configuration.supportsS3TC": "Returns whether the graphics device has DXT textures.",
    "Configuration.supportsShareableVAO": "Always returns False.",
    "Director.convertToGL":
        "Converts a point that counts from the top left of the window, as Touch.getLocationInView() returns it, to one "
        "that counts from the bottom left.",
    "Director.convertToUI":
        "Converts a point that counts from the bottom left of the window to one that counts from the top left.",
    "Director.doRender":
        "Draws the UI immediately. The engine does this in every frame, and draws over the result of your call.",
    "Director.drawScene":
        "Draws the scene immediately, once for each camera. The engine draws over the result in the same frame.",
    "Director.endToLua":
        "Resets the whole UI at the beginning of the next frame: scenes, listeners, textures, search paths, and the "
        "design size.",
    "Director.getActionManager": "Returns the only ActionManager.",
    "Director.getDeltaTime":
        "Returns by how many seconds the UI advanced in its last update, before Scheduler.setTimeScale().",
    "Director.getEventDispatcher": "Returns the only EventDispatcher.",
    "Director.getMatrix": "Returns the top matrix of a stack, which is a cc.MATRIX_STACK_TYPE_ constant.",
    "Director.getNotificationNode": "Returns the node of setNotificationNode(), or None.",
    "Director.getOpenGLView": "Returns the view, which contains the size of the window.",
    "Director.getRunningScene":
        "Returns the scene that is shown, or None. A new scene is shown from the next frame on.",
    "Director.getScheduler": "Returns the only Scheduler.",
    "Director.getTextureCache": "Returns the textures that are loaded.",
    "Director.getTotalFrames": "Returns how often the UI has been drawn.",
    "Director.getVisibleOrigin": "Returns the bottom left corner of the area of getVisibleSize().",
    "Director.getVisibleSize":
        "Returns the size in points. With cc.RESOLUTIONPOLICY_NO_BORDER, this is only the middle part that has the "
        "shape of the window.",
    "Director.getWinSize": "Returns the size of the UI in points.",
    "Director.getWinSizeInPixels":
        "Returns getWinSize() multiplied by the content scale factor. For the pixels of the window, use "
        "GLView.getFrameSize().",
    "Director.getZEye": "Returns the distance in points between the viewer and the UI, as set by setProjection(1).",
    "Director.insertMergeSpritePath":
        "Lets the image with this full path share a texture with others, if MergeSprite is on in the settings.",
    "Director.isPaused": "Returns whether pause() has stopped the time of the UI.",
    "Director.loadIdentityMatrix": "Replaces the top matrix of a stack by one that changes nothing.",
    "Director.loadMatrix": "Replaces the top matrix of a stack.",
    "Director.multiplyMatrix": "Multiplies the top matrix of a stack by another one, which is applied first.",
    "Director.pause": "Stops all actions and timers. Scenes are still drawn, and can be switched.",
    "Director.popMatrix": "Removes the top matrix of a stack, except the last one.",
    "Director.popScene":
        "Ends the top scene, and shows the one below. If it is the last one, this resets the whole UI.",
    "Director.popToSceneStackLevel": "Ends scenes until this number is left. 0 resets the whole UI.",
    "Director.purgeCachedData":
        "Releases textures, sprite frames, and fonts that nothing uses, and forgets where files have been found.",
    "Director.pushMatrix": "Adds a copy of the top matrix to a stack.",
    "Director.pushScene": "Shows a scene over the current one, which continues after popScene().",
    "Director.replaceScene": "Ends the current scene, and shows another one.",
    "Director.restart": "Has no effect.",
    "Director.resume": "Continues the actions and timers after pause().",
    "Director.runWithScene": "Shows the first scene. Later, it does the same as pushScene().",
    "Director.setAlphaBlending": "Has no visible effect, because each node sets its own blending.",
    "Director.setAnimationInterval":
        "Sets by how many seconds the time in shaders advances per frame. At first this is 1/60. Does not change the "
        "frame rate.",
    "Director.setClearColor": "Has no effect, because the UI does not clear the window.",
    "Director.setContentScaleFactor":
        "Sets how many pixels of an image make one point, for nodes that are created from now on. At first this is 1.",
    "Director.setDepthTest": "Has no effect.",
    "Director.setGLDefaultValues": "Sets the projection again, and the default states for drawing.",
    "Director.setNextDeltaTimeZero": "If True, the next update of the UI takes no time.",
    "Director.setNotificationNode": "Shows a node above every scene. To remove it, pass an empty Node.",
    "Director.setProjection":
        "Sets how depth looks in the UI: 0 flat, 1 in perspective, or 2 as you set it with loadMatrix().",
    "Director.setViewport": "Lets the UI fill the window. The engine does this in every frame.",
    "Director.startAnimation": "Lets the next update of the UI take no time.",
    "Director.stopAnimation": "Has no effect.",
    "Director.updateLogic":
        "Updates the UI immediately: shows a new scene, and destroys nodes without a parent. The engine does this in "
        "every frame.",
    "GLView.getDesignResolutionSize": "Returns the size of the UI in points.",
    "GLView.getFrameSize": "Returns the size of the window in pixels.",
    "GLView.getResolutionPolicy": "Returns the policy of setDesignResolutionSize().",
    "GLView.getScaleX":
        "Returns how many pixels wide a point is according to the resolution policy. With SHOW_ALL and NO_BORDER, the "
        "UI is stretched instead.",
    "GLView.getScaleY": "Returns how many pixels high a point is. See getScaleX().",
    "GLView.getViewName": "Returns the name of the view, \"ZidarUZ\".",
    "GLView.getViewPortRect": "Returns the area of the UI in pixels according to getScaleX() and getScaleY().",
    "GLView.getVisibleOrigin": "Returns the bottom left corner of the area of getVisibleSize().",
    "GLView.getVisibleRect": "Returns the area of getVisibleOrigin() and getVisibleSize().",
    "GLView.getVisibleSize": "Returns the same as Director.getVisibleSize().",
    "GLView.setDesignResolutionSize":
        "Sets the width and height of the UI in points, and how they adapt to the window: a cc.RESOLUTIONPOLICY_ "
        "constant. (0, 0, 0) gives one point per pixel.",
    # Cameras and scenes
    "Camera": "Cameras only have an effect in Director.drawScene().",
    "Camera.create": "Creates a camera that shows the same as the normal UI, moved by the position of the camera.",
    "Camera.createOrthographic":
        "Creates a camera without perspective. The arguments are the width and height that it shows in points, and the "
        "nearest and farthest distance.",
    "Camera.createPerspective":
        "Creates a camera with perspective. The arguments are the vertical angle in degrees, width / height, and the "
        "nearest and farthest distance.",
    "Camera.getCameraFlag": "Returns the flag of setCameraFlag().",
    "Camera.getProjectionMatrix": "Returns the matrix from the space of the camera to the screen.",
    "Camera.getViewMatrix": "Returns the matrix from the scene to the space of the camera.",
    "Camera.getViewProjectionMatrix": "Returns the matrix from the scene to the screen.",
    "Camera.getVisitingCamera": "Returns the camera that is drawing at the moment, or None.",
    "Camera.setCameraFlag":
        "Sets which nodes the camera shows: those whose camera mask contains this cc.CAMERAFLAG_ constant.",
    "Layer.create": "Creates an empty node with the size of the window.",
    "LayerColor.create":
        "Creates a colored rectangle with the size of the window, or with this width and height. Without a color, it "
        "is invisible.",
    "Scene.create": "Creates an empty scene with the size of the window.",
    "Scene.getCameras": "Returns the cameras below the scene, and then its default camera.",
    "Scene.getDefaultCamera": "Returns the camera that every scene has. It is not a child.",
    # Nodes
    "Node":
        "The base of everything that the UI shows. A node exists while it has a parent. To keep it longer, call "
        "retain().",
    "Node.addChild":
        "Adds a child. The first number is its local z order, and the second its tag. You can pass a name instead of "
        "the tag.",
    "Node.clone": "Returns a copy with copies of all children, but without actions, timers, and listeners.",
    "Node.convertToNodeSpace": "Converts a point of the window to the space of this node.",
    "Node.convertToWorldSpace": "Converts a point in the space of this node to one of the window.",
    "Node.create": "Creates an empty node.",
    "Node.getActionByTag": "Returns the running action with this tag, or None.",
    "Node.getAnchorPointInPoints": "Returns the anchor in points from the bottom left corner of the node.",
    "Node.getBoundingBox": "Returns the upright rectangle around the node, in the space of its parent.",
    "Node.getChildByName": "Returns the first child with this name, or None. Searches only the direct children.",
    "Node.getChildByTag": "Returns the first child with this tag, or None. Searches only the direct children.",
    "Node.getChildren": "Returns the children in the order in which they are drawn.",
    "Node.getChildrenCount": "Returns the number of direct children.",
    "Node.getDisplayedColor": "Returns the color, including that of the parent if it cascades.",
    "Node.getDisplayedOpacity": "Returns the opacity, including that of the parent if it cascades.",
    "Node.getGLProgram": "Returns the shader program that draws the node, or None if the node draws nothing.",
    "Node.getGLProgramState": "Returns the shader program with its parameters, or None if the node draws nothing.",
    "Node.getName": "Returns the name, which is empty at first.",
    "Node.getNodeToParentTransform": "Returns the matrix from the space of the node to that of its parent.",
    "Node.getNodeToWorldTransform": "Returns the matrix from the space of the node to the window.",
    "Node.getNumberOfRunningActions": "Returns how many actions the node runs.",
    "Node.getParent": "Returns the parent, or None.",
    "Node.getPosition": "Returns the position in the parent, in points.",
    "Node.getScale": "Returns the factor for the width, like getScaleX().",
    "Node.getScene": "Returns the scene that contains the node, or None.",
    "Node.getUserObject": "Returns the object of setUserObject(), or None.",
    "Node.ignoreAnchorPointForPosition":
        "If True, the position is that of the bottom left corner. The node still turns and scales around its anchor.",
    "Node.isIgnoreAnchorPointForPosition": "Returns whether the position is that of the bottom left corner.",
    "Node.isRunning": "Returns whether the node is in the scene that is shown.",
    "Node.isScheduled": "Returns whether there is a timer with this name.",
    "Node.isVisible": "Returns whether the node is shown. It can still be invisible because of a parent.",
    "Node.pause": "Stops the actions, timers, and listeners of this node, but not those of its children.",
    "Node.removeAllChildren":
        "Removes all children. If the argument is False, their actions and timers continue when they get a new parent.",
    "Node.removeChild":
        "Removes a child. If the last argument is False, its actions and timers continue when it gets a new parent.",
    "Node.removeFromParent":
        "Removes the node from its parent. If the argument is False, its actions and timers continue when it gets a "
        "new parent.",
    "Node.resume": "Continues the actions, timers, and listeners after pause().",
    "Node.runAction": "Starts an action, and returns it. If the action is already in use, starts and returns a copy.",
    "Node.schedule":
        "Calls callback(seconds) again and again, with the time since the last call. The number is the interval in "
        "seconds, and 0 means every frame. The string is a name for unschedule(). A new timer replaces one with the "
        "same name.",
    "Node.scheduleOnce":
        "Calls callback(seconds) once, after this time in seconds. The string is a name for unschedule().",
    "Node.setAnchorPoint":
        "Sets which point of the node is at its position, from (0, 0) for the bottom left corner to (1, 1) for the top "
        "right one.",
    "Node.setCameraMask":
        "Sets which cameras show the node, as a sum of cc.CAMERAFLAG_ constants. Unless the last argument is False, "
        "also changes all children.",
    "Node.setCascadeColorEnabled":
        "Sets whether the color also applies to the children. At first only widgets do this.",
    "Node.setCascadeOpacityEnabled":
        "Sets whether the opacity also applies to the children. At first only widgets do this.",
    "Node.setColor": "Sets the color by which the image of the node is multiplied. At first it is white.",
    "Node.setContentSize":
        "Sets the size in points, before scaling. Widgets can ignore it: see Widget.ignoreContentAdaptWithSize().",
    "Node.setGLProgram":
        "Draws the node with another shader program. All nodes that get a program this way share its parameters.",
    "Node.setGLProgramState": "Draws the node with another shader program and its parameters.",
    "Node.setGlobalZOrder":
        "Sets the order among all nodes, whatever their parents are. Nodes with a higher number are drawn later. At "
        "first it is 0, and the local z order decides. Children do not follow.",
    "Node.setLocalZOrder":
        "Sets the order among the children of a parent. Nodes with a higher number are drawn later, and those below 0 "
        "before the parent.",
    "Node.setName": "Sets the name by which getChildByName() finds the node.",
    "Node.setOpacity": "Sets the opacity, from 0 for invisible to 255.",
    "Node.setPosition": "Sets the position of the anchor in the parent, in points. y points up.",
    "Node.setPositionX": "Sets the horizontal position in the parent, in points.",
    "Node.setPositionY": "Sets the vertical position in the parent, in points. y points up.",
    "Node.setPositionZ": "Sets the position towards the viewer, in points. Does not change the order.",
    "Node.setRotation": "Sets the rotation in degrees, clockwise.",
    "Node.setScale": "Sets one factor for the size, or one for the width and one for the height.",
    "Node.setScaleX": "Sets the factor for the width. A negative one mirrors the node.",
    "Node.setScaleY": "Sets the factor for the height. A negative one turns the node upside down.",
    "Node.setTag": "Sets the number by which getChildByTag() finds the node. At first it is -1, which finds nothing.",
    "Node.setUserObject": "Keeps any object of the UI for you. For Python objects, use data.",
    "Node.setVisible": "Shows or hides the node with its children. Actions and timers continue.",
    "Node.stopAction": "Stops an action of this node.",
    "Node.stopActionByTag": "Stops an action with this tag, if there is one.",
    "Node.stopAllActions": "Stops all actions of the node, but not those of its children.",
    "Node.unschedule": "Ends the timer with this name.",
    "Node.visit":
        "Draws the node in addition to the normal drawing. Use this between begin() and end() of a RenderTexture.",
    "ProtectedNode": "The parts of a node, such as the title of a button, are separate from its children.",
    "ProtectedNode.addProtectedChild": "Adds a part. The numbers are its local z order and its tag.",
    "ProtectedNode.create": "Creates an empty node.",
    "ProtectedNode.getProtectedChildren": "Returns the parts in the order in which they are drawn.",
    "ProtectedNode.removeAllProtectedChildren": "Removes all parts.",
    "ProtectedNode.removeProtectedChild": "Removes a part.",
    # Events
    "Event": "An event exists until your function returns.",
    "Event.getCurrentTarget":
        "Returns the node of the listener that is being called, or None for a listener with a fixed priority.",
    "Event.getType": "Returns a cc.EVENT_TYPE_ constant.",
    "Event.isStopped": "Returns whether stopPropagation() has been called.",
    "Event.stopPropagation": "Ends the event: no further listener gets it.",
    "EventCustom.getEventName": "Returns the name of the event.",
    "EventDispatcher.addCustomEventListener":
        "Calls callback(event) for events with this name, and returns the listener. It has the fixed priority 1.",
    "EventDispatcher.addEventListenerWithFixedPriority":
        "Adds a listener. If the priority is negative, the listener is called before those of nodes, and otherwise "
        "after them. Lower priorities are first.",
    "EventDispatcher.addEventListenerWithSceneGraphPriority":
        "Adds a listener that works while its node is in the scene that is shown. The topmost node gets an event "
        "first.",
    "EventDispatcher.dispatchCustomEvent": "Calls the listeners of events with this name immediately.",
    "EventDispatcher.dispatchEvent": "Sends an event to all listeners again.",
    "EventDispatcher.removeAllEventListeners":
        "Removes all listeners, including those of widgets. After that, buttons only work again if you call "
        "setTouchEnabled(True).",
    "EventDispatcher.removeEventListener": "Removes a listener.",
    "EventDispatcher.removeEventListenersForTarget": "Removes all listeners of a node.",
    "EventDispatcher.setEnabled": "Sets whether the UI gets events. While it is False, they are lost.",
    "EventKeyboard.getKeyCode": "Returns a cc.KEYCODE_ constant.",
    "EventKeyboard.isPressed": "Returns True if the key was pressed, and False if it was released.",
    "EventListener.setEnabled": "Sets whether the listener gets events.",
    "EventListenerCustom.create":
        "Creates a listener that calls callback(event) for events with this name. To start it, add it to the "
        "EventDispatcher.",
    "EventListener*.create": "Creates a listener without functions. To start it, add it to the EventDispatcher.",
    "EventListenerKeyboard.setOnKeyPressedCallback":
        "Sets the function callback(key, event) for pressed keys. The key is a cc.KEYCODE_ constant. A key that is "
        "held down causes only one call.",
    "EventListenerKeyboard.setOnKeyReleasedCallback": "Sets the function callback(key, event) for released keys.",
    "EventListenerMouse.setOnMouseDownCallback": "Sets the function callback(event) for pressed mouse buttons.",
    "EventListenerMouse.setOnMouseMoveCallback": "Sets the function callback(event) for movements of the mouse.",
    "EventListenerMouse.setOnMouseScrollCallback":
        "Sets the function callback(event) for the mouse wheel. See EventMouse.getScrollX().",
    "EventListenerMouse.setOnMouseUpCallback": "Sets the function callback(event) for released mouse buttons.",
    "EventListenerTouchAllAtOnce": "Gets the touches that no EventListenerTouchOneByOne has stopped.",
    "EventListenerTouchAllAtOnce.setOnTouchesBeganCallback":
        "Sets the function callback(touches, event) for the start of touches. The first argument is a list.",
    "EventListenerTouchAllAtOnce.setOnTouchesCancelledCallback":
        "Sets the function callback(touches, event) for interrupted touches.",
    "EventListenerTouchAllAtOnce.setOnTouchesEndedCallback":
        "Sets the function callback(touches, event) for the end of touches.",
    "EventListenerTouchAllAtOnce.setOnTouchesMovedCallback":
        "Sets the function callback(touches, event) for movements.",
    "EventListenerTouchOneByOne": "A touch is a finger, or the mouse while a button is pressed.",
    "EventListenerTouchOneByOne.setOnTouchBeganCallback":
        "Sets the function callback(touch, event) for the start of a touch. If it returns True, the listener also gets "
        "the rest of the touch.",
    "EventListenerTouchOneByOne.setOnTouchCancelledCallback":
        "Sets the function callback(touch, event) for an interrupted touch, for example if the player presses another "
        "mouse button.",
    "EventListenerTouchOneByOne.setOnTouchEndedCallback":
        "Sets the function callback(touch, event) for the end of a touch.",
    "EventListenerTouchOneByOne.setOnTouchMovedCallback":
        "Sets the function callback(touch, event) for movements of a touch.",
    "EventListenerTouchOneByOne.setSwallowTouches":
        "Sets whether this listener keeps the touches for which it has returned True. At first, other listeners also get "
        "them.",
    "EventMouse.getCursorX": "Returns the position of the mouse in pixels from the left of the window.",
    "EventMouse.getCursorY": "Returns the position of the mouse in pixels from the top of the window.",
    "EventMouse.getMouseButton":
        "Returns 0 for the left button, 1 for the right one, or 2 for the middle one. For movements and the wheel, "
        "returns -1.",
    "EventMouse.getMouseEventType": "Returns a cc.MOUSEEVENTTYPE_ constant.",
    "EventMouse.getScrollX":
        "Returns how far the mouse wheel has turned: 120 for each notch away from the player, and -120 towards the "
        "player.",
    "EventMouse.getScrollY": "Always returns 0. The mouse wheel is getScrollX().",
    "EventTouch.getEventCode":
        "Returns 0 if the touches began, 1 if they moved, 2 if they ended, or 3 if they were interrupted.",
    "EventTouch.getTouches": "Returns the touches of this event.",
    "Touch.getDelta": "Returns the movement since the last event of this touch, in points.",
    "Touch.getID": "Returns a number that distinguishes simultaneous touches. Later touches use it again.",
    "Touch.getLocation": "Returns the position in points from the bottom left corner of the window. y points up.",
    "Touch.getLocationInView": "Returns the position in points from the top left corner of the window. y points down.",
    "Touch.getMaxPressure": "Returns the highest pressure that the device reports, or 0 for the mouse.",
    "Touch.getPressure": "Returns the pressure of the finger, up to getMaxPressure().",
    "Touch.getPreviousLocation": "Returns getLocation() as of the last event of this touch.",
    "Touch.getPreviousLocationInView": "Returns getLocationInView() as of the last event of this touch.",
    "Touch.getStartLocation": "Returns getLocation() as of the start of the touch.",
    "Touch.getStartLocationInView": "Returns getLocationInView() as of the start of the touch.",
    "Touch.setTouchInfo":
        "Moves the touch. The arguments are its number, x and y as for getLocationInView(), the pressure, and the "
        "highest pressure.",
    # Files
    "FileUtils.addSearchPath":
        "Adds a folder below the resource folders in which the UI looks for files. If the second argument is True, it "
        "is searched first.",
    "FileUtils.addSearchResolutionsOrder":
        "Adds a folder that is inserted before the name of a file: with \"hd\", the UI also finds icons/hd/sword.png "
        "for icons/sword.png.",
    "FileUtils.fullPathForFilename":
        "Returns the path below a resource folder at which the UI finds a file, or an empty string.",
    "FileUtils.fullPathFromRelativeFile": "Returns the path of a file that is in the same folder as another one.",
    "FileUtils.getDataFromFile": "Returns the content of a file, or an empty string if there is none.",
    "FileUtils.getNodeRelativePath": "Returns the folder of setNodeRelativePath().",
    "FileUtils.getSearchPaths":
        "Returns the folders in which the UI looks for files. An empty string stands for the resource folders "
        "themselves.",
    "FileUtils.getSearchResolutionsOrder": "Returns the folders of addSearchResolutionsOrder().",
    "FileUtils.getStringFromFile": "Does the same as getDataFromFile().",
    "FileUtils.getValueMapFromFile":
        "Reads a property list that contains a dict. Returns an empty dict if this is not possible.",
    "FileUtils.getValueVectorFromFile":
        "Reads a property list that contains an array. Returns an empty list if this is not possible.",
    "FileUtils.getWritablePath":
        "Returns the folder in which RenderTexture.saveToFile() saves. At first this is the folder in which the game "
        "runs.",
    "FileUtils.isAbsolutePath": "Returns whether a path is complete, and not one below a resource folder.",
    "FileUtils.isFileExist": "Returns whether the UI finds a file.",
    "FileUtils.purgeCachedEntries":
        "Forgets where files have been found. Call this after you have added files that replace others.",
    "FileUtils.setNodeRelativePath":
        "Sets a folder in which the UI also looks for files, as it does for those of a layout. The folders above are "
        "searched as well.",
    "FileUtils.setPopupNotify": "Sets whether a missing file is logged when the UI looks for it.",
    "FileUtils.setSearchPaths": "Replaces the folders of addSearchPath().",
    "FileUtils.setSearchResolutionsOrder": "Replaces the folders of addSearchResolutionsOrder().",
    "FileUtils.setWritablePath":
        "Sets the folder in which RenderTexture.saveToFile() saves. It is a folder on the computer.",
    "CSLoader.addPreloadNodeToCache": "Loads a compiled layout, of which createNode() then returns copies.",
    "CSLoader.clearPreloadNodeCache": "Releases all layouts of addPreloadNodeToCache().",
    "CSLoader.createNode":
        "Creates the nodes of a layout file. Returns None and logs the reason if this is not possible.",
    "CSLoader.createNodeWithFlatBuffersFile":
        "Creates the nodes of a compiled layout, whatever the ending of its name.",
    "CSLoader.createTimeline": "Returns the timeline of a layout file, which you run as an action on the layout.",
    "CSLoader.destroyInstance":
        "Releases everything that has been loaded in advance. Widgets that wait for their images do not get them.",
    "CSLoader.isLoadTexture": "Returns the value of setIsLoadTexture().",
    "CSLoader.preloadNode":
        "Reads a compiled layout in advance, until destroyInstance(). Pass exactly the same name to createNode().",
    "CSLoader.removePreloadNodeFromCache": "Releases a layout of addPreloadNodeToCache().",
    "CSLoader.setIsLoadTexture": "If False, widgets first appear without their images, which load over several frames.",
    "CSLoader.setLoadTextureLimit":
        "Sets when a step of loading images ends: after this time in seconds, or this number of widgets. There are 60 "
        "steps in a second.",
    # Images and textures
    "Image.getBitPerPixel": "Returns how many bits a pixel has.",
    "Image.getData": "Returns the bytes of the largest mipmap level, from the top row on.",
    "Image.getDataLen": "Returns the number of bytes of getData().",
    "Image.getFileType": "Returns the type of the file: a cc.IMAGE_FORMAT_ constant.",
    "Image.getHeight": "Returns the height in pixels.",
    "Image.getNumberOfMipmaps": "Returns how many mipmap levels there are. 1 means only the image itself.",
    "Image.getRenderFormat": "Returns the format of the pixels: a cc.PIXELFORMAT_ constant.",
    "Image.getWidth": "Returns the width in pixels.",
    "Image.hasAlpha": "Returns whether the pixels have alpha. False for all compressed formats.",
    "Image.hasPremultipliedAlpha": "Returns what you passed to initWithRawData(). False for images from files.",
    "Image.initWithImageData": "Reads an image from the content of a file. Returns whether this was possible.",
    "Image.initWithImageFile": "Reads an image from a resource file. Returns whether this was possible.",
    "Image.isCompressed": "Returns whether the pixels have a compressed format, such as DXT.",
    "Image.saveToFile":
        "Saves the image as PNG or JPEG, depending on the name. To keep the alpha of a PNG, pass False. The path is "
        "one on the computer. Returns whether this was possible.",
    "Texture2D.generateMipmap": "Creates smaller versions of the texture, which look better when it is scaled down.",
    "Texture2D.getBitsPerPixelForFormat": "Returns how many bits a pixel has in the format of getPixelFormat().",
    "Texture2D.getContentSize": "Returns the size in points.",
    "Texture2D.getContentSizeInPixels": "Returns the size in pixels.",
    "Texture2D.getGLProgram": "Returns the program of setGLProgram(). The UI does not use it.",
    "Texture2D.getMaxS": "Always returns 1, or 0 without pixels.",
    "Texture2D.getMaxT": "Always returns 1, or 0 without pixels.",
    "Texture2D.getPixelFormat":
        "Returns a cc.PIXELFORMAT_ constant. For images from files, this is the format of "
        "setDefaultAlphaPixelFormat().",
    "Texture2D.getPixelsHigh": "Returns the height in pixels.",
    "Texture2D.getPixelsWide": "Returns the width in pixels.",
    "Texture2D.getStringForFormat": "Returns the name of the format of getPixelFormat().",
    "Texture2D.hasAlphaAtlas": "Returns whether there is a separate alpha texture.",
    "Texture2D.hasMipmaps": "Returns whether there are smaller versions of the texture.",
    "Texture2D.hasPremultipliedAlpha": "Returns whether the colors have been multiplied by the alpha.",
    "Texture2D.initWithData":
        "Creates the texture from bytes. The other arguments are the format, width, and height. Returns False if there "
        "are too few bytes.",
    "Texture2D.initWithImage":
        "Creates the texture from an image. The format only changes what getPixelFormat() returns.",
    "Texture2D.releaseGLTexture": "Releases the pixels. Sprites with this texture show nothing anymore.",
    "Texture2D.setAliasTexParameters": "Shows sharp pixels when the texture is scaled.",
    "Texture2D.setAntiAliasTexParameters": "Shows smooth pixels when the texture is scaled. This is the default.",
    "Texture2D.setDefaultAlphaPixelFormat":
        "Sets the format that getPixelFormat() returns for images from files. Does not change their pixels.",
    "Texture2D.setGLProgram": "Stores a program for your own use. The UI does not use it.",
    "Texture2D.setPremultipliedAlpha":
        "Sets whether the colors have been multiplied by the alpha. Call this before you create sprites with the "
        "texture.",
    "Texture2D.setSeparateAlphaTexture": "Sets another texture, whose red channel is the alpha of this one.",
    "Texture2D.setTexParameters":
        "Sets how the texture is scaled, and how it continues horizontally and vertically: a cc.TEXTUREFILTER_ and two "
        "cc.TEXTUREWRAP_ constants.",
    "TextureCache.addImage":
        "Loads a texture from a file, or creates it from an Image under your own name. Returns the existing one if "
        "there is one, and None if this is not possible.",
    "TextureCache.getCachedTextureInfo": "Returns a text with the size and the memory of each texture.",
    "TextureCache.getTextureForKey":
        "Returns the texture of a file or of your own name if it is loaded. Otherwise returns None.",
    "TextureCache.reloadTexture":
        "Reads the file of a texture again, also for all sprites that show it, or loads it for the first time. Returns "
        "whether this was possible.",
    "TextureCache.removeAllTextures": "Forgets all textures. Sprites keep theirs.",
    "TextureCache.removeTexture": "Forgets a texture, so that its file is loaded again the next time. Sprites keep it.",
    "TextureCache.removeTextureForKey": "Forgets the texture of a file or of your own name. Sprites keep it.",
    "TextureCache.removeUnusedTextures": "Releases the textures that nothing shows.",
    "TextureCache.unbindAllImageAsync": "Has no effect in scripts, which cannot load textures in the background.",
    "TextureCache.unbindImageAsync": "Has no effect in scripts, which cannot load textures in the background.",
    "TextureCache.waitForQuit": "Has no effect in scripts, which cannot load textures in the background.",
    "RenderTexture.begin": "Draws everything from here to end() into the texture. This happens in the next frame.",
    "RenderTexture.beginWithClear":
        "Does the same as begin(), and does not clear the texture. The arguments are only stored.",
    "RenderTexture.clear":
        "Has no effect, except on getClearColor(). To clear the texture, draw a LayerColor with the blending "
        "cc.BlendFunc(cc.BLENDFACTOR_ONE, cc.BLENDFACTOR_ZERO).",
    "RenderTexture.clearDepth": "Has no effect, except on getClearDepth().",
    "RenderTexture.clearStencil": "Has no effect.",
    "RenderTexture.create":
        "Creates a transparent texture to draw into. The first two numbers are its width and height in points, and the "
        "others have no effect.",
    "RenderTexture.end": "Ends what begin() has started.",
    "RenderTexture.getClear*": "Returns the value that you have stored.",
    "RenderTexture.getSprite": "Returns the sprite that shows the texture.",
    "RenderTexture.newImage":
        "Reads the texture immediately. If the argument is False, the bottom row is the first. Call release() when you "
        "no longer need the image.",
    "RenderTexture.saveToFile":
        "Saves the texture in the folder of FileUtils.getWritablePath() in the next frame. The second argument is the "
        "format or whether to keep the alpha. Then calls callback(texture, path), even if the file could not be "
        "written.",
    "RenderTexture.setAutoDraw":
        "Sets whether the children that you have added are drawn into the texture in every frame.",
    "RenderTexture.setClear*": "Only stores the value. The UI does not clear the texture.",
    "RenderTexture.setKeepMatrix":
        "If True, the texture shows the whole window. Otherwise it shows the area from (0, 0) to its own size.",
    "RenderTexture.setVirtualViewport":
        "Lets the texture show a part of the window at full size, after setKeepMatrix(True). The arguments are the "
        "corner of the part, and the area of the window in points and in pixels.",
    # Shaders
    "GLProgram.addDefine": "Defines a macro in both shaders: as 1, or as 0 if the value is not \"1\".",
    "GLProgram.createWithByteArrays":
        "Compiles a vertex and a pixel shader from strings. Returns None and logs the errors if this fails.",
    "GLProgram.createWithFilenames":
        "Compiles a vertex and a pixel shader from files. With OpenGL, the names of the files end with _gl: x_gl.vs "
        "for x.vs. Returns None and logs the errors if this fails.",
    "GLProgram.getShaderLanguage":
        "Returns the language that shaders need: cc.HIGHLEVELLANGUAGE_GLSL with OpenGL, or cc.HIGHLEVELLANGUAGE_HLSL "
        "with Direct3D.",
    "GLProgram.initWithByteArrays":
        "Replaces both shaders by strings. They are compiled at the next use, so True does not mean that they are "
        "correct.",
    "GLProgram.initWithFilenames": "Replaces both shaders by files. Returns False if a file is missing.",
    "GLProgram.reset": "Has no effect.",
    "GLProgram.setExtraDefinition": "Has no effect.",
    "GLProgram.setSeparateAlphaProgram":
        "Sets the program that draws textures with a separate alpha texture instead of this one.",
    "GLProgram.setTextureUseOnlyAlpha":
        "Sets whether this program, as one for a separate alpha texture, only gets that texture. At first it also gets "
        "the colors.",
    "GLProgram.setUniformsForBuiltins":
        "Sets the parameters that begin with CC_, such as the matrices and the time. The engine does this whenever it "
        "draws.",
    "GLProgram.updateUniforms":
        "Compiles the shaders immediately after a change. Otherwise this happens at the next use.",
    "GLProgram.use": "Selects the program for drawing. The engine does this whenever it draws.",
    "GLProgram.usesModelViewMatrix": "Returns whether a shader has the parameter CC_MVMatrix or CC_MVPMatrix.",
    "GLProgramCache.addGLProgram": "Stores a program under a name for getGLProgram().",
    "GLProgramCache.destroyInstance": "Forgets all programs, including your own. Nodes keep theirs.",
    "GLProgramCache.getGLProgram": "Returns one of the UI's programs or of yours by its name, or None.",
    "GLProgramCache.loadDefaultGLPrograms":
        "Lets getGLProgram() create the UI's programs again when they are next needed.",
    "GLProgramCache.reloadDefaultGLPrograms":
        "Reads the files of the UI's programs again, except the gray one. All nodes show the change.",
    "GLProgramState": "The parameters of a shader program. Those that you do not set are 0.",
    "GLProgramState.create": "Creates parameters of their own for a program. Pass them to Node.setGLProgramState().",
    "GLProgramState.getGLProgram": "Returns the program to which the parameters belong.",
    "GLProgramState.getOrCreateWithGLProgram": "Returns the parameters that all nodes with this program share.",
    "GLProgramState.getOrCreateWithGLProgramName":
        "Returns the shared parameters of a program of GLProgramCache, or None if there is no such name.",
    "GLProgramState.getSeparateAlphaProgramState":
        "Returns the parameters for textures with a separate alpha texture, or None. They get the same values.",
    "GLProgramState.getUniformCount": "Returns how many parameters there are.",
    "GLProgramState.setGLProgram": "Changes the program. All parameters are then 0.",
    "GLProgramState.setUniformTexture":
        "Sets a texture by the name of its sampler. The last digit of the name is the texture unit: 2 for \"mask2\".",
    "GLProgramState.setUniform*":
        "Sets a parameter by its name. If the shaders do not use such a parameter, logs a warning.",
    # Labels
    "Label.create": "Creates an empty label with a system font of 12 points.",
    "Label.createWithBMFont":
        "Creates a text with a bitmap font, which is a .fnt file. Returns None if the font cannot be loaded.",
    "Label.createWithCharMap":
        "Creates an empty label whose letters are cells of an image. The numbers are the width and height of a cell in "
        "pixels, and the code of the first character.",
    "Label.createWithSystemFont":
        "Creates a text with the installed font that is most similar to this name. The number is the size in points.",
    "Label.createWithTTF":
        "Creates a text. The font is a file or an installed font family, and an empty name is the default font. The "
        "number is the size in points. Returns None if there is no such font.",
    "Label.disableEffect": "Removes the outline, glow, and shadow.",
    "Label.enableDistanceField":
        "Only stores the value for isEnableDistanceField(). To use a distance field, call setTTFConfig().",
    "Label.enableForceDraw": "If True, all cameras show the label, whatever its camera mask.",
    "Label.enableGlow": "Lets the letters glow in this color, instead of an outline.",
    "Label.enableOutline":
        "Gives the letters an outline. The number is its width in points. Without a number, an outline keeps its "
        "width, and a new one has a width of 1.",
    "Label.enableShadow":
        "Gives the letters a shadow. The defaults are black, and 2 points to the right and down: cc.Size(2, -2).",
    "Label.getClickEvent":
        "Returns the name of the link at a point in the space of the label, or an empty string. Only works for markup.",
    "Label.getLastCharPosition":
        "Returns the end of the last character in the space of the label, as of the last time that the text was "
        "arranged.",
    "Label.getLetter":
        "Returns a letter as a sprite, which you can move or color until the text changes. Returns None for a space, "
        "and with a system font.",
    "Label.getRealSize": "Returns the same as getContentSize().",
    "Label.getTTFConfig": "Returns the options of setTTFConfig() as a dict.",
    "Label.getSystemFontName": "Returns the name of the system font.",
    "Label.getSystemFontSize": "Returns the size of the system font in points.",
    "Label.isEnableDistanceField": "Returns the value of enableDistanceField().",
    "Label.requestSystemFontRefresh": "Changes the label to its system font.",
    "Label.setAdditionalKerning": "Sets the additional space between letters in points. System fonts ignore it.",
    "Label.setBMFontFilePath":
        "Changes the font to a bitmap font, which is a .fnt file. Returns False if it cannot be loaded.",
    "Label.setCharMap":
        "Changes the letters to cells of an image. The arguments are those of createWithCharMap(). Returns False if "
        "the image cannot be loaded.",
    "Label.setDefaultFont":
        "Sets the font of labels and widgets that are created without one from now on. At first it is empty, which "
        "means the default font of the system.",
    "Label.setDimensions":
        "Sets the width and height in which the text is wrapped and aligned. 0 means as large as the text.",
    "Label.setHorizontalAlignment": "Sets the alignment of lines: 0 left, 1 center, or 2 right.",
    "Label.setLineHeight":
        "Sets the distance between lines in points. System fonts ignore it, and getLineHeight() then returns 0.",
    "Label.setMaxLineWidth":
        "Sets the width in points at which lines are wrapped, if setDimensions() does not set one. 0 means no limit.",
    "Label.setRichColorDef":
        "Resets the colors of the markup, and the color of the label to white. The name has no effect.",
    "Label.setRichMode": "Sets whether the text is markup, with codes for colors, images, and links.",
    "Label.setString": "Changes the text.",
    "Label.setSystemFontName": "Changes the font to the installed one that is most similar to this name.",
    "Label.setSystemFontSize": "Changes the label to its system font of this size in points.",
    "Label.setTTFConfig":
        "Changes the font and its options. Keys of the dict are fontFilePath, fontSize, outlineSize, glyphs, "
        "customGlyphs, and distanceFieldEnabled. Missing ones have their defaults. Returns False if there is no such "
        "font.",
    "Label.setTextColor": "Sets the color of the letters. It is multiplied by that of setColor(). Markup ignores it.",
    "Label.setVerticalAlignment":
        "Sets the alignment within the height of setDimensions(): 0 top, 1 center, or 2 bottom.",
    "Label.updateContent": "Arranges the text immediately. Otherwise this happens before the next frame.",
    "LabelAtlas": "A line of text whose letters are cells of an image.",
    "LabelAtlas.create":
        "Creates a text from an image file. The numbers are the width and height of a cell in points, and the code of "
        "the first character. Returns None if the image cannot be loaded.",
    "LabelAtlas.createWithTexture":
        "Creates a text from a texture. The last arguments are the size of a cell in points, and the code of the first "
        "character.",
    "LabelNew": "A sprite that shows a white text in a system font.",
    "LabelNew.create":
        "Creates a text. The arguments are the text, the font, its size in points, the size of the box, and the "
        "horizontal and vertical alignment. The text is centered at first.",
    "LabelNew.createWithFontDefinition": "Cannot be called, because scripts cannot pass a FontDefinition.",
    "LabelNew.disable*": "Has no effect, except for an error in the log.",
    "LabelNew.enable*": "Has no effect, except for an error in the log. Use a Label for outlines and shadows.",
    "LabelNew.getFontColor": "Returns the color of setFontColor().",
    "LabelNew.getFontName": "Returns the name of the font.",
    "LabelNew.getTextDefinition": "Returns the font and its options as a dict.",
    "LabelNew.init": "Removes the text, and resets the font. Always returns True.",
    "LabelNew.initWithString":
        "Replaces the text and the font. The arguments are those of create(), but the text is aligned at the left at "
        "first. Always returns True.",
    "LabelNew.initWithStringAndTextDefinition": "Cannot be called, because scripts cannot pass a FontDefinition.",
    "LabelNew.setDimensions":
        "Sets the size of the box in which the text is wrapped and aligned, in points. 0 means as large as the text.",
    "LabelNew.setFontColor":
        "Only has an effect in a LabelRich: sets the color in which the text begins. Otherwise, use setColor().",
    "LabelNew.setFontFillColor": "Has no effect, except for an error in the log.",
    "LabelNew.setFontName": "Changes the font to the installed one that is most similar to this name.",
    "LabelNew.setFontSize": "Sets the size of the font in points.",
    "LabelNew.setHorizontalAlignment": "Sets the alignment of lines: 0 left, 1 center, or 2 right.",
    "LabelNew.setString": "Changes the text, and draws it immediately.",
    "LabelNew.setTextDefinition": "Cannot be called, because scripts cannot pass a FontDefinition.",
    "LabelNew.setVerticalAlignment":
        "Sets the alignment within the height of setDimensions(): 0 top, 1 center, or 2 bottom.",
    "LabelRich": "A LabelNew with markup for colors, images, and links.",
    "LabelRich.create": "Creates an empty label with the default font of 12 points.",
    "LabelRich.getClickEvent": "Returns the name of the link at a point in the space of the label, or an empty string.",
    "LabelRich.getLastCharPosition": "Returns the end of the last character. y counts down from the top of the label.",
    "LabelRich.getTextDefinition": "Returns the font and its options as a dict.",
    "LabelRich.init": "Removes the text, and resets the font. Always returns True.",
    "LabelRich.initWithString":
        "Replaces the text and the font. The arguments are those of LabelNew.create(). The alignment has no effect.",
    "LabelRich.initWithStringAndTextDefinition": "Cannot be called, because scripts cannot pass a FontDefinition.",
    "LabelRich.removeLast": "Has no effect, and always returns 1.",
    "LabelRich.setRichColorDef":
        "Resets the colors of the markup, and the color in which the text begins to white. The name has no effect.",
    "LabelRich.setString": "Changes the text, and draws it immediately.",
    "LabelRich.setTextDefinition": "Cannot be called, because scripts cannot pass a FontDefinition.",
    "TextFieldTTF": "The base of ccui.TextField, which you should use instead.",
    "TextFieldTTF.attachWithIME": "Lets the player type into the field. Returns whether this was possible.",
    "TextFieldTTF.create":
        "Creates a field. The arguments are the text that it shows while it is empty, the font, and its size in "
        "points.",
    "TextFieldTTF.detachWithIME": "Ends typing. Returns False if the player was not typing into this field.",
    "TextFieldTTF.getCharCount": "Returns the number of characters, not of bytes.",
    "TextFieldTTF.setColorSpaceHolder": "Sets the color of the text that is shown while the field is empty.",
    "TextFieldTTF.setPlaceHolder": "Sets the text that is shown while the field is empty.",
    "TextFieldTTF.setSecureTextEntry": "Sets whether the field shows a dot for each character.",
    # Sprites
    "*.setBlendFunc": "Sets how the colors are mixed with those behind the node.",
    "AtlasNode.getTexture": "Returns the texture with the cells.",
    "Sprite.create":
        "Creates a sprite that shows an image file, or the part of it in a rectangle. Returns None if the file cannot "
        "be loaded. Without a file, the sprite is empty.",
    "Sprite.createWithSpriteFrame": "Creates a sprite that shows a sprite frame.",
    "Sprite.createWithSpriteFrameName":
        "Creates a sprite that shows the frame of SpriteFrameCache with this name. Returns None if there is none.",
    "Sprite.createWithTexture":
        "Creates a sprite that shows a texture, or the part of it in a rectangle. If the last argument is True, the "
        "part is stored with a quarter turn clockwise.",
    "Sprite.getSpriteFrame": "Returns what the sprite shows as a sprite frame.",
    "Sprite.getTexture": "Returns the texture that the sprite shows.",
    "Sprite.getTextureRect":
        "Returns the part that the sprite shows, in points from the top left corner of the texture.",
    "Sprite.isTextureRectRotated": "Returns whether the image is stored with a quarter turn clockwise.",
    "Sprite.setFlippedX": "Sets whether the image is mirrored from left to right. Children are not.",
    "Sprite.setFlippedY": "Sets whether the image is upside down. Children are not.",
    "Sprite.setOpacityModifyRGB":
        "Sets whether the opacity also darkens the colors. The sprite does this by itself for textures with "
        "premultiplied alpha.",
    "Sprite.setSpriteFrame":
        "Shows another sprite frame, given by itself or by its name in SpriteFrameCache. A missing name changes "
        "nothing.",
    "Sprite.setTexture":
        "Shows another image. A file is shown as a whole, or nothing if it cannot be loaded. With a texture, the "
        "sprite keeps its rectangle and size.",
    "Sprite.setTextureRect":
        "Sets the part of the image that is shown, in points from its top left corner, and the size of the sprite. "
        "With three arguments, the rectangle counts from the corner of the texture, not of the sprite frame.",
    "SpriteBatchNode": "Draws the sprites below it that show its texture together. This is not necessary for speed.",
    "SpriteBatchNode.create":
        "Creates the node with the texture of an image file. Returns None if the file cannot be loaded.",
    "SpriteBatchNode.createWithTexture": "Creates the node with a texture.",
    "SpriteBatchNode.getTexture": "Returns the texture of the node.",
    "SpriteFrame.create":
        "Creates a sprite frame from an image file and a rectangle, in points from the top left corner. Returns None "
        "if the file cannot be loaded.",
    "SpriteFrame.createWithTexture":
        "Creates a sprite frame from a texture and a rectangle. The other arguments are for images without their "
        "transparent edges: see isRotated(), getOffset(), and getOriginalSize().",
    "SpriteFrame.getOffset":
        "Returns the way from the center of the original image to the center of the part that is stored, in points. y "
        "points up.",
    "SpriteFrame.getOriginalSize": "Returns the size of the image with its transparent edges, in points.",
    "SpriteFrame.getRect": "Returns the rectangle in points, from the top left corner of the texture.",
    "SpriteFrame.getRectInPixels": "Returns the rectangle in pixels, from the top left corner of the texture.",
    "SpriteFrame.getTexture": "Returns the texture that contains the image.",
    "SpriteFrame.isRotated": "Returns whether the image is stored with a quarter turn clockwise.",
    "SpriteFrameCache.addSpriteFrame": "Stores a sprite frame under a name. Replaces an existing one.",
    "SpriteFrameCache.addSpriteFramesWithFile":
        "Loads the frames of a sprite sheet, which is a property list. Existing names keep their frames.",
    "SpriteFrameCache.destroyInstance": "Forgets all sprite frames. Sprites keep theirs.",
    "SpriteFrameCache.getSpriteFrameByName": "Returns the sprite frame with this name, or None.",
    "SpriteFrameCache.removeUnusedSpriteFrames": "Releases the sprite frames that no sprite shows.",
    # Shapes and clipping
    "ClippingNode.create":
        "Creates a node that shows its children only where another node, the stencil, draws something. Without a "
        "stencil, it shows them everywhere.",
    "ClippingNode.hasContent": "Returns whether there are children.",
    "ClippingNode.setAlphaThreshold":
        "Sets the alpha above which pixels of images in the stencil count, from 0 to 1. At first it is 1, and whole "
        "rectangles count.",
    "ClippingNode.setInverted": "Sets whether the children are shown only where the stencil draws nothing.",
    "ClippingNode.setStencil":
        "Sets the node that decides where the children are shown. It is in the space of this node, and invisible "
        "itself.",
    "ClippingRectangleNode.create":
        "Creates a node that shows its children only in a rectangle. Without a rectangle, it shows nothing.",
    "ClippingRectangleNode.setClippingEnabled": "Sets whether the rectangle has an effect. At first it does.",
    "ClippingRectangleNode.setClippingRegion":
        "Sets the rectangle, in the space of this node. If the node is turned, the upright box around the rectangle "
        "counts.",
    "DrawNode":
        "Draws shapes, which stay until clear(). Filled shapes are below points, and points below lines. setColor() "
        "has no effect on them.",
    "DrawNode.clear": "Removes all shapes.",
    "DrawNode.create": "Creates a node without shapes.",
    "DrawNode.drawCircle":
        "Draws the outline of a circle. The arguments are the center, the radius, the angle of the first corner in "
        "radians, the number of segments, and whether there is a line to the center. Two more numbers stretch the "
        "circle horizontally and vertically.",
    "DrawNode.drawCubicBezier":
        "Draws a curve. The arguments are the start, two control points, the end, and the number of segments.",
    "DrawNode.drawDot": "Draws a filled circle with a center and a radius.",
    "DrawNode.drawLine": "Draws a line that is one pixel wide.",
    "DrawNode.drawPoint": "Draws a filled square. The number is the length of a side in pixels.",
    "DrawNode.drawPoly":
        "Draws lines from point to point, and back to the first if the bool is True. A number after the list is how "
        "many points count.",
    "DrawNode.drawPolygon":
        "Draws a filled polygon, which must be convex, with a border. The number before the last color is half the "
        "width of the border in points. A number after the list is how many points count.",
    "DrawNode.drawQuadBezier":
        "Draws a curve. The arguments are the start, a control point, the end, and the number of segments.",
    "DrawNode.drawRect": "Draws the outline of a rectangle between two corners.",
    "DrawNode.drawSegment": "Draws a line with round ends. The number is half its width in points.",
    "DrawNode.drawSolidCircle":
        "Draws a filled circle. The arguments are the center, the radius, the angle of the first corner in radians, "
        "and the number of segments. Two more numbers stretch the circle horizontally and vertically.",
    "DrawNode.drawSolidPoly":
        "Draws a filled polygon, which must be convex. A number after the list is how many points count.",
    "DrawNode.drawSolidRect": "Draws a filled rectangle between two corners.",
    "DrawNode.drawTriangle": "Draws a filled triangle.",
    "MotionStreak": "Has no effect. It only stores its settings.",
    "MotionStreak.create": "Creates the node. Returns None if the image cannot be loaded.",
    "MotionStreak.get*": "Returns the value that you have set.",
    "MotionStreak.is*": "Returns the value that you have set.",
    "MotionStreak.reset": "Has no effect.",
    "MotionStreak.set*": "Only stores the value.",
    "MotionStreak.tintWithColor": "Does the same as setColor().",
    "ProgressTimer": "Shows a part of a sprite, for example for a cooldown.",
    "ProgressTimer.create":
        "Creates the node for a sprite, which does not need a parent. At first nothing is visible, because the "
        "percentage is 0.",
    "ProgressTimer.getSprite": "Returns the sprite of which a part is shown.",
    "ProgressTimer.setBarChangeRate":
        "Sets in which directions a bar grows. 1 grows from nothing, and 0 always shows the full width or height. At "
        "first it is (1, 1).",
    "ProgressTimer.setMidpoint":
        "Sets the center of the sector, or the point from which the bar grows: from (0, 0) for the bottom left corner "
        "to (1, 1).",
    "ProgressTimer.setPercentage": "Sets how much of the sprite is shown, from 0 to 100.",
    "ProgressTimer.setReverseDirection":
        "Sets whether the sector grows counterclockwise. A bar then shows everything around it instead.",
    "ProgressTimer.setSprite": "Shows a part of another sprite.",
    "ProgressTimer.setType": "Sets the shape: 0 for a sector that grows clockwise from the top, or 1 for a bar.",
    # Particles
    "ParticleBatchNode": "Draws the particle systems that are its children together, all with its texture.",
    "ParticleBatchNode.create":
        "Creates the node with the texture of an image file. The number has no effect. Returns None if the file cannot "
        "be loaded.",
    "ParticleBatchNode.createWithTexture": "Creates the node with a texture. The number has no effect.",
    "ParticleBatchNode.getTexture": "Returns the texture of all particles.",
    "ParticleBatchNode.setBlendFunc":
        "Sets how the colors are mixed with those behind the node. The first child also sets this.",
    "ParticleFire.create": "Creates a fire near the bottom of the window.",
    "ParticleRain.create": "Creates rain all along the top of the window.",
    "ParticleSmoke.create": "Creates smoke near the bottom of the window.",
    "ParticleSnow.create": "Creates snow all along the top of the window.",
    "ParticleSystem.create": "Creates particles from a property list. Returns None if this is not possible.",
    "ParticleSystem*.create":
        "Creates particles from a property list, and returns None if this is not possible. Without an argument, there "
        "are none until you call setTotalParticles() and setLife().",
    "Particle*.create": "Creates the effect at the center of the window.",
    "Particle*.createWithTotalParticles":
        "Does the same as create(), with this number of particles at most. Returns None above 250,000.",
    "ParticleSystem":
        "Changed settings only apply to new particles, except the gravity. Settings that end with Var are random "
        "differences.",
    "ParticleSystem.getParticleCount": "Returns how many particles there are now.",
    "ParticleSystem.isActive": "Returns whether new particles appear.",
    "ParticleSystem.isBlendAdditive": "Returns whether the particles make what is behind them brighter.",
    "ParticleSystem.isFull": "Returns whether there are as many particles as possible.",
    "ParticleSystem.resetSystem": "Removes all particles, and starts again.",
    "ParticleSystem.setAngle": "Sets the direction in which particles start, in degrees: 0 to the right, and 90 up.",
    "ParticleSystem.setAutoRemoveOnFinish":
        "Sets whether the node removes itself from its parent after the last particle.",
    "ParticleSystem.setBlendAdditive": "Sets whether the particles make what is behind them brighter, like light.",
    "ParticleSystem.setDuration": "Sets for how many seconds new particles appear. -1 means without end.",
    "ParticleSystem.setEmissionRate":
        "Sets how many particles appear in a second. By default all appear within one lifetime.",
    "ParticleSystem.setEndColor": "Sets the color at the end of the lifetime.",
    "ParticleSystem.setEndSize": "Sets the width at the end of the lifetime, in points. -1 keeps the first width.",
    "ParticleSystem.setEndSpin": "Sets the rotation at the end of the lifetime, in degrees clockwise.",
    "ParticleSystem.setGravity": "Sets the acceleration of all particles, in points per second squared. y points up.",
    "ParticleSystem.setLife": "Sets the lifetime of a particle in seconds.",
    "ParticleSystem.setPosVar":
        "Sets how far from the source particles can appear, horizontally and vertically, in points.",
    "ParticleSystem.setPositionType":
        "Sets what existing particles do when the node moves: 0 they stay, 1 they only move with its parent, or 2 they "
        "move with it.",
    "ParticleSystem.setRadialAccel": "Sets the acceleration away from the node, in points per second squared.",
    "ParticleSystem.setSourcePosition": "Sets where particles appear, in the space of the node.",
    "ParticleSystem.setSpeed": "Sets the speed at which particles start, in points per second.",
    "ParticleSystem.setStartColor": "Sets the color at the beginning of the lifetime.",
    "ParticleSystem.setStartSize": "Sets the width at the beginning of the lifetime, in points.",
    "ParticleSystem.setStartSpin": "Sets the rotation at the beginning of the lifetime, in degrees clockwise.",
    "ParticleSystem.setTangentialAccel":
        "Sets the acceleration around the node, counterclockwise, in points per second squared.",
    "ParticleSystem.setTexture": "Sets the texture that each particle shows. At first this is a soft dot.",
    "ParticleSystem.setTotalParticles":
        "Sets how many particles there can be at the same time, up to 250,000. Resets the emission rate.",
    "ParticleSystem.set*Var": "Sets by how much the value of each particle can be higher or lower, at random.",
    "ParticleSystem.stopSystem": "Ends the emission. Existing particles continue.",
    "ParticleSystem.update": "Advances the particles by this time in seconds, in addition to the normal time.",
    "ParticleSystemQuad.getBatchNode": "Returns the parent if it is a ParticleBatchNode, otherwise None.",
    "ParticleSystemQuad.setDisplayFrame":
        "Shows the whole texture of a sprite frame. To show only a part, call setTextureWithRect().",
    "ParticleSystemQuad.setTextureWithRect":
        "Shows a part of a texture. The rectangle is in points from the top left corner.",
    # Values
    "BlendFunc": "How a node is mixed with what is behind it. The two products are added.",
    "BlendFunc.dst": "int: The cc.BLENDFACTOR_ constant by which the color behind the node is multiplied.",
    "BlendFunc.src": "int: The cc.BLENDFACTOR_ constant by which the color of the node is multiplied.",
    "Color3B": "Red, green, and blue, from 0 to 255.",
    "Color4B": "Red, green, blue, and alpha, from 0 to 255.",
    "Color?B.?": "int",
    "Color4F": "Red, green, blue, and alpha, from 0 to 1.",
    "Color4F.?": "float",
    "Mat4":
        "A matrix with its elements column by column, so m12, m13, and m14 are the translation. Without arguments, it "
        "changes nothing.",
    "Mat4.createOrthographicOffCenter":
        "Returns a projection without perspective. The arguments are left, right, bottom, top, nearest, and farthest.",
    "Mat4.createPerspective":
        "Returns a projection with perspective. The arguments are the vertical angle in degrees, width / height, and "
        "the nearest and farthest distance.",
    "Mat4.createTranslation": "Returns a matrix that moves by x, y, and z.",
    "Mat4.inverse": "Inverts this matrix. Returns False and changes nothing if this is not possible.",
    "Mat4.m*": "float",
    "Mat4.multiply": "Returns a matrix that first does the same as the argument, and then the same as this one.",
    "Mat4.transformPoint": "Returns the point after the transform.",
    "Mat4.transformVector": "Returns the product of the matrix and a vector.",
    "Rect": "A rectangle. In the UI, x and y are its bottom left corner. In images, they are its top left one.",
    "Rect.containsPoint": "Returns whether a point is in the rectangle or on its edge.",
    "Rect.getMaxX": "Returns the right edge.",
    "Rect.getMaxY": "Returns y + height.",
    "Rect.getMidX": "Returns the horizontal center.",
    "Rect.getMidY": "Returns the vertical center.",
    "Rect.getMinX": "Returns the left edge.",
    "Rect.getMinY": "Returns y.",
    "Rect.intersectionWithRect":
        "Returns the area that both rectangles contain. If there is none, its width or height is 0.",
    "Rect.intersectsRect": "Returns whether the rectangles overlap or touch.",
    "Rect.unionWithRect": "Returns the smallest rectangle that contains both.",
    "Rect.*": "float",
    "Size": "A width and a height, usually in points.",
    "Size.*": "float",
    "Vec2": "A point or a way. In the UI, y points up.",
    "Vec2.cross":
        "Returns x * other.y - y * other.x. This is positive if the other vector is counterclockwise from this one.",
    "Vec2.distance": "Returns the distance between two points.",
    "Vec2.dot": "Returns the dot product.",
    "Vec2.getNormalized": "Returns the vector with a length of 1. A zero vector stays the same.",
    "Vec2.getPerp": "Returns the vector after a quarter turn counterclockwise.",
    "Vec2.length": "Returns the length of the vector.",
    "Vec?.?": "float",
    # All classes
    "*.getDescription": "Returns a text about the object for the log.",
    "*.getString": "Returns the text.",
    "*.getInstance": "Returns the only object of this class.",
    "ParticleSystem.createWithTotalParticles":
        "Creates a system with this number of particles at most. There are none until you call setLife(). Returns None "
        "above 250,000.",
    # Widgets
    "Widget":
        "A widget is as large as what it shows, until you choose another size. Its color and opacity also apply to its "
        "children.",
    "Widget.addGenericEventListener":
        "Sets a function callback(widget, event) that is called after the listener of the widget's own class, with the "
        "same number.",
    "Widget.addTouchEventListener":
        "Sets the function callback(widget, event) for touches: 0 pressed, 1 moved, 2 released on the widget, which is "
        "a click, and 3 released elsewhere or interrupted. There is only one.",
    "Widget.create": "Creates a widget that shows nothing.",
    "Widget.getCustomSize": "Returns the size that you have set, even if the widget ignores it.",
    "Widget.getTouchBeganPosition": "Returns where the last touch of the widget began, in points of the window.",
    "Widget.getTouchEndPosition": "Returns where the last touch of the widget ended, in points of the window.",
    "Widget.getTouchMovePosition": "Returns where the last touch of the widget has moved to, in points of the window.",
    "Widget.getVirtualRendererSize": "Returns the size of what the widget shows, such as its image or text.",
    "Widget.getWidgetParent": "Returns the nearest widget that contains this one, or None.",
    "Widget.hitTest": "Returns whether a point of the window is on the widget.",
    "Widget.ignoreContentAdaptWithSize":
        "If False, the widget has the size that you set. If True, it is as large as what it shows. This is the "
        "default, except for panels and everything that scrolls.",
    "Widget.isIgnoreContentAdaptWithSize": "Returns whether the widget is as large as what it shows.",
    "Widget.setCallbackName":
        "Sets the name of an event that each click sends. To get it, call EventDispatcher.addCustomEventListener().",
    "Widget.setEnabled":
        "Sets whether the widget and those in it take touches. A disabled Button shows its third image, and a disabled "
        "RichText nothing.",
    "Widget.setHighlighted": "Sets whether the widget looks pressed. During a touch, False prevents the click.",
    "Widget.setLayoutParameter":
        "Sets how the panel around the widget places it. Has no effect in a panel whose layout type is 0.",
    "Widget.setPropagateTouchEvents":
        "Sets whether the widgets that contain this one learn of its touches. At first they do, so that a list scrolls "
        "when the player drags its items. Sliders are an exception.",
    "Widget.setSwallowTouches":
        "Sets whether touches of this widget do not go to anything behind it. At first this is True.",
    "Widget.setTouchEnabled":
        "Sets whether the widget takes touches. At first only buttons, check boxes, sliders, text fields, and "
        "everything that scrolls do.",
    "Button": "A button with images and a text. To react to clicks, call addTouchEventListener().",
    "Button.create":
        "Creates a button with up to three images: normal, pressed, and disabled. The number is 0 for files, or 1 for "
        "sprite frames.",
    "Button.loadTextureDisabled":
        "Changes the image for setEnabled(False). The number is 0 for a file, or 1 for a sprite frame.",
    "Button.loadTextureNormal": "Changes the normal image. The number is 0 for a file, or 1 for a sprite frame.",
    "Button.loadTexturePressed":
        "Changes the image of the pressed button. The number is 0 for a file, or 1 for a sprite frame.",
    "Button.setTitleColor": "Sets the color of the text on the button.",
    "Button.setTitleFontName": "Sets the font of the text on the button: a file or an installed font family.",
    "Button.setTitleFontSize": "Sets the size of the text on the button in points.",
    "Button.setTitleText": "Sets the text on the button.",
    "*.setCapInsets":
        "Sets the part of the image that stretches, in points from its top left corner. cc.Rect(0, 0, 0, 0) means the "
        "middle third.",
    "*.setScale9Enabled":
        "Sets whether only the middle of the image stretches, but not its corners. The widget then has the size that "
        "you set.",
    "Scale9Sprite.setScale9Enabled":
        "Sets whether only the middle of the image stretches, but not its corners. At first this is True.",
    "CheckBox.addEventListener": "Sets the function callback(box, event) for clicks: 0 ticked, or 1 cleared.",
    "CheckBox.create":
        "Creates a check box with the images of the box and the tick. The number is 0 for files, or 1 for sprite "
        "frames.",
    "CheckBox.isSelected": "Returns whether the box is ticked.",
    "CheckBox.setSelected": "Ticks the box, or clears it. The listener is not called.",
    "ImageView.create": "Creates a widget that shows an image. The number is 0 for a file, or 1 for a sprite frame.",
    "ImageView.loadTexture":
        "Changes the image. The number is 0 for a file, or 1 for a sprite frame. If the last argument is True, it "
        "loads immediately, even after CSLoader.setIsLoadTexture(False).",
    "ImageView.setLoadCallback":
        "Sets the function callback(view) for when an image has loaded later, after CSLoader.setIsLoadTexture(False).",
    "LoadingBar.create": "Creates a bar with an image file. The number is how full it is, from 0 to 100.",
    "LoadingBar.loadTexture": "Changes the image. The number is 0 for a file, or 1 for a sprite frame.",
    "LoadingBar.setDirection": "Sets from which side the bar fills: 0 for the left, or 1 for the right.",
    "LoadingBar.setPercent": "Sets how full the bar is, from 0 to 100.",
    "Slider.addEventListener": "Sets the function callback(slider, 0) for when the player moves the ball.",
    "Slider.create": "Creates a slider without images.",
    "Slider.getPercent": "Returns where the ball is, from 0 for the left to 100 for the right.",
    "Slider.loadBarTexture": "Changes the image of the bar. The number is 0 for a file, or 1 for a sprite frame.",
    "Slider.loadSlidBallTextureNormal":
        "Changes the image of the ball. The number is 0 for a file, or 1 for a sprite frame.",
    "Slider.setPercent": "Moves the ball, from 0 for the left to 100 for the right. The listener is not called.",
    "Scale9Sprite": "A sprite that stretches to the size that you set. It is not a widget.",
    "Scale9Sprite.create":
        "Creates a sprite with an image file. Rectangles have no effect: call setCapInsets(). Returns None if the file "
        "cannot be loaded.",
    "Scale9Sprite.createWithSpriteFrame":
        "Creates a sprite with a sprite frame. The rectangle is that of setCapInsets().",
    "Scale9Sprite.createWithSpriteFrameName":
        "Creates a sprite with the frame of SpriteFrameCache that has this name. The rectangle is that of "
        "setCapInsets(). Returns None if there is none.",
    "Scale9Sprite.getOriginalSize": "Returns the size of the image in points.",
    "Scale9Sprite.getPreferredSize": "Does the same as getContentSize().",
    "Scale9Sprite.getSprite":
        "Returns the sprite that contains the image. To mirror the image or set its blending, change this sprite.",
    "Scale9Sprite.initWithFile":
        "Changes the image and the size. Rectangles have no effect. Returns False and changes nothing if the file "
        "cannot be loaded.",
    "Scale9Sprite.initWithSpriteFrame": "Changes the image and the size. The rectangle is that of setCapInsets().",
    "Scale9Sprite.setPreferredSize": "Does the same as setContentSize().",
    # Texts
    "Text.create":
        "Creates a text. The arguments are the text, the font, and its size in points. Without them, the text is "
        "empty.",
    "Text.disableEffect": "Removes the outline, glow, and shadow.",
    "Text.enableGlow": "Lets the letters glow in this color, instead of an outline.",
    "Text.enableOutline": "Gives the letters an outline of this width in points.",
    "Text.enableShadow":
        "Gives the letters a shadow. The defaults are black, and 2 points to the right and down: cc.Size(2, -2).",
    "Text.getClickEvent":
        "Returns the name of the link at a point in the space of the widget, or an empty string. Only works for "
        "markup.",
    "*.setFontName": "Sets the font: a file or an installed font family. An empty name changes nothing.",
    "*.setFontSize": "Sets the size of the font in points.",
    "Text.setKerning": "Sets the additional space between letters in points. System fonts ignore it.",
    "Text.setLineHeight": "Sets the distance between lines in points. System fonts ignore it.",
    "Text.setRichMode":
        "Sets whether the text is markup, with codes for colors, images, and links. The name has no effect.",
    "Text.setRichtextHeightKerning": "Sets the additional space between lines of markup in points.",
    "*.setString": "Changes the text.",
    "*.setTextAreaSize":
        "Sets the size in which the text is wrapped and aligned, in points. 0 means as large as the text.",
    "*.setTextColor": "Sets the color of the letters. It is multiplied by that of setColor().",
    "*.setTextHorizontalAlignment": "Sets the alignment of lines: 0 left, 1 center, or 2 right.",
    "*.setTextVerticalAlignment":
        "Sets the alignment within the height of setTextAreaSize(): 0 top, 1 center, or 2 bottom.",
    "TextField.addEventListener":
        "Sets the function callback(field, event): 0 typing begins, 1 typing ends, 2 the player has inserted text, or "
        "3 the player has deleted text.",
    "TextField.attachWithIME":
        "Lets the player type into the field without a click. Returns whether this was possible.",
    "TextField.create":
        "Creates a field in which the player types. The arguments are the text that it shows while it is empty, the "
        "font, and its size in points.",
    "TextField.detachWithIME": "Ends typing. Returns False if the player was not typing into this field.",
    "TextField.getString": "Returns what the player has typed.",
    "TextField.isAttachedWithIME": "Returns whether the player is typing into this field.",
    "TextField.setMaxLength": "Sets how many characters fit into the field. 0 means no limit.",
    "TextField.setPasswordEnabled": "Sets whether the field shows a dot for each character.",
    "TextField.setPlaceHolder": "Sets the text that is shown while the field is empty.",
    # Rich text
    "RichElement": "A change of an element is visible after you have removed it from its text and inserted it again.",
    "RichElement*.init": "Changes the element. The arguments are those of create(). Always returns True.",
    "RichElement.getLinkUrl": "Returns the text of setLinkUrl().",
    "RichElement.getType": "Returns 0 for text, 1 for an image, 2 for another node, or 3 for a new line.",
    "RichElement.init": "Sets the tag, the color, and the opacity. Always returns True.",
    "RichElement.setColor": "Sets the color by which the text or image is multiplied. It has no effect on other nodes.",
    "RichElement.setLinkUrl": "Stores a text for your listener. The UI does not open links.",
    "RichElement.setOpacity": "Sets the opacity of the text or image, from 0 to 255. It has no effect on other nodes.",
    "RichElement.setTag": "Sets a number for your own use.",
    "RichElement.setTouchEnabled":
        "Sets whether touches on the element call the listener of RichText.addElementTouchEventListener(). At first "
        "they do not.",
    "RichElementBr.create": "Creates a new line. The number is a tag for your own use.",
    "RichElementBr.init": "Sets the tag. Always returns True.",
    "RichElementCustomNode.create":
        "Creates an element that shows any node without a parent. The long form begins with a tag, a color, and an "
        "opacity.",
    "RichElementImage.create":
        "Creates an element that shows an image file. The long form begins with a tag, a color, and an opacity.",
    "RichElementImage.setScale": "Sets the factor for the size of the image.",
    "RichElementText.create":
        "Creates an element with a text, a font, and its size in points. The long form begins with a tag, a color, and "
        "an opacity.",
    "RichElementText.getText": "Returns the text.",
    "RichElementText.setFontName": "Sets the font: a file or an installed font family.",
    "RichElementText.setOutLine": "Sets the width of the outline in points. 0 or less means none.",
    "RichElementText.setOutLineColor": "Sets the color of the outline.",
    "RichElementText.setShadow": "Sets whether the text has a shadow.",
    "RichElementText.setText": "Changes the text.",
    "RichElementText.setUnderLineColor":
        "Sets the color of the underline. With an alpha of 0, it has the color of the text.",
    "RichElementText.setUnderLineSize": "Sets the height of the underline in points. 0 or less means none.",
    "RichText.addElementTouchEventListener":
        "Sets the function callback(element, touch, event) for touches on elements. The widget and the element must "
        "take touches: call setTouchEnabled(True) for both.",
    "RichText.addNewLine": "Has no effect. Add a RichElementBr.",
    "RichText.clear": "Removes all elements.",
    "RichText.create":
        "Creates a text with markup. The arguments are the text, the font, its size in points, and the size of the "
        "widget, at whose width the text is wrapped.",
    "RichText.formatText": "Arranges the text immediately. Otherwise this happens before the next frame.",
    "RichText.getElement": "Returns the element with this index, or None.",
    "RichText.getElementCount": "Returns the number of elements.",
    "RichText.getLineHeights":
        "Returns the height of each line in points, as of the last time that the text was arranged.",
    "RichText.getLineWidths":
        "Returns the width of each line in points, as of the last time that the text was arranged.",
    "RichText.getVirtualRenderer": "Returns the node that contains the labels and sprites of the text.",
    "RichText.getTouchPriority": "Returns the number of setTouchPriority().",
    "RichText.initWithStr":
        "Adds markup after the existing elements, and sets the size. The arguments are those of create(). Always "
        "returns True.",
    "RichText.insertElement": "Inserts an element at an index.",
    "RichText.pushBackElement": "Adds an element at the end.",
    "RichText.removeElement": "Removes an element, given by itself or by its index.",
    "RichText.setTouchPriority": "Only stores the number for your own use.",
    "RichText.setVerticalSpace":
        "Sets the additional space above each line in points. To see the change, also change an element.",
    # Panels
    "Layout": "A panel. Its position is that of its bottom left corner.",
    "Layout.create": "Creates an empty panel.",
    "Layout.forceDoLayout": "Places the widgets immediately.",
    "Layout.getBackGroundImageTextureSize": "Returns the size of the background image in points.",
    "Layout.removeBackGroundImage": "Removes the background image.",
    "Layout.requestDoLayout":
        "Places the widgets again before the next frame. Call this after you have changed the scale or a layout "
        "parameter of a widget.",
    "Layout.setBackGroundColor": "Sets the color of the background. To see it, call setBackGroundColorType(1).",
    "Layout.setBackGroundColorOpacity": "Sets the opacity of the background color, from 0 to 255.",
    "Layout.setBackGroundColorType":
        "Sets whether the panel has a background color: 0 for none, or 1 for a plain color.",
    "Layout.setBackGroundImage":
        "Shows an image in the middle of the panel. The number is 0 for a file, or 1 for a sprite frame.",
    "Layout.setBackGroundImageCapInsets":
        "Sets the part of the background image that stretches, as for setCapInsets().",
    "Layout.setBackGroundImageScale9Enabled":
        "Sets whether the background image fills the panel, without stretching its corners.",
    "Layout.setClippingEnabled": "Sets whether children are cut off at the edge of the panel.",
    "Layout.setClippingType": "Sets how children are cut off: 0 also works if the panel is turned, and 1 is faster.",
    "Layout.setLayoutType":
        "Sets how the panel places its widgets: 0 does not move them, 1 from top to bottom, 2 from left to right, or 3 "
        "relative to the panel or to each other.",
    "HBox.create": "Creates a panel that places its widgets from left to right.",
    "VBox.create": "Creates a panel that places its widgets from top to bottom.",
    "RelativeBox.create":
        "Creates a panel that places its widgets at its edges or next to each other. Each needs a "
        "RelativeLayoutParameter.",
    "LayoutParameter.clone": "Returns a copy.",
    "LayoutParameter.setMargin": "Sets the space around the widget.",
    "LinearLayoutParameter.create": "Creates options for a widget in an HBox or a VBox.",
    "LinearLayoutParameter.setGravity":
        "Sets where the widget is across the direction of the panel: a cc.LINEARGRAVITY_ constant.",
    "RelativeLayoutParameter.create": "Creates options for a widget in a RelativeBox.",
    "RelativeLayoutParameter.setAlign":
        "Sets the place of the widget: a cc.RELATIVEALIGN_ constant. Those with LOCATION are next to another widget.",
    "RelativeLayoutParameter.setRelativeName":
        "Sets the name by which other widgets refer to this one. If it is empty, they use that of setName().",
    "RelativeLayoutParameter.setRelativeToWidgetName": "Sets the name of the widget next to which this one is placed.",
    "Margin": "Space around a widget in points.",
    "Margin.*": "float",
    # Views that scroll
    "ScrollView": "A view that shows a part of its content. Its position is that of its bottom left corner.",
    "ScrollView.addEventListener":
        "Sets the function callback(view, event): 4 for each movement, and 0, 1, 2, or 3 if the content stops at its "
        "top, bottom, left, or right. Jumps cause no events.",
    "ScrollView.create": "Creates a view that scrolls vertically.",
    "ScrollView.getInnerContainer": "Returns the panel that contains the children, and that moves.",
    "ScrollView.jumpTo*": "Scrolls to this edge or corner immediately, in the directions in which the view scrolls.",
    "ScrollView.jumpToPercentBothDirection":
        "Scrolls to a place immediately, from (0, 0) for the top left to (100, 100) for the bottom right.",
    "ScrollView.jumpToPercentHorizontal": "Scrolls to a place immediately, from 0 for the left to 100 for the right.",
    "ScrollView.jumpToPercentVertical": "Scrolls to a place immediately, from 0 for the top to 100 for the bottom.",
    "ScrollView.scrollTo*":
        "Scrolls to this edge or corner within a time in seconds. If the last argument is True, the movement slows "
        "down at the end.",
    "ScrollView.scrollToPercent*":
        "Scrolls to the place of the jump function with the same ending, within a time in seconds. If the last "
        "argument is True, the movement slows down at the end.",
    "ScrollView.setAccelerationRelease":
        "Sets how the content slows down after a drag, in points per second squared. At first this is -1000. Lower "
        "numbers stop it sooner.",
    "ScrollView.setAutoScrollSpeedLastAverage":
        "If the number is not 0, the content continues with the last speed of a drag. Otherwise it uses the average "
        "speed.",
    "ScrollView.setBounceEnabled": "Sets whether the player can pull the content beyond its edge. It then comes back.",
    "ScrollView.setBounceScale":
        "Sets how quickly the content comes back from beyond its edge: within 1 / scale seconds. At first this is 5.",
    "ScrollView.setDirection": "Sets how the view scrolls: 0 not at all, 1 vertically, 2 horizontally, or 3 both.",
    "ScrollView.setInertiaScrollEnabled": "Sets whether the content continues to move after a drag. At first it does.",
    "ScrollView.setInnerContainerSize": "Sets the size of the content in points. It is never smaller than the view.",
    "ListView": "A scroll view whose widgets are below each other, or side by side after setDirection(2).",
    "ListView.addEventListenerListView":
        "Sets the function callback(list, event): 0 if an item is pressed, or 1 if it is clicked.",
    "ListView.create": "Creates an empty vertical list.",
    "ListView.getCurSelectedIndex":
        "Returns the index of the item that was touched last, even if the player only scrolled.",
    "ListView.getIndex": "Returns the index of an item, or -1.",
    "ListView.getItem": "Returns the item with this index, or None.",
    "ListView.getItems": "Returns all items in their order.",
    "ListView.insertCustomItem": "Inserts a widget as an item at an index.",
    "ListView.pushBackCustomItem": "Adds a widget as the last item.",
    "ListView.removeAllChildrenWithCleanup":
        "Removes all items. If the argument is False, their actions and timers continue when they get a new parent.",
    "ListView.removeAllItems": "Removes all items.",
    "ListView.removeItem": "Removes the item with this index.",
    "ListView.removeLastItem": "Removes the last item.",
    "ListView.setGravity":
        "Aligns the items at the left, center, or right of a vertical list, or at the top, center, or bottom of a "
        "horizontal one. Takes a cc.LISTVIEW_GRAVITY_ constant.",
    "ListView.setItemsMargin": "Sets the space between items in points.",
    "CircleListView": "A vertical list without ends: after the last item comes the first.",
    "CircleListView.create*": "Creates an empty list.",
    "StepListView":
        "A vertical list that always stops with the center of an item on a line. Its own methods do not count the "
        "empty items of InitialForStep().",
    "StepListView.InitialForStep":
        "Moves the item with this index to the line. Call this once, after you have added the items. Adds an empty "
        "item before and after them.",
    "StepListView.SetAttenuated": "Sets whether the movement to the line slows down at the end. At first it does.",
    "StepListView.SetAutoScrollTime": "Sets how long the movement to the line takes, in seconds. At first this is 0.2.",
    "StepListView.SetPointer": "Sets the height of the line, as the y of a point in the space of the list.",
    "StepListView.SetSelectedItemIdx":
        "Scrolls the item with this index to the line. If it is another one than before, calls the listener of the "
        "list with 1.",
    "StepListView.addChild": "Adds a widget as the last item. The other arguments are its local z order and its name.",
    "StepListView.create*": "Creates an empty list.",
    "StepListView.endRecordSlidAction": "Scrolls the nearest item to the line, as after a drag.",
    "StepListView.insertCustomItem": "Inserts a widget as an item at an index.",
    "StepListView.pushBackCustomItem": "Adds a widget as the last item.",
    "PageView": "Shows one page at a time. The player turns the pages by dragging them sideways.",
    "PageView.addEventListener":
        "Sets the function callback(view, 0) for when the view begins to turn to another page.",
    "PageView.addPage": "Adds a widget as the last page. It gets the size of the view.",
    "PageView.create": "Creates a view without pages.",
    "PageView.getCurPageIndex": "Returns the index of the page that is shown, or to which the view is turning.",
    "PageView.getPage": "Returns the page with this index, or None.",
    "PageView.getPages": "Returns all pages in their order.",
    "PageView.scrollToPage": "Turns to the page with this index. Also calls the listener.",
    # ccs and ccext
    "ActionTimeline":
        "The timeline of a layout file. Run it as an action on the layout. There are 60 frames in a second.",
    "ActionTimeline.getCurrentFrame": "Returns the frame that is shown.",
    "ActionTimeline.getDuration": "Returns the length in frames.",
    "ActionTimeline.gotoFrameAndPause": "Shows a frame, and stops there.",
    "ActionTimeline.gotoFrameAndPlay":
        "Plays the timeline from one frame to another, or to its end. The last argument is whether it repeats.",
    "ActionTimeline.isPlaying": "Returns whether the timeline is moving.",
    "ActionTimelineCache.createAction": "Does the same as cc.CSLoader.createTimeline().",
    "ActionTimelineCache.destroyInstance": "Forgets all timelines. Those that are playing continue.",
    "ActionTimelineCache.removeAction":
        "Forgets the timeline of a layout file, so that the file is read again the next time.",
    "ccext.ScrollView": "A view that scrolls a single node in both directions.",
    "ccext.ScrollView.create":
        "Creates a view with this size that scrolls a node. The node is an empty one if you do not pass any.",
    "ccext.ScrollView.getContainer": "Returns the node that the view scrolls.",
    "ccext.ScrollView.getContentOffset":
        "Returns the position of the node's bottom left corner in the view. Each coordinate is 0 or less.",
    "ccext.ScrollView.setContentOffset":
        "Scrolls immediately. The arguments are those of getContentOffset(). The view does not scroll beyond the node.",
    # Animation graphs
    "BlendNode.deactivateZeroWeightChild": "bool: Whether children pause while their weight is 0. They do at first.",
    "BlendNode.smoothWeightsDuration": "float: How many seconds a weight takes to reach its new target.",
    "BlendNodeChildState.targetWeight": "float: How much the child counts. At first it is 0.",
    "IAnimationNode.active": "bool, read-only: Whether the node plays.",
    "IAnimationNode.duration": "float, read-only: The length of a round in seconds.",
    "IAnimationNode.nodeName": "str: A name for your own use.",
    "IAnimationNode.phase": "float: How far the node has played, from 0 to 1.",
    "IAnimationNode.timeScale": "float: The speed, where 1 is normal.",
    "LayerNodeChildState.additiveBasePhase":
        "float: The phase of the pose that counts as no movement, if the child is added.",
    "LayerNodeChildState.blendingMode": "int: 0 if the child replaces the layers below, or 1 if it is added to them.",
    "SourceNode.allowMissingAsset": "bool: Whether clipName accepts an animation that the model does not have.",
    "SourceNode.clipName": "str: The animation. Raises an exception if the model does not have it.",
    "SourceNode.ignoreEvent": "bool: If True, the events of the animation have no effect.",
    "SourceNode.length": "float, read-only: The length of the animation in seconds.",
    # taggeddict
    "taggeddict.is_tagged_dict_locked": "Returns whether the dictionaries of this type are locked.",
    "taggeddict.lock_tagged_dict":
        "Locks all dictionaries of this type. Changing their items raises RuntimeError. Returns False if they are locked "
        "already.",
    "taggeddict.unlock_tagged_dict": "Unlocks all dictionaries of this type. Returns False if they are not locked.",
    "taggeddict.taggeddict": "A dictionary that lock_tagged_dict protects. It is only equal to itself.",
}
