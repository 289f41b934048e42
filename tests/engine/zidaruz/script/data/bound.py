"""What the kit's modules hold, as the modules themselves tell it."""
import collections
import re

import cc
import ccext
import ccs
import ccui

MODULES = cc, ccext, ccui, ccs

Form = collections.namedtuple('Form', 'is_static result parameters')


def classes():
    return [value for module in MODULES for _, value in sorted(vars(module).items()) if isinstance(value, type)]


def forms_of(method):
    """Read from its documentation; none for what is no bound method."""
    found = re.findall(r'^(static )?(.+) \w+ \( (.*)\) ;$', method.__doc__ or '', re.M)
    return [Form(bool(static), result, [p.split(' = ')[0].strip() for p in parameters.split(' , ') if p])
            for static, result, parameters in found]


def own_methods(owner):
    """Of a class or a module."""
    return [name for name in sorted(vars(owner)) if forms_of(getattr(owner, name))]


def fields_of(cls):
    """Of a value type; none for any other."""
    return cls.__doc__.strip('()').split(', ') if cls.__doc__ else []
