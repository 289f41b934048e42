"""Calls every bound method on every class that has it: dead, with wrong arguments, and with extreme ones.

It learns the methods and their parameters from the modules, and makes objects with their static methods. A new class
needs a line here only when none of those makes one (MAKERS), or when a method needs a certain text or file (TEXTS, FILES).
"""
import os
import re
import sys

import bound
import cc
import ccui
import kit

NAN, INF = float('nan'), float('inf')
TRACE = os.environ.get('KIVO_WALK_TRACE')

# The first of each is the ordinary one.
FLOATS = [1, 0, -1, NAN, INF, -INF, 3e38, 1e-45]
INTEGERS = {
    'unsigned char': [1, 0, 255],
    'unsigned short': [1, 0, 65535],
    'int': [1, 0, -1, 2 ** 31 - 1, -2 ** 31],
    'unsigned int': [1, 0, 2 ** 32 - 1],
    'long': [1, 0, -1, 2 ** 63 - 1, -2 ** 63],
    'unsigned long': [1, 0, 2 ** 63 - 1],
}
TEXTS = ['picture.tga', 'sheet.plist', 'sparks.plist', 'layout.json', 'frame', '', '.', '/', '../..', 'a\0b', '\xff%s%n', u'\U0001f600', 'x' * 70000]
DATA = [{'a': [1, 'b']}, {}, {'': {'': None}}]
FONTS = [{}, {'fontFilePath': 'picture.tga'}, {'outlineSize': 2}, {'outlineSize': 2 ** 31 - 1}] + [
    {'fontSize': size, 'distanceFieldEnabled': scaled, 'glyphs': 1} for size in FLOATS for scaled in (False, True)]
FILES = {
    'layout.json': '''{nodeTree: {classname: "Button", name: "root", images: [{name: "picture.tga"}]},
        timeline: {duration: 9, tracks: [{node: "root", property: "x", keys: [{}, {frame: 9, value: 9}]}]}}''',
    'picture.tga': '\0\0\2' + '\0' * 9 + '\4\0\4\0\x20\x28' + '\xff' * 64,
    'sparks.plist': """<plist><dict><key>maxParticles</key><integer>5</integer><key>duration</key><real>-1</real>
        <key>particleLifespan</key><real>1</real></dict></plist>""",
    'sheet.plist': """<plist><dict><key>frames</key><dict><key>frame</key><dict><key>frame</key>
        <string>{{0,0},{2,2}}</string></dict></dict><key>metadata</key><dict><key>textureFileName</key>
        <string>picture.tga</string></dict></dict></plist>""",
}


def _picture():
    image = cc.Image.create()
    assert image.initWithImageFile('picture.tga')
    return image


def _rich(label):
    if isinstance(label, cc.Label):
        label.setRichMode(True)
    label.setString('a #E(run)#Rb#e#p(frame)\nc')
    return label


def _filled(view):
    view.setContentSize(cc.Size(20, 20))
    for i in range(3):
        item = ccui.Button.create('picture.tga')
        view.addChild(item, 0, 'item')
    view.forceDoLayout()
    return view


# Objects that no static method makes, or only empty.
MAKERS = {
    'GLView': lambda: cc.Director.getInstance().getOpenGLView(),
    'TextureCache': lambda: cc.Director.getInstance().getTextureCache(),
    'Texture2D': lambda: cc.Director.getInstance().getTextureCache().addImage('picture.tga'),
    'Image': _picture,
    'Label': lambda: _rich(cc.Label.createWithTTF('', '', 12)),
    'LabelNew': lambda: cc.LabelNew.create('a b', '', 12),
    'LabelRich': lambda: _rich(cc.LabelRich.create()),
    'TextFieldTTF': lambda: cc.TextFieldTTF.create('a b', 'DejaVu Sans', 12),
    'ListView': lambda: _filled(ccui.ListView.create()),
    'CircleListView': lambda: _filled(ccui.CircleListView.create()),
    'StepListView': lambda: _filled(ccui.StepListView.create()),
    'PageView': lambda: _filled(ccui.PageView.create()),
    'RichText': lambda: ccui.RichText.create('a<u>b c</u>\n<img=picture.tga>', 'DejaVu Sans', 12, cc.Size(20, 0)),
    'ActionTimeline': lambda: cc.CSLoader.createTimeline('layout.json'),
    'Sprite': lambda: cc.Sprite.create('picture.tga'),
    'ParticleSystem': lambda: cc.ParticleSystem.create('sparks.plist'),
}
# Parameters that scripts cannot fill.
UNBOUND_TYPES = ['cocos2d::FontDefinition']


