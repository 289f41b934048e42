"""Lists the script API by inspecting the running client."""
import sys
import types

import game3d

PLUGINS = """world collision terrain detour world2d physics2d zidaruz kvmedia kvruvolive ruvomini voice qel social
             kvapp""".split()
OF_A_CLASS_STATEMENT = 1 << 9  # flag of types that are defined by a class statement


def load_plugins():
    for name in PLUGINS:
        game3d.load_plugin(name + ".dll")


def modules():
    """Returns the engine's modules, sorted by name. They have no file, and are not built into the interpreter."""
    return [module for name, module in sorted(sys.modules.items())
            if module and not hasattr(module, "__file__") and name not in sys.builtin_module_names]


def public(holder):
    return [(name, value) for name, value in sorted(vars(holder).items()) if not name.startswith("__")]


def functions(module):
    return [(name, value) for name, value in public(module) if isinstance(value, types.BuiltinFunctionType)]


def kinds():
    """Returns all of the engine's types, even those that no module contains. Base classes come first."""
    names = [module.__name__ for module in modules()]
    found, waiting = set(), [object]
    while waiting:
        kind = waiting.pop()
        if home(kind) in names and not kind.__flags__ & OF_A_CLASS_STATEMENT:
            found.add(kind)
        waiting += type.__subclasses__(kind)
    return sorted(found, key=lambda kind: (len(kind.__mro__), full_name(kind)))


def home(kind):
    """Returns the name of the type's module. Types of animation graphs do not store one, and the type of added_window
    stores "client"."""
    if any(base.__name__ == "PyObjectPlus" for base in kind.__mro__):
        return "world"
    return {"client": "game3d"}.get(kind.__module__, kind.__module__)


def full_name(kind):
    return home(kind) + "." + kind.__name__


def is_attribute(member):
    return isinstance(member, (types.GetSetDescriptorType, types.MemberDescriptorType))
