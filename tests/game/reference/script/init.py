# Writes the reference of the script modules from the client's own help texts. docs/make-reference copies it to docs/.
import fnmatch
import os
import re
import sys
import types

import game3d

import english
import kit
import subjects
import surface

HEAD = "<!-- Made by docs/make-reference from the client's own texts. -->\n"


brought_by = {}  # the plug-in of each module that is not there from the start
used_texts = set()  # keys of kit.TEXTS


def init(argument):
    known = surface.modules()
    for plugin in surface.PLUGINS:
        game3d.load_plugin(plugin + ".dll")
        brought_by.update((module.__name__, plugin + ".dll") for module in surface.modules() if module not in known)
        known = surface.modules()


def get_help(thing):
    """Returns the help text as lines. Raises an exception if the text is not in English."""
    text = (thing.__doc__ or "").decode("gbk").encode("utf-8")
    lines = filter(None, (" ".join(line.split()) for line in text.splitlines()))
    return [each.decode("ascii") for line in lines for each in english.LINES.get(line, line).splitlines()]


# A quoted name, a call, a path with dots and slashes, a name with underscores, and what Python calls its constants.
CODE = "|".join([r'"\w*_\w*"', r"\w+(?:\.\w+)*\((?:[^()]|\([^()]*\))*\)", r"[A-Za-z][\w/]*(?:\.\w+)+(?:::\w+)?",
                 r"\w*_\w*", r"\b(?:True|False|None)\b"])


def mark_code(text):
    """Markdown that shows names, calls and constants as code, and all else as it is."""
    pieces = re.split(r"(%s)" % CODE, text)
    return "".join("`%s`" % piece if i % 2 else re.sub(r"([*<\[\]])", r"\\\1", piece) for i, piece in enumerate(pieces))


# --- The UI kit tells its methods' forms as declarations in C++

PLAIN_TYPES = [(r"\bconst\b|[&*]|\w+::|\bcocos2d\b", ""), (r"\bRefPtr<(\w+)>", r"\1"),
               (r"\b(unsigned )?(char|short|int|long)\b", "int"), (r"\bint (?=int)", ""),
               (r"\bdouble\b", "float"), (r"\bstring\b", "str"), (r"\bPyObject\b", "object")]


def python_type(declared):
    if re.match(r"(const )?char ?(const ?)?\*", declared):
        return declared.replace("const char*", "str")
    for pattern, plainer in PLAIN_TYPES:
        declared = re.sub(pattern, plainer, declared)
    declared = re.sub(r"function<\w+ ?\((.*)\)>", r"callback(\1)", declared)
    declared = re.sub(r"(?:vector|WalkList)<(\w+) *>", r"[\1]", declared)
    return re.sub(r" +(?=[,)\]=]|$)", "", re.sub(" +", " ", declared)).replace("=", " =").strip()


def python_form(line, owner):
    """The call as scripts write it, of a declaration; None for any other line."""
    declared = re.match(r"(static )?(.+?) (\w+) \( (.*?) ?\) ;$", line)
    if not declared:
        return None
    is_static, result, name, parameters = declared.groups()
    result = owner if "Box<" in result else python_type(result)
    return "%s%s(%s)%s" % (owner + "." if is_static and owner else "", name,
                           ", ".join(python_type(each) for each in parameters.split(" , ") if each),
                           "" if result == "void" else " -> " + result)


def find_text(home, owner, name):
    """Returns the text for a member of a module or class that has none itself."""
    path = ".".join(filter(None, (owner, name)))
    keys = [key for key in (home + "." + path, path) if key in kit.TEXTS]
    if not keys and home in kit.MODULES:
        keys = sorted((key for key in kit.TEXTS if fnmatch.fnmatchcase(path, key)), key=len, reverse=True)
    if keys:
        used_texts.add(keys[0])
        return kit.TEXTS[keys[0]]
    getter = re.match("(?:get|is)([A-Z].*)", name)
    setter = getter and re.match(r"Sets (.*?\.)(?: |$)", find_text(home, owner, "set" + getter.group(1)))
    return "Returns " + setter.group(1) if setter else ""


# --- Pages