def _listen(listener, setter, send):
    def lend(use):
        made = listener.create()
        getattr(made, setter)(lambda *arguments: use(arguments))
        _dispatcher().addEventListenerWithFixedPriority(made, -1)
        send()
        _dispatcher().removeAllEventListeners()
    return lend


def _lend_custom(use):
    _dispatcher().addCustomEventListener('lent', lambda event: (_dispatcher().removeAllEventListeners(), use([event])))
    _dispatcher().dispatchCustomEvent('lent')


# Each calls back with objects that live only during a callback.
LENDERS = [
    _listen(cc.EventListenerKeyboard, 'setOnKeyPressedCallback', lambda: kit.press(cc.KEYCODE_KEY_A)),
    _listen(cc.EventListenerMouse, 'setOnMouseDownCallback', lambda: kit.click(1, 1)),
    _listen(cc.EventListenerTouchOneByOne, 'setOnTouchBeganCallback', lambda: kit.click(1, 1)),
    _lend_custom,
]


def _dispatcher():
    return cc.EventDispatcher.getInstance()


def _is_alive(value):
    try:
        return not isinstance(value, cc.Ref) or value.getReferenceCount() > 0
    except RuntimeError:
        return False


def _untie(node):
    """A node and a user object that leads back to it would hold each other."""
    node.setUserObject(cc.Node.create())
    for child in node.getChildren():
        _untie(child)


class Unfillable(Exception):
    pass


