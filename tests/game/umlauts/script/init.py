# -*- coding: utf-8 -*-
# Names, paths and texts can be unicode, for example from `json`. All calls must treat them like the same text in UTF-8.
# The test makes each call with words that are valid names for at least one call, so that calls which do not understand
# unicode give another result. Differences are listed in `wrong.txt`.
import json
import os
import re

import careless
import playing
import specimens
import surface

# Files, and names that they contain. See `prepare`.
WORDS = u"""yard/crate.png yard/crate.gim röbt/röbt.gim röbt/röbt.gis yard/crate.mtg camp/fire.sfx flight/round.trk
            panel/pärs.txg panel/ping.xml menu/menu.json meadow/meadow.scn cinema/sunset.mp4 sounds/bö.wav sounds/yard.fev
            yard/air/bö crate head hö häd wäk run step steel shäl späk Tex0 common/shader/model.fx
            common/shader/model.fx::TShader Jörg""".split()
# Only a few calls take names in lists or dictionaries.
FEW = u"röbt/röbt.gim yard/crate.png wäk crate".split()
SHAPES = [(lambda word: word, WORDS), (lambda word: [word], FEW), (lambda word: {word: [word]}, FEW),
          (lambda word: {word: word}, FEW)]
# These arguments are bytes, not text.
OF_BYTES = """audio.sound.init_from_raw:1 cc.Image.initWithImageData:1 cc.Image.initWithRawData:1
              cc.Texture2D.initWithData:1 network.rsa_decrypt:1 package.kpkrawwriter.add:2
              package.kpkrawwriter.open:2""".split()
# These have a parameter for the string's encoding, which does not apply to unicode.
ENCODED = "render.text:1 render.text.set_text:1".split()
# These change global settings that affect all calls after them.
LAST = "game3d.set_resource_root render.set_texture_suffix render.set_texture_appendix".split()

is_hidden = re.compile("__|get_latest_logs").match
is_question = re.compile("get|is|has").match

taken, wrong = set(), set()


def init(argument):
    surface.load_plugins()


def start():
    playing.play(scenario())


def describe(value):
    """Returns a description that is the same for both kinds of strings."""
    if isinstance(value, unicode):
        return value.encode("utf-8")
    if isinstance(value, (tuple, list)):
        return "[%s]" % ", ".join(map(describe, value))
    if isinstance(value, dict):
        return "{%s}" % ", ".join(sorted(describe(item) for item in value.items()))
    text = str(value)
    if "0x" in text:
        text = re.sub(r"0x\w+", "", text)
    if "u'" in text:
        text = re.sub(r"\bu'.*?'", lambda found: repr(eval(found.group()).encode("utf-8")), text)
    return text


def describe_object(thing):
    """Describes an object by its attributes, and by the results of its functions without parameters."""
    seen = {}
    for name in dir(thing):
        if is_hidden(name):
            continue
        try:
            member = getattr(thing, name)
            if not callable(member):
                seen[name] = describe(member)
            elif is_question(name):
                seen[name] = describe(member())
        except Exception, error:
            seen[name] = describe(error)
    return seen


def do(owner, reach, form, place, given):
    """Returns the result of the call, and what the call has changed."""
    victim, arguments = owner(), [make() for make in form]
    arguments[place] = given
    done = {}
    try:
        done["result"] = describe(reach(victim, arguments))
    except (Exception, SystemExit), error:
        done["error"] = "%s: %s" % (type(error).__name__, describe(error))
        if careless.is_type_error(error):
            done["refused"] = True
            return done
    for index, thing in enumerate([victim] + arguments):
        if index != place + 1 and type(thing).__module__ != "__builtin__" or index == 0:
            done.update(("%d.%s" % (index, name), value) for name, value in describe_object(thing).items())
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
    careless.write_journal(title)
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
        careless.write_journal("%s %s" % (argument, describe(text)))
        first = call(encode(text))
        if "refused" in first:  # a string is not allowed here
            return
        if first in seen:  # this word is not a valid name for this call
            continue
        seen.append(first)
        taken.add(argument)
        for turn in range(9):  # values that change by themselves are sometimes the same, so try several times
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
                told.write("%s %s\n" % (argument, describe(text)))
                for key in sorted(differing):
                    told.write("    %s: %.300s, not %.300s\n" % (key, other.get(key), first.get(key)))
            return


def save():
    """Saves a text that a player has typed, as games do."""
    name = json.loads('"J\\u00f6rg.json"')
    with open(name, "w") as file:
        json.dump(name, file)
    print "Saved:", name in os.listdir(u"."), json.load(open(name)) == name


def scenario():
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
