# -*- coding: utf-8 -*-
from init import find, run, take, write

MENUS = (
    ("de", "Willkommen, {0}!", "Spielstand laden"),
    ("ru", "Добро пожаловать, {0}!", "Загрузить игру"),
    ("vi", "Chào mừng, {0}!", "Tải trò chơi"),
    ("ar", "مرحبا، {0}!", "تحميل اللعبة"),
    ("zh", "欢迎你，{0}！", "读取进度"),
    ("ko", "{0}님, 환영합니다!", "불러오기"),
)


def menus():
    """The greeting and the button of the page, in six languages."""
    write("texts/en.json", find("Load game"))
    for language, hello, load in MENUS:
        write("texts/%s.json" % language, '{"hello": "%s", "load": "%s"}' % (hello, load))
    for example in "def translate", "def set_title", "FcConfigAppFontAddDir", "def prepare_line":
        run(example)
    ui.removeAllChildren()
    ui.addChild(cc.LayerColor.create(cc.Color4B(32, 48, 64, 255), 800, 600))
    for index, (language, _, _) in enumerate(MENUS):
        set_language(language)
        prepare = prepare_line if language == "ar" else unicode
        x, y = 180 + 220 * (index % 3), 345 - 90 * (index // 3)
        greeting = cc.Label.createWithTTF(prepare(translate("hello", "Anna")), "DejaVu Sans", 16)
        greeting.setPosition(x, y + 14)
        button = ccui.Button.create("menu/button.png")
        button.setScale9Enabled(True)
        button.setPosition(x, y - 18)
        set_title(button, prepare(translate("load")))
        for node in greeting, button:
            ui.addChild(node)
    yield take("translate.png", 660, 180)


PICTURES = menus,