def describe_member(name, member, home, owner=""):
    """The forms in which scripts write it, and what it does."""
    forms, sentences = [], []
    for line in get_help(member):
        form = python_form(line, owner)
        if form or callable(member) and re.match(r"(\w+\.)*%s ?\(" % name, line):
            forms.append(form or line.rstrip(":,"))
        elif home in kit.MODULES and re.match(r"\([\w, ]+\)$", line):  # the arguments of a type
            forms.append(name + line)
        else:
            sentences.append(line)
    sentences.append(find_text(home, owner, name))
    if not callable(member) and sentences[0]:
        kind, _, sentences[0] = sentences[0].partition(": ")
        forms = [name + ": " + kind]
    if isinstance(member, types.BuiltinFunctionType):
        forms = forms or [name + "()"]
    return forms or [name], mark_code(" ".join(filter(None, sentences)))


def entries(members, home, owner=""):
    lines = []
    for name, member in members:
        forms, text = describe_member(name, member, home, owner)
        lines += ["\\\n  ".join(["- " + "\\\n  ".join("**`%s`**" % form for form in forms)] + [text] * bool(text))]
    return lines + [""]


def describe_kind(kind):
    bases = [surface.full_name(base) for base in kind.__bases__ if base is not object]
    members = surface.public(kind)
    attributes = [(name, member) for name, member in members if surface.is_attribute(member)]
    methods = [(name, getattr(kind, name)) for name, _ in members if callable(getattr(kind, name))]
    home = surface.home(kind)
    forms, text = describe_member(kind.__name__, kind, home)
    lines = ["## " + kind.__name__, ""]
    lines += ["\\\n".join("**`%s`**" % form for form in forms), ""] if forms != [kind.__name__] else []
    lines += [text, ""] if text else []
    lines += ["Derives from [%s](%s.md#%s), and has all its members." % ((base,) + tuple(base.lower().rsplit(".", 1)))
              for base in bases]
    lines += [""] if bases else []
    lines += ["### Methods of " + kind.__name__, ""] + entries(methods, home, kind.__name__) if methods else []
    lines += ["### Attributes of " + kind.__name__, ""] + entries(attributes, home, kind.__name__) if attributes else []
    return lines


def describe(module, kinds):
    name = module.__name__
    subject, page = subjects.SUBJECTS[name]
    constants = ["%s = %r" % item for item in surface.public(module)
                 if type(item[1]) in (int, long, float, str) and item[0] != item[0].lower()]
    lines = [HEAD + "# " + name, "", subject + (" See %s." % page if page else ""), ""]
    if name in brought_by:
        lines += ["Before you import it, call `game3d.load_plugin(\"%s\")`." % brought_by[name], ""]
    lines += [kit.NOTE, ""] if name in kit.MODULES else []
    if len(kinds) > 1:
        lines += ["Types: " + ", ".join("[%s](#%s)" % (kind.__name__, kind.__name__.lower()) for kind in kinds), ""]
    lines += ["## Functions", ""] + entries(surface.functions(module), name) if surface.functions(module) else []
    for kind in kinds:
        lines += describe_kind(kind)
    if name not in kit.MODULES and any(" = " in line for line in lines if line.startswith("- **`")):
        lines[4:4] = ["Functions and methods do not accept the names of parameters: write `scene.create_camera(True)`, not "
                      "`scene.create_camera(active=True)`. Some constructors accept them, such as "
                      "`world.sfx(\"fire.sfx\", scene=scene)`.", ""]
    return lines + (["## Constants", "", "```"] + constants + ["```", ""] if constants else [])


def start():
    os.mkdir("reference")
    index = [HEAD + "# The script modules", "",
             "Every module, type, and member that the client offers to scripts. For explanations and examples, see "
             "[the other pages](../README.md).", "", "| Module | Plug-in | What it is for |", "|---|---|---|"]
    for module in surface.modules():
        name = module.__name__
        kinds = [kind for kind in surface.kinds() if surface.home(kind) == name]
        with open("reference/%s.md" % name, "w") as page:
            page.write("\n".join(describe(module, sorted(kinds, key=lambda kind: kind.__name__.lower()))))
        index.append("| [%s](%s.md) | %s | %s |" % (
            name, name, "`%s`" % brought_by[name] if name in brought_by else "", subjects.SUBJECTS[name][0]))
    with open("reference/README.md", "w") as page:
        page.write("\n".join(index) + "\n")
    unused_texts = set(kit.TEXTS) - used_texts
    if unused_texts:
        raise NameError("kit.py describes what does not exist: " + ", ".join(sorted(unused_texts)))
    print "The reference is written."
    sys.exit()
