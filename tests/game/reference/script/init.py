# Writes the reference of the script modules from the client's own help texts. docs/make-reference copies it to docs/.
import os
import re
import sys

import game3d

import english
import surface

HEAD = "<!-- Made by docs/make-reference from the client's own texts. -->\n"


brought_by = {}  # the plug-in of each module that is not available from the start


def init(argument):
    known = surface.modules()
    for plugin in surface.PLUGINS:
        game3d.load_plugin(plugin + ".dll")
        brought_by.update((module.__name__, "`%s.dll`" % plugin) for module in surface.modules() if module not in known)
        known = surface.modules()


def tell(thing):
    """Returns the help text as lines. Raises an exception if the text is not in English."""
    text = (thing.__doc__ or "").decode("gbk").encode("utf-8")
    lines = filter(None, (" ".join(line.split()) for line in text.splitlines()))
    return [english.LINES.get(line, line).decode("ascii") for line in lines]


def block(lines):
    return ["```"] + lines + ["```", ""] if lines else []


def entries(members):
    lines = []
    for name, member in members:
        told = tell(member)
        if not told or not re.search(r"\b%s ?\(" % name, told[0]):
            told.insert(0, name)
        call = r"([\w:<>*, ]+ )?%s\b|\w+\.%s ?\(" % (name, name)
        lines += told[:1] + [line if callable(member) and re.match(call, line) else "    " + line for line in told[1:]]
    return block(lines)


def describe_kind(kind):
    bases = [surface.full_name(base) for base in kind.__bases__ if base is not object]
    members = surface.public(kind)
    attributes = [(name, member) for name, member in members if surface.is_attribute(member)]
    methods = [(name, getattr(kind, name)) for name, _ in members if callable(getattr(kind, name))]
    lines = ["## " + kind.__name__, ""] + ["Derives from `%s`.\n" % base for base in bases] + block(tell(kind))
    lines += ["Methods:", ""] + entries(methods) if methods else []
    return lines + (["Attributes:", ""] + entries(attributes) if attributes else [])


def describe(module, kinds):
    constants = ["%s = %r" % item for item in surface.public(module)
                 if type(item[1]) in (int, long, float, str) and item[0] != item[0].lower()]
    lines = [HEAD + "# " + module.__name__, ""] + block(tell(module))
    lines += ["## Functions", ""] + entries(surface.functions(module)) if surface.functions(module) else []
    for kind in sorted(kinds, key=lambda kind: kind.__name__.lower()):
        lines += describe_kind(kind)
    return lines + (["## Constants", ""] + block(constants) if constants else [])


def start():
    os.mkdir("reference")
    index = [HEAD + "# The script modules", "", "Most of them are there once `game3d.load_plugin` has loaded their plug-in.",
             "", "| module | plug-in | functions | types |", "|---|---|---|---|"]
    for module in surface.modules():
        name = module.__name__
        kinds = [kind for kind in surface.kinds() if surface.home(kind) == name]
        with open("reference/%s.md" % name, "w") as page:
            page.write("\n".join(describe(module, kinds)))
        index.append("| [%s](%s.md) | %s | %d | %d |" % (
            name, name, brought_by.get(name, ""), len(surface.functions(module)), len(kinds)))
    with open("reference/README.md", "w") as page:
        page.write("\n".join(index) + "\n")
    print "The reference is written."
    sys.exit()
