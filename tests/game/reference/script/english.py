# -*- coding: utf-8 -*-
"""What the reference says in place of help texts that stay as they are, line by line. Most of them are Chinese: authors
know them so, and the reference is English."""

LINES = {
    "__init__()": "",
    "media.video_player_base": "",
    "media.video_player_textured": "",
    "media.video_player_windowed": "",
    "ruvolive.player": "",
    "callback(int voice_state, int voice_id)":
        "It is called as callback(state, voice_id). The state is a VOICE_PLAYSTATE_ constant. VOICE_PLAYSTATE_END is "
        "always the last one, also after stop_voice or an error.",
    "Kivo 3D IAddedWindow": "added_window(None)\nA second window of the game.",
    "Kivo 3D text": "",
    "Kivo LogOutput": "The file that print writes to: the log.",
    "TimerHandle object": "Keeps a timer of WeakTimerOnce or WeakTimerPersist.",
    "int handle": "int: The id of the timer.",
    # collision
    "collision.scene_col 单个场景碰撞系统n": "The collision objects and the physics of a scene.",
    "可以通过world.scene.scene_col获取。": "world.scene.scene_col returns it.",
    "collision.vehicle 载具控制器":
        "vehicle(model)\nDrives a model that is a vehicle. First set its physics_enable to True.",
    "create_wheel(point_bone, radius, front_wheel)":
        "create_wheel(object, point, radius, spring_length, is_front) -> bool",
    "collision.col_object: a collidable object": "col_object(obj_type, size, mask = 0, group = 0)",
    "__init__(obj_type, size/world.model, mask = 0, group = 0)":
        "col_object(MESH, model, mask = 0, group = 0)\nA shape for rays, tests, and physics.",
    # kvapp
    "当前的Orient，返回值为kvapp.LANDSCAPE/kvapp.PORTRAIT":
        "Returns PORTRAIT if the window is taller than wide, otherwise LANDSCAPE.",
    "设置当前的Orient，orient可取值为kvapp.LANDSCAPE/kvapp.PORTRAIT":
        "Makes the window wide (LANDSCAPE) or tall (PORTRAIT), by swapping its width and height.",
    "返回是否设置成功True/False": "Returns whether the window now has this shape. A square window cannot be turned.",
    "callback: callback(orient), 可为None":
        "Sets the function callback(orient) for when the window becomes wide or tall. None ends the calls.",
    "get_orient_changed_callback":
        "get_orient_changed_callback()\nReturns the function of set_orient_changed_callback, or None.",
    # media
    "录制视频（桌面上不可用）": "Has no effect on the desktop, and returns False.",
    "param: dict，quality 质量，0为最低；duration_limit 最长时间（毫秒）；storage_limit 最大字节数":
        "On hand-held devices it records a video. param is a dict with quality, duration_limit in milliseconds, and "
        "storage_limit in bytes.",
    "返回是否成功开始录制": "",
    "返回录制视频的回调或None": "Returns the function of set_capture_video_callback, or None.",
    "返回选择视频的回调或None": "Returns the function of set_pick_video_callback, or None.",
    "返回转码的回调或None": "Returns the function of set_transcode_video_callback, or None.",
    "让玩家选择一个视频文件，结果交给set_pick_video_callback设置的回调":
        "Lets the player choose a video file, and then calls the function of set_pick_video_callback.",
    "返回是否成功开始选择": "Returns whether the player can choose now.",
    "读取视频文件的信息": "Reads facts about a video file.",
    "返回dict：width, height（像素），duration（毫秒），bitrate（kbit/s）；失败时返回None":
        "Returns a dict with width and height in pixels, duration in milliseconds, and bitrate in kbit/s. Returns "
        "None if the file cannot be read, or has no video.",
    "callback(status, path)，可为None": "Sets the function callback(status, path), or None.",
    "status为SUCCEEDED/FAILED，不成功时path为None":
        "The status is SUCCEEDED, or FAILED with None for the path. Never called on the desktop.",
    "status为SUCCEEDED/FAILED/CANCELLED，不成功时path为None":
        "The status is SUCCEEDED, or FAILED or CANCELLED with None for the path.",
    "callback(result)，可为None": "Sets the function callback(result), or None.",
    "result: dict，实际使用的各项参数，以及task_id和is_successful":
        "The result is a dict with the parameters as they were used, task_id, and is_successful.",
    "返回是否支持video_player_textured": "Returns whether there is a video_player_textured.",
    "把视频转码为H.264，结果交给set_transcode_video_callback设置的回调":
        "Converts a video to H.264 while the game continues, and then calls the function of "
        "set_transcode_video_callback.",
    "param: dict，input_path 源文件；output_path 输出文件；thumbnail_path 首帧图片，可省略；start_time 起点（毫秒）；"
    "duration_limit 最长时间（毫秒），0为到结尾；bit_rate 码率（kbit/s），默认1000；output_width, output_height "
    "输出大小（像素），0为与源相同；keep_aspect 是否裁剪以保持宽高比":
        "param is a dict with input_path and output_path. These keys are optional: thumbnail_path (an image of the "
        "first frame), start_time and duration_limit (milliseconds), bit_rate (kbit/s, 1000 by default), output_width "
        "and output_height (pixels), and keep_aspect (cuts off what does not fit).",
    "返回任务id，0表示未能开始": "Returns the id of the task, or 0 if it cannot start.",
    "视频播放器基类": "The members of all video players.",
    "打开视频文件，返回是否成功": "Opens a video or sound file, and prepares it. Returns whether this was possible.",
    "暂停": "Pauses the video.",
    "准备播放，之后调用prepared_callback": "Only calls prepared_callback: open has already prepared the video.",
    "准备并从头播放": "Plays the video from the start.",
    "关闭文件": "Closes the file.",
    "跳到指定时间（毫秒）": "Jumps to a time in milliseconds. A video continues at the last key frame before it.",
    "设置音量，0到1.0；只有一个音量的播放器使用left": "Sets the volume, from 0 to 1. Only left counts: it sets both channels.",
    "开始或继续播放；结束或停止后从头播放": "Plays the video, or continues it. After its end or stop(), it plays from the start.",
    "停止": "Stops the video.",
    "播放结束的回调：callback(player, 0, 0)":
        "callable: Called as callback(player, 0, 0) at the end, unless the video is looping.",
    "当前位置（毫秒），只读": "int, read-only: The current time in milliseconds.",
    "总时长（毫秒），只读": "int, read-only: The length in milliseconds.",
    "出错的回调：callback(player, what, extra)": "callable: Is never called. If a file cannot be played, open returns False.",
    "是否循环播放": "bool: Whether the video starts again at its end.",
    "是否正在播放，只读":
        "bool, read-only: Whether the player has started and is not paused. Stays True after the end of the video.",
    "准备完成的回调：callback(player, 0, 0)":
        "callable: Called as callback(player, 0, 0) after open, when the video is ready to play.",
    "跳转完成的回调：callback(player, 0, 0)": "callable: Called as callback(player, 0, 0) after a seek.",
    "视频大小(width, height)（像素），只读": "tuple, read-only: (width, height) in pixels, or (0, 0) before the first frame.",
    "视频大小改变的回调：callback(player, width, height)":
        "callable: Called as callback(player, width, height) for the first frame, and when the size changes.",
    "纹理视频播放器": "Plays a video as a texture.",
    "返回用于render.texture的dyntex.data_provider；第一帧之前返回None":
        "Returns a dyntex.data_provider for render.texture, or None before the first frame.",
    "窗口视频播放器": "Plays a video over the main window. The video is hidden until show(True).",
    "铺满主窗口": "Fills the main window with the video.",
    "显示或隐藏播放窗口": "Shows or hides the video.",
    "是否铺满主窗口，只读": "bool, read-only: Whether the video fills the main window.",
    "缩放方式：SM_NO_SCALE/SM_SHOW_ALL/SM_EXACT_FIT/SM_NO_BORDER":
        "int: How the video fits its place: SM_SHOW_ALL shows all of it, SM_NO_BORDER fills the place and cuts off "
        "two sides, SM_EXACT_FIT stretches it, and SM_NO_SCALE keeps its own size.",
    "点击播放窗口的回调：callback(player, 0, 0)": "callable: Called as callback(player, 0, 0) after a click on the video.",
    "点击主窗口的回调：callback(player, 0, 0)":
        "callable: Called as callback(player, 0, 0) after a click on the main window, also while the video is hidden.",
    "播放窗口在主窗口中的(x, y, width, height)（像素）；None为铺满":
        "tuple: (x, y, width, height) in the main window, in pixels. None fills the window.",
    # voice
    "转换格式": "Has no effect.",
    "同步转换格式": "Has no effect.",
    "获取指定类型的语音识别服务, 可能为None": "Returns a service that recognizes speech, or None.",
    "rec: 服务的类型, 例如ostrel或baidu":
        "rec is \"ostrel\" or \"baidu\". The settings voice/OstrelUrl and voice/BaiduUrl contain the addresses.",
    "是否正在录音": "Returns whether the microphone is recording.",
    "播放语音, 返回语音的id": "Plays an AMR or AMR-WB file, and returns the id of the voice.",
    "path: 绝对路径或URL": "The path is an absolute one, an http address, or the name of a resource.",
    "play_voice(path, volume = 1.0)": "play_voice(path, volume = 10.0)",
    "volume: 音量, 可以大于1.0":
        "A volume of 1.0 is as loud as it was recorded, and more is louder, so the default is very loud.",
    "设置播放回调": "Sets the function that is called when a voice starts or ends.",
    "开始录音": "Starts to record from the microphone.",
    "format: 文件格式, 例如wav或amr": "Returns False if this is not possible. The format is \"amr\", \"amr-wb\", or \"wav\".",
    "channel: 声道数, 1或2, 语音识别一般需要单声道": "The number of channels has no effect: the file is always mono.",
    "samplerate: 采样率, 语音识别一般为8k或16k": "The sample rate is in Hz: 8000 for \"amr\", and 16000 for \"amr-wb\".",
    "amplifier: 录音增益": "The amplifier is a factor for the volume.",
    "停止录音": "Stops recording.",
    "停止播放语音": "Stops a voice. Has no effect if it has ended.",
    "等待格式转换完成": "Has no effect.",
    # taggeddict
    "a function from C": "",
    "TaggedDict objects": "taggeddict(src_dict = {})",
    "D.clear() -> None. Remove all items from D.": "D.clear() -> None. Remove all items from D, even while it is locked.",
    "D.copy() -> a shallow copy of D": "D.copy() -> an ordinary dict with the items of D",
    # terrain
    "terrain_system.terrain: every scene owns one terrain; get it through scene.terrain.":
        "The terrain of a scene. scene.terrain returns it.",
    # world
    "call scene.add_object(object) instead!": "append_object()\nDeprecated. Use add_object.",
    "scene.move_object() is removed, call scene.add_object(), scene.remove_object()":
        "move_object()\nHas no effect. Use add_object and remove_object.",
    "scene.clear() has been removed!": "clear()\nHas no effect.",
    "scene.release_decal() has been removed, call decal.destroy() instead!":
        "release_decal()\nHas no effect. Use the destroy method of the decal.",
    "scene.get_lod_group() was deprecated": "get_lod_group()\nHas no effect.",
    "scene.add_model_to_group() is abandoned, call scene.add_to_group(obj, group_name) instead!":
        "add_model_to_group()\nHas no effect. Use add_to_group.",
    "scene.remove_model_from_group() is abondoned, call scene.remove_from_group(obj, group_name) instead!":
        "remove_model_from_group()\nHas no effect. Use remove_from_group.",
    "scene.hit_wall_by_ray() has been removed! use collision module instead!":
        "hit_wall_by_ray()\nHas no effect. Use scene_col.hit_by_ray.",
    "set_weather() has been removed, call set_macros() instread": "set_weather()\nHas no effect. Use set_macros.",
    "ToString(char *)": "ToString() -> str\nReturns the type and the address of the object.",
    "CreateNode(std::string)":
        "CreateNode(kind) -> node\nMakes a node. The kind is \"Source\", \"Blend\", or \"Layer\".",
    "SetAnimationTree(IAnimationNode *, bool)":
        "SetAnimationTree(node[, activate])\nLets this node and those below it decide the pose.",
    "ActivateAnimationTree()": "ActivateAnimationTree()\nLets the graph decide the pose again.",
    "DeactivateAnimationTree()": "DeactivateAnimationTree()\nStops the graph. The model keeps its pose.",
    "IsAnimationTreeActive()": "IsAnimationTreeActive() -> bool\nReturns whether the graph decides the pose.",
    "SetExitTimeCallback(Float, PyObject *)":
        "SetExitTimeCallback(phase, callable)\nCalls callable() when the node reaches a phase, from 0 to 1.",
    "SetLoop(bool)": "SetLoop(loop)\nSets whether the animation loops.",
    "AddChild(IAnimationNode *)":
        "AddChild(node) -> state\nAdds a child. The result holds its weight, which is 0 at first.",
    "SynchronizeChildren()": "SynchronizeChildren()\nLets all children take the same time for a round.",
    "SetBoneWeight(char *, Float)": "SetBoneWeight(bone, weight)\nSets how much the child moves one bone, from 0 to 1.",
    "SetBoneTreeWeight(char *, Float)":
        "SetBoneTreeWeight(bone, weight)\nSets how much the child moves a bone and all below it, from 0 to 1.",
    "SetAsSyncMaster()": "SetAsSyncMaster()\nLets the other children follow the time of this one.",
    # zidaruz
    "process, that post cocos-ui":
        "add_post_ui_process(technique) -> material\nAdds a filter that changes the finished image with the UI in every "
        "frame. It is a shader effect of your own, for example \"shader/brightness.fx::TShader\". Set its parameters on "
        "the result. Raises an exception if the filter cannot be loaded.",
    "clear process, that post cocos-ui": "clear_post_ui_process()\nRemoves all filters of add_post_ui_process.",
    "sprite frame, that merged":
        "get_merged_sprite_frame(path) -> (x, y, width, height)\nReturns where an image is in the texture that it shares "
        "with others, in points. Returns zeros if it does not share one.",
    "EnableLabelUndoPrepare":
        "enable_label_undo_prepare(enable)\nSets whether labels release the letters of their old text. If not, fonts keep "
        "all letters that they have drawn.",
    "SetTtfLetterCacheRatio":
        "set_ttf_letter_cache_ratio(ratio)\nSets how many letters that no text shows are kept, as a share of all letters "
        "from 0 to 1.",
    # world2d
    "释放绘制所用的批次和渲染技术。无参数。": "Releases what canvases are drawn with. The next frame loads it again.",
    "重新取得绘制所用的渲染技术。无参数。": "Loads what canvases are drawn with. Canvases do this themselves.",
    "立即释放一个二维对象，并把它从所在的画布中移除。": "Destroys a 2D object, and removes it from its canvas.",
    "obj: 要释放的对象": "",
    "world2d.canvas: 场景管理类，无参数":
        "canvas()\nShows 2D objects over the world. It disappears when nothing refers to it anymore.",
    "把对象加到画布的顶层，返回是否成功。名字不能重复。":
        "Adds an object to the canvas. Returns False if there is one with the same name.",
    "把对象作为 parent 的子对象加入，返回是否成功。": "Adds an object that another one carries. Returns whether this was possible.",
    "把对象挂到 parent 之下，返回是否成功。":
        "Lets an object of the canvas be carried by another one. Returns whether this was possible.",
    "移除画布中的所有对象。": "Removes all objects.",
    "canvas.client_to_world(pt)": "canvas.client_to_world(x, y)",
    "参数为 x, y。把窗口坐标转换为画布坐标。": "Converts a pixel of the window to a point of the canvas, a vector2.",
    "把子对象移到顶层，返回是否成功。":
        "Detaches an object from the one that carries it. Its position then counts from the canvas. Returns whether "
        "this was possible.",
    "返回同名的直接子对象的元组，没有时返回 None。": "Returns a tuple of the objects with this name that another one carries, or None.",
    "返回直接子对象的元组，没有时返回 None。": "Returns a tuple of the objects that another one carries, or None.",
    "按名字查找对象，找不到时返回 None。": "Returns the object with this name, or None.",
    "canvas.pick(pt, enable_hit_alpha, flag)": "canvas.pick(pt, enable_hit_alpha = False, flag = 0xffffffff)",
    "返回该点上的对象的列表。":
        "Returns a list of the objects at a point of the canvas. It includes hidden ones. With enable_hit_alpha, the "
        "transparent parts of pictures do not count, if build_alphamap was called.",
    "移除对象及其所有子对象，返回是否成功。": "Removes an object with all that it carries. Returns whether it was there.",
    "canvas.select_with_rect(rc, flag)": "canvas.select_with_rect(inside, left, top, right, bottom, flag = 0xffffffff)",
    "参数为 inside, left, top, right, bottom[, flag]。返回在矩形之内或与矩形相交的对象的列表。":
        "Returns a list of the objects in a rectangle, or also of those that touch it if inside is False.",
    "canvas.select_obj_with_segment(seg_pt1, seg_pt2, flag)": "canvas.select_with_segment(seg_pt1, seg_pt2, flag = 0xffffffff)",
    "返回包围盒的边与线段相交的对象的列表。": "Returns a list of the objects whose bounds a line enters or leaves.",
    "canvas.world_to_client(pt)": "canvas.world_to_client(x, y)",
    "参数为 x, y。把画布坐标转换为窗口坐标。": "Converts a point of the canvas to a pixel of the window, a vector2.",
}