class Walk(object):
    def __init__(self, folder):
        self.folder = folder
        for name, content in FILES.items():
            with open(os.path.join(folder, name), 'wb') as made:
                made.write(content)
        os.makedirs(os.path.join(folder, 'written/a/b'))
        self.restart()
        self.faults = []
        self.walked = set()
        self.classes = {cls.__name__: cls for cls in bound.classes()}
        self.makers = {self.classes[name]: maker for name, maker in MAKERS.items()}
        self.makers.update((cls, self.values_of(cls)[0]) for cls in bound.classes() if bound.fields_of(cls))
        self.lent = []
        self.callbacks = [lambda *_: True, lambda *_: 1 / 0, self.destroy_all]

    def restart(self):
        kit.restart()
        cc.CSLoader.setIsLoadTexture(True)  # these two outlast it
        cc.CSLoader.setLoadTextureLimit(0.01, 15)
        cc.FileUtils.getInstance().addSearchPath(self.folder, True)
        cc.FileUtils.getInstance().setWritablePath(os.path.join(self.folder, 'written/a/b'))
        cc.SpriteFrameCache.getInstance().addSpriteFramesWithFile('sheet.plist')
        self.scene = cc.Scene.create()
        self.scene.retain()
        cc.Director.getInstance().runWithScene(self.scene)
        cc.Director.getInstance().updateLogic()

    # --- Arguments: each is a function that makes one, since a tick ends what was made before

    def destroy_all(self, *_):
        self.scene.removeAllChildren()
        _dispatcher().removeAllEventListeners()
        cc.ActionManager.getInstance().removeAllActions()

    def values_of(self, cls):
        made = []
        for number in [1, 2] + FLOATS[1:] + [255]:
            try:
                value = cls(*[number] * len(bound.fields_of(cls)))
                made.append(lambda value=value: cls(value))
            except TypeError:
                pass
        return made

    def objects_of(self, cls):
        made = [maker for other, maker in sorted(self.makers.items(), key=lambda (c, _): (len(c.__mro__), c.__name__))
                if issubclass(other, cls)]
        made += [lambda value=value: value for value in self.lent if isinstance(value, cls)]
        return made + ([lambda: self.scene] if isinstance(self.scene, cls) else [])

    def choices_for(self, spelled):
        constant = lambda values: [lambda value=value: value for value in values]
        last = re.sub(r'.*::| const|\*', '', spelled)
        if spelled.startswith('std::function<'):
            return constant(self.callbacks)
        if spelled.startswith('std::vector<'):
            items = self.choices_for(spelled[len('std::vector<'):-1].strip())
            return [lambda item=item: [item()] * 3 for item in items] + constant([()])
        if spelled in INTEGERS:
            return constant(INTEGERS[spelled])
        if spelled in ('float', 'double'):
            return constant(FLOATS)
        if spelled == 'bool':
            return constant([True, False])
        if spelled in ('std::string', 'const char*', 'cocos2d::Data'):
            return constant(text for text in TEXTS if isinstance(text, str) or last != 'Data')
        if spelled == 'PyObject*':
            return [object]
        if last in ('Value', 'ValueMap'):
            return constant(DATA)
        if last == 'TTFConfig':
            return constant(FONTS)
        if last in self.classes:
            cls = self.classes[last]
            return self.values_of(cls) if bound.fields_of(cls) else self.objects_of(cls)
        scope = spelled.split('::')[-2] if '::' in spelled else ''
        prefix = ((scope + '_' if scope[:1].isupper() else '') + last + '_').upper()
        return constant(value for name, value in sorted(vars(cc).items()) if name.startswith(prefix))

    def all_choices(self, form):
        choices = [self.choices_for(spelled) for spelled in form.parameters]
        if not all(choices):
            raise Unfillable
        return choices

    def variations(self, form):
        """The ordinary arguments; each varied alone; all varied at once."""
        choices = self.all_choices(form)
        ordinary = [choice[0] for choice in choices]
        yield ordinary
        for i, choice in enumerate(choices):
            for other in choice[1:]:
                yield ordinary[:i] + [other] + ordinary[i + 1:]
        if len(choices) > 1:
            for k in range(1, max(map(len, choices))):
                yield [choice[k % len(choice)] for choice in choices]

    def find_makers(self):
        """Until no more are found: some objects are made of others."""
        count = None
        while count != len(self.makers):
            count = len(self.makers)
            for cls in bound.classes():
                for name in bound.own_methods(cls):
                    for form in bound.forms_of(getattr(cls, name)):
                        if form.is_static and cls not in self.makers and re.match('create|getInstance', name):
                            self.try_maker(cls, getattr(cls, name), form)

    def try_maker(self, cls, method, form):
        try:
            for arguments in self.variations(form):
                maker = lambda arguments=arguments: method(*[make() for make in arguments])
                if type(maker()) is cls:
                    self.makers[cls] = maker
                    return
        except Unfillable:
            pass

    # --- Calls

    def call(self, owner, name, arguments, definer=None):
        """The error's text, or None. What comes of it is put to work. A `definer` gives a method that the owner hides."""
        if definer is ccui.RichText:  # one point wide, it has a label for each letter
            arguments = [each[:1000] if isinstance(each, str) else each for each in arguments]
        if TRACE:
            sys.__stderr__.write('%r.%s%.200r\n' % (owner, name, arguments))
        try:
            method = getattr(owner, name) if definer in (None, owner) else getattr(definer, name).__get__(owner)
            result = method(*arguments)
        except (RuntimeError, TypeError, ValueError) as error:
            return str(error)
        self.put_to_work(result)

    def put_to_work(self, value):
        if not _is_alive(value):
            return
        if isinstance(value, cc.Node) and not value.isRunning() and not value.getParent():
            self.scene.addChild(value)
        elif isinstance(value, cc.Action) and not value.getTarget():
            node = cc.Node.create()
            self.scene.addChild(node)
            node.runAction(value)
        elif isinstance(value, cc.EventListener):
            _dispatcher().addEventListenerWithSceneGraphPriority(value, self.scene)

    def play_and_clear(self):
        if self.lent:
            return
        for step in range(2):
            kit.tick(0.6)
            kit.draw()
            kit.press(cc.KEYCODE_KEY_A)
            kit.click(1, 1)
            cc.Director.getInstance().updateLogic()
        _untie(self.scene)
        self.scene.release()
        self.restart()

    def walk_extremes(self, make_owner, definer, name):
        for form in bound.forms_of(getattr(definer, name)):
            try:
                for i, arguments in enumerate(self.variations(form)):
                    owner = definer if form.is_static else make_owner()
                    self.put_to_work(owner)
                    error = self.call(owner, name, [make() for make in arguments], definer)
                    if i == 0 and re.match('cannot (convert|resolve)|function takes|self ==', error or ''):
                        self.faults.append('%r.%s refuses what it declares: %s' % (owner, name, error))
                self.walked.add((definer, name, tuple(form.parameters)))
            except Unfillable:
                pass
            self.play_and_clear()

    def walk_wrong(self, make_owner, definer, name):
        for form in bound.forms_of(getattr(definer, name)):
            try:
                ordinary = next(self.variations(form))
            except Unfillable:
                continue
            for i, spelled in enumerate(form.parameters):
                wrongs = [object(), [object()], 10 ** 400, cc.Node.__new__(cc.Node)]
                cls = self.classes.get(re.sub(r'.*::|\*', '', spelled))
                wrongs += [None, cls.__new__(cls)] if cls and issubclass(cls, cc.Ref) else []
                for wrong in wrongs if spelled != 'PyObject*' else []:
                    arguments = [make() for make in ordinary]
                    arguments[i] = wrong
                    error = self.call(definer if form.is_static else make_owner(), name, arguments, definer)
                    if not re.match('cannot (convert argument %d|resolve)' % (i + 1), error or ''):
                        self.faults.append('%s.%s takes %.40r as %s: %s' % (definer.__name__, name, wrong, spelled, error))

    def walk_dead(self, cls):
        for name in bound.own_methods(cls):
            error = bound.forms_of(getattr(cls, name))[0].is_static or self.call(cls.__new__(cls), name, [])
            if error is not True and not re.match(r'self == NULL in \w+_%s_%s: ' % (cls.__name__, name), error or ''):
                self.faults.append('a dead %s answers %s with %s' % (cls.__name__, name, error))

    def walk_class(self, cls, make_owner):
        """With the methods of its bases, which it may override."""
        for definer in cls.__mro__:
            for name in bound.own_methods(definer):
                if definer is cls or not bound.forms_of(getattr(definer, name))[0].is_static:
                    if definer is cls or definer not in self.makers:
                        self.walk_wrong(make_owner, definer, name)
                    self.walk_extremes(make_owner, definer, name)

    def walk_lent(self, values):
        if self.lent:
            return
        self.lent = [value for value in values if isinstance(value, cc.Ref)]
        for value in self.lent:
            self.walk_class(type(value), lambda: value)
        for cls in bound.classes():
            for name in bound.own_methods(cls):
                forms = bound.forms_of(getattr(cls, name))
                if cls in self.makers and any((cls, name, tuple(f.parameters)) not in self.walked for f in forms):
                    self.walk_extremes(self.makers[cls], cls, name)
        self.lent = []

    def run(self):
        self.find_makers()
        for module in bound.MODULES:
            for name in bound.own_methods(module):
                self.walk_wrong(None, module, name)
                self.walk_extremes(None, module, name)
        for cls in bound.classes():
            if issubclass(cls, cc.Ref):
                self.walk_dead(cls)
            if cls in self.makers:
                self.walk_class(cls, self.makers[cls])
        for lend in LENDERS:
            lend(self.walk_lent)

        for cls in bound.classes():
            for name in bound.own_methods(cls):
                for form in bound.forms_of(getattr(cls, name)):
                    if (cls, name, tuple(form.parameters)) not in self.walked and not set(form.parameters) & set(UNBOUND_TYPES):
                        self.faults.append('%s.%s%s was never called' % (cls.__name__, name, form.parameters))
        return self.faults


def walk(folder):
    """The faults, a line each. The folder is an empty one."""
    return Walk(folder).run()
