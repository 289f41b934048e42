# Writes the reference of the script modules from the client's own help texts. docs/make-reference copies it to docs/.
import os
import re
import sys

import game3d

import english
import kit
import subjects
import surface

HEAD = "<!-- Made by docs/make-reference from the client's own texts. -->\n"


brought_by = {}  # the plug-in of each module that is not there from the start
untold = dict(kit.TEXTS)


def init(argument):
    known = surface.modules()
    for plugin in surface.PLUGINS:
        game3d.load_plugin(plugin + ".dll")
        brought_by.update((module.__name__, plugin + ".dll") for module in surface.modules() if module not in known)
        known = surface.modules()


def tell(thing):
    """Returns the help text as lines. Raises an exception if the text is not in English."""
    text = (thing.__doc__ or "").decode("gbk").encode("utf-8")
    lines = filter(None, (" ".join(line.split()) for line in text.splitlines()))
    return [each.decode("ascii") for line in lines for each in english.LINES.get(line, line).splitlines()]


# A quoted name, a call, a path with dots, a name with underscores, and what Python calls its constants.
CODE = "|".join([r'"\w*_\w*"', r"\w+(?:\.\w+)*\((?:[^()]|\([^()]*\))*\)", r"[A-Za-z]\w*(?:\.\w+)+", r"\w*_\w*",
                 r"\b(?:True|False|None)\b"])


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
    declared = re.sub(r"(?:vector|WalkList)<(\w+)>", r"[\1]", declared)
    return re.sub(r" +(?=[,)\]=]|$)", "", re.sub(" +", " ", declared)).replace("=", " =").strip()


def python_form(line, owner):
    """The call as scripts write it, of a declaration; None for any other line."""
    declared = re.match(r"(static )?(.+?) (\w+) \( (.*?) ?\) ;$", line)
    if not declared:
        return None
    is_static, result, name, parameters = declared.groups()
    result = python_type(result)
    return "%s%s(%s)%s" % (owner + "." if is_static and owner else "", name,
                           ", ".join(python_type(each) for each in parameters.split(" , ") if each),
                           "" if result == "void" else " -> " + result)


# --- Pages

def describe_member(name, member, owner=""):
    """The forms in which scripts write it, and what it does."""
    forms, sentences = [], []
    for line in tell(member):
        form = python_form(line, owner)
        if form or callable(member) and re.match(r"(\w+\.)*%s ?\(" % name, line):
            forms.append(form or line.rstrip(":,"))
        else:
            sentences.append(line)
    sentences.append(untold.pop("%s.%s" % (owner, name), ""))
    if not callable(member) and sentences[0]:
        kind, _, sentences[0] = sentences[0].partition(": ")
        forms = [name + ": " + kind]
    return forms or [name], mark_code(" ".join(filter(None, sentences)))


def entries(members, owner=""):
    lines = []
    for name, member in members:
        forms, text = describe_member(name, member, owner)
        lines += ["\\\n  ".join(["- " + "\\\n  ".join("**`%s`**" % form for form in forms)] + [text] * bool(text))]
    return lines + [""]


def describe_kind(kind):
    bases = [surface.full_name(base) for base in kind.__bases__ if base is not object]
    members = surface.public(kind)
    attributes = [(name, member) for name, member in members if surface.is_attribute(member)]
    methods = [(name, getattr(kind, name)) for name, _ in members if callable(getattr(kind, name))]
    forms, text = describe_member(kind.__name__, kind)
    lines = ["## " + kind.__name__, ""]
    lines += ["\\\n".join("**`%s`**" % form for form in forms), ""] if forms != [kind.__name__] else []
    lines += [text, ""] if text else []
    lines += ["Derives from [%s](%s.md#%s), and has all its members." % ((base,) + tuple(base.lower().rsplit(".", 1)))
              for base in bases]
    lines += [""] if bases else []
    lines += ["### Methods of " + kind.__name__, ""] + entries(methods, kind.__name__) if methods else []
    lines += ["### Attributes of " + kind.__name__, ""] + entries(attributes, kind.__name__) if attributes else []
    return lines


def describe(module, kinds):
    name = module.__name__
    subject, page = subjects.SUBJECTS[name]
    constants = ["%s = %r" % item for item in surface.public(module)
                 if type(item[1]) in (int, long, float, str) and item[0] != item[0].lower()]
    lines = [HEAD + "# " + name, "", subject + (" See %s." % page if page else ""), ""]
    if name in brought_by:
        lines += ["Before you import it, call `game3d.load_plugin(\"%s\")`." % brought_by[name], ""]
    if len(kinds) > 1:
        lines += ["Types: " + ", ".join("[%s](#%s)" % (kind.__name__, kind.__name__.lower()) for kind in kinds), ""]
    lines += ["## Functions", ""] + entries(surface.functions(module)) if surface.functions(module) else []
    for kind in kinds:
        lines += describe_kind(kind)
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
    if untold:
        raise NameError("kit.py describes what there is not: " + ", ".join(untold))
    print "The reference is written."
    sys.exit()
