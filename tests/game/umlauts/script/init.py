# -*- coding: utf-8 -*-
# A name, a path and a text may be unicode, as all that `json` reads is: a call does with it what it does with the same
# bytes in UTF-8. Every call is made with words that name something for one of them, so that one which does not understand
# a word gives itself away. `wrong.txt` has what differs.
import json
import os
import re

import careless
import playing
import specimens
import surface

# Files, and what stands in them; see `prepare`.
WORDS = u"""yard/crate.png yard/crate.gim röbt/röbt.gim röbt/röbt.gis yard/crate.mtg camp/fire.sfx flight/round.trk
            panel/pärs.txg panel/ping.xml menu/menu.json meadow/meadow.scn cinema/sunset.mp4 sounds/bö.wav sounds/yard.fev
            yard/air/bö crate head hö häd wäk run step steel shäl späk Tex0 common/shader/model.fx
            common/shader/model.fx::TShader Jörg""".split()
# Few calls take names in lists, or in dictionaries.
FEW = u"röbt/röbt.gim yard/crate.png wäk crate".split()
SHAPES = [(lambda word: word, WORDS), (lambda word: [word], FEW), (lambda word: {word: [word]}, FEW),
          (lambda word: {word: word}, FEW)]
# Arguments that are no texts, but bytes: letters have none.
OF_BYTES = """audio.sound.init_from_raw:1 cc.Image.initWithImageData:1 cc.Image.initWithRawData:1
              cc.Texture2D.initWithData:1 network.rsa_decrypt:1 package.kpkrawwriter.add:2
              package.kpkrawwriter.open:2""".split()
# A string's encoding may stand beside it. Unicode needs none.
ENCODED = "render.text:1 render.text.set_text:1".split()
# What they change is there for all that follow them.
LAST = "game3d.set_resource_root render.set_texture_suffix render.set_texture_appendix".split()

is_hidden = re.compile("__|get_latest_logs").match
is_question = re.compile("get|is|has").match

taken, wrong = set(), set()


def init(argument):
    surface.load_plugins()


def start():
    playing.play(story())


def tell(value):
    """The same for both kinds of strings."""
    if isinstance(value, unicode):
        return value.encode("utf-8")
    if isinstance(value, (tuple, list)):
        return "[%s]" % ", ".join(map(tell, value))
    if isinstance(value, dict):
        return "{%s}" % ", ".join(sorted(tell(item) for item in value.items()))
    text = str(value)
    if "0x" in text:
        text = re.sub(r"0x\w+", "", text)
    if "u'" in text:
        text = re.sub(r"\bu'.*?'", lambda found: repr(eval(found.group()).encode("utf-8")), text)
    return text


def look(thing):
    """What its attributes, and its functions that need no arguments, tell."""
    seen = {}
    for name in dir(thing):
        if is_hidden(name):
            continue
        try:
            member = getattr(thing, name)
            if not callable(member):
                seen[name] = tell(member)
            elif is_question(name):
                seen[name] = tell(member())
        except Exception, error:
            seen[name] = tell(error)
    return seen


def do(owner, reach, form, place, given):
    """What the call gives, and what it changes."""
    victim, arguments = owner(), [make() for make in form]
    arguments[place] = given
    done = {}
    try:
        done["result"] = tell(reach(victim, arguments))
    except (Exception, SystemExit), error:
        done["error"] = "%s: %s" % (type(error).__name__, tell(error))
        if careless.refuses_types(error):
            done["refused"] = True
            return done
    for index, thing in enumerate([victim] + arguments):
        if index != place + 1 and type(thing).__module__ != "__builtin__" or index == 0:
            done.update(("%d.%s" % (index, name), value) for name, value in look(thing).items())
    specimens.stage.keep(victim)
    return done


def encode(given):
    if isinstance(given, unicode):
        return given.encode("utf-8")
    if isinstance(given, list):
        return map(encode, given)
    return dict((encode(key), encode(value)) for key, value in given.items())


def compare(title, member, owner, reach):
    if title in careless.LEFT_OUT:
        return
    careless.note(title)
    probe = owner()
    for form in careless.find_forms(member, lambda form: careless.attempt(reach, (probe, [make() for make in form]))):
        for place in range(len(form)):
            argument = "%s:%d" % (title, place + 1)
            for shape, words in SHAPES:
                compare_argument(argument, shape, words, lambda given: do(owner, reach, form, place, given))


def compare_argument(argument, shape, words, call):
    seen = []
    for word in words:
        if len(specimens.stage.kept) > 99:
            specimens.stage = specimens.Stage()
        text = shape(word)
        careless.note("%s %s" % (argument, tell(text)))
        first = call(encode(text))
        if "refused" in first:  # no string may stand there
            return
        if first in seen:  # that word names nothing here
            continue
        seen.append(first)
        taken.add(argument)
        for turn in range(9):  # what changes by itself does not differ each time, whichever comes first
            if turn % 2:
                second, other = call(encode(text)), call(text)
            else:
                other, second = call(text), call(encode(text))
            if argument in OF_BYTES:
                differing = [] if "error" in other or word == word.encode("ascii", "ignore") else ["error"]
            else:
                differing = [key for key in set(first) | set(other)
                             if first.get(key) == second.get(key) != other.get(key)]
            if not differing:
                break
        if differing and argument not in ENCODED:
            wrong.add(argument)
            with open("wrong.txt", "a") as told:
                told.write("%s %s\n" % (argument, tell(text)))
                for key in sorted(differing):
                    told.write("    %s: %.300s, not %.300s\n" % (key, other.get(key), first.get(key)))
            return


def save():
    """As games do with what a player has typed."""
    name = json.loads('"J\\u00f6rg.json"')
    with open(name, "w") as file:
        json.dump(name, file)
    print "Saved:", name in os.listdir(u"."), json.load(open(name)) == name


def story():
    save()
    yield careless.gather()
    kinds = surface.kinds()
    for kind in kinds:
        heirs = [made for made in kinds if made in careless.makers and issubclass(made, kind)]
        for _ in careless.walk(kind, careless.makers[heirs[0]], compare) if heirs else ():
            yield leave()
        compare(surface.full_name(kind), kind, careless.const(None), lambda _, arguments: kind(*arguments))
        yield leave()
    functions = [(module.__name__ + "." + name, module, function)
                 for module in surface.modules() for name, function in surface.functions(module)]
    for title, module, function in sorted(functions, key=lambda item: item[0] in LAST):
        compare(title, function, careless.const(module), lambda _, arguments: function(*arguments))
        yield leave()
    print "Texts in %d places; many:" % len(taken), len(taken) > 1000
    print "Wrong: %s." % ", ".join(sorted(wrong))


def leave():
    yield
    specimens.stage = specimens.Stage()
