# -*- coding: utf-8 -*-
"""Translations of the Chinese help texts. Game authors know these texts, but the reference is in English."""

LINES = {
    # collision
    "collision.scene_col 单个场景碰撞系统n": "The collision system of one scene.",
    "可以通过world.scene.scene_col获取。": "Also to be had as world.scene.scene_col.",
    "collision.vehicle 载具控制器": "Drives a vehicle.",
    # kvapp
    "当前的Orient，返回值为kvapp.LANDSCAPE/kvapp.PORTRAIT": "LANDSCAPE or PORTRAIT: how the screen is held",
    "设置当前的Orient，orient可取值为kvapp.LANDSCAPE/kvapp.PORTRAIT": "LANDSCAPE or PORTRAIT",
    "返回是否设置成功True/False": "-> bool",
    "callback: callback(orient), 可为None": "callback(orient), or None",
    # media
    "录制视频（桌面上不可用）": "Records a video; not on a desktop.",
    "param: dict，quality 质量，0为最低；duration_limit 最长时间（毫秒）；storage_limit 最大字节数":
        "param: a dict of quality, 0 for the lowest; duration_limit in ms; storage_limit in bytes",
    "返回是否成功开始录制": "-> bool; whether it has begun",
    "返回录制视频的回调或None": "-> what set_capture_video_callback was given, or None",
    "返回选择视频的回调或None": "-> what set_pick_video_callback was given, or None",
    "返回转码的回调或None": "-> what set_transcode_video_callback was given, or None",
    "让玩家选择一个视频文件，结果交给set_pick_video_callback设置的回调":
        "Lets the player choose a video file, which the callback of set_pick_video_callback gets.",
    "返回是否成功开始选择": "-> bool; whether the player can choose now",
    "读取视频文件的信息": "Reads what a video file says of itself.",
    "返回dict：width, height（像素），duration（毫秒），bitrate（kbit/s）；失败时返回None":
        "-> a dict of width and height in pixels, duration in ms, bitrate in kbit/s; or None",
    "callback(status, path)，可为None": "callback(status, path), or None",
    "status为SUCCEEDED/FAILED，不成功时path为None": "status: SUCCEEDED, or FAILED with None for a path",
    "status为SUCCEEDED/FAILED/CANCELLED，不成功时path为None":
        "status: SUCCEEDED, or FAILED or CANCELLED with None for a path",
    "callback(result)，可为None": "callback(result), or None",
    "result: dict，实际使用的各项参数，以及task_id和is_successful":
        "result: a dict of the parameters as they were used, with task_id and is_successful",
    "返回是否支持video_player_textured": "-> bool; whether there is video_player_textured",
    "把视频转码为H.264，结果交给set_transcode_video_callback设置的回调":
        "Makes an H.264 video of another, and tells the callback of set_transcode_video_callback.",
    "param: dict，input_path 源文件；output_path 输出文件；thumbnail_path 首帧图片，可省略；start_time 起点（毫秒）；"
    "duration_limit 最长时间（毫秒），0为到结尾；bit_rate 码率（kbit/s），默认1000；output_width, output_height "
    "输出大小（像素），0为与源相同；keep_aspect 是否裁剪以保持宽高比":
        "param: a dict of input_path, output_path; and, where wanted, thumbnail_path for a picture of the first frame; "
        "start_time and duration_limit in ms, 0 for up to the end; bit_rate in kbit/s, otherwise 1000; output_width and "
        "output_height in pixels, 0 for the video's own; keep_aspect to cut off what does not fit",
    "返回任务id，0表示未能开始": "-> the task's id; 0 when it could not begin",
    "视频播放器基类": "What the players of videos share.",
    "打开视频文件，返回是否成功": "Opens a video file. -> bool",
    "暂停": "Pauses it.",
    "准备播放，之后调用prepared_callback": "Gets it ready to play, and then calls prepared_callback.",
    "准备并从头播放": "Gets it ready, and plays it from the beginning.",
    "关闭文件": "Closes the file.",
    "跳到指定时间（毫秒）": "Jumps to this time, in ms.",
    "设置音量，0到1.0；只有一个音量的播放器使用left": "From 0 to 1.0; a player with only one volume takes the left one.",
    "开始或继续播放；结束或停止后从头播放": "Plays on; from the beginning after its end or a stop.",
    "停止": "Stops it.",
    "播放结束的回调：callback(player, 0, 0)": "callback(player, 0, 0), at the end",
    "当前位置（毫秒），只读": "ms, read only",
    "总时长（毫秒），只读": "ms, read only",
    "出错的回调：callback(player, what, extra)": "callback(player, what, extra)",
    "是否循环播放": "bool",
    "是否正在播放，只读": "bool, read only",
    "准备完成的回调：callback(player, 0, 0)": "callback(player, 0, 0), once it is ready to play",
    "跳转完成的回调：callback(player, 0, 0)": "callback(player, 0, 0), once it has jumped",
    "视频大小(width, height)（像素），只读": "(width, height) in pixels, read only",
    "视频大小改变的回调：callback(player, width, height)": "callback(player, width, height), when that has changed",
    "纹理视频播放器": "Plays a video as a texture.",
    "返回用于render.texture的dyntex.data_provider；第一帧之前返回None":
        "-> a dyntex.data_provider for render.texture; None before the first frame",
    "窗口视频播放器": "Plays a video in a window of its own.",
    "铺满主窗口": "Fills the main window.",
    "显示或隐藏播放窗口": "Shows the window, or hides it.",
    "是否铺满主窗口，只读": "bool, read only; whether it fills the main window",
    "缩放方式：SM_NO_SCALE/SM_SHOW_ALL/SM_EXACT_FIT/SM_NO_BORDER":
        "SM_NO_SCALE, SM_SHOW_ALL, SM_EXACT_FIT or SM_NO_BORDER",
    "点击播放窗口的回调：callback(player, 0, 0)": "callback(player, 0, 0), for a click on the video",
    "点击主窗口的回调：callback(player, 0, 0)": "callback(player, 0, 0), for a click on the main window",
    "播放窗口在主窗口中的(x, y, width, height)（像素）；None为铺满":
        "(x, y, width, height) in the main window, in pixels; None to fill it",
    # voice
    "转换格式": "Converts a sound file beside the game.",
    "同步转换格式": "Converts a sound file, and waits for it.",
    "获取指定类型的语音识别服务, 可能为None": "The service that recognises speech, or None.",
    "rec: 服务的类型, 例如ostrel或baidu": "rec: the kind of service, as \"ostrel\" or \"baidu\"",
    "是否正在录音": "Whether it records.",
    "播放语音, 返回语音的id": "Plays a sound file. -> the voice's id",
    "path: 绝对路径或URL": "path: an absolute one, or a URL",
    "play_voice(path, volume = 1.0)": "play_voice(path, volume = 10.0)",
    "volume: 音量, 可以大于1.0": "volume: 1.0 as it was recorded; may be more",
    "设置播放回调": "Who hears how the playing goes.",
    "开始录音": "Begins to record.",
    "format: 文件格式, 例如wav或amr": "format: the file's, as \"wav\" or \"amr\"",
    "channel: 声道数, 1或2, 语音识别一般需要单声道": "channel: how many, 1 or 2; recognising speech mostly wants 1",
    "samplerate: 采样率, 语音识别一般为8k或16k": "samplerate: recognising speech mostly wants 8000 or 16000",
    "amplifier: 录音增益": "amplifier: a factor for the volume",
    "停止录音": "Ends the recording.",
    "停止播放语音": "Ends the playing.",
    "等待格式转换完成": "Waits until all files are converted.",
    # world2d
    "释放绘制所用的批次和渲染技术。无参数。": "Lets go of what canvases are drawn with.",
    "重新取得绘制所用的渲染技术。无参数。": "Gets again what canvases are drawn with.",
    "立即释放一个二维对象，并把它从所在的画布中移除。": "Ends a 2D object at once, and takes it out of its canvas.",
    "obj: 要释放的对象": "obj: the object",
    "world2d.canvas: 场景管理类，无参数": "canvas(): 2D objects, and the view on them",
    "把对象加到画布的顶层，返回是否成功。名字不能重复。": "Adds it at the top. -> bool; each name is there once",
    "把对象作为 parent 的子对象加入，返回是否成功。": "Adds it below the parent. -> bool",
    "把对象挂到 parent 之下，返回是否成功。": "Hangs an object of the canvas below another. -> bool",
    "移除画布中的所有对象。": "Removes all objects.",
    "canvas.client_to_world(pt)": "canvas.client_to_world(x, y)",
    "参数为 x, y。把窗口坐标转换为画布坐标。": "-> vector2: what lies there in the window, in the canvas's units",
    "把子对象移到顶层，返回是否成功。": "Moves a child to the top. -> bool",
    "返回同名的直接子对象的元组，没有时返回 None。": "-> a tuple of the parent's own children with that name, or None",
    "返回直接子对象的元组，没有时返回 None。": "-> a tuple of the parent's own children, or None",
    "按名字查找对象，找不到时返回 None。": "-> the object, or None",
    "返回该点上的对象的列表。": "-> a list of the objects at that point",
    "移除对象及其所有子对象，返回是否成功。": "Removes it with all that hangs below. -> bool",
    "canvas.select_with_rect(rc, flag)": "canvas.select_with_rect(inside, left, top, right, bottom[, flag])",
    "参数为 inside, left, top, right, bottom[, flag]。返回在矩形之内或与矩形相交的对象的列表。":
        "-> a list of the objects that lie inside the rectangle, or that meet it",
    "canvas.select_obj_with_segment(seg_pt1, seg_pt2, flag)": "canvas.select_with_segment(seg_pt1, seg_pt2, flag)",
    "返回包围盒的边与线段相交的对象的列表。": "-> a list of the objects whose borders the segment meets",
    "canvas.world_to_client(pt)": "canvas.world_to_client(x, y)",
    "参数为 x, y。把画布坐标转换为窗口坐标。": "-> vector2: where that is in the window",
}
