"""Makes the define template of an effect, x.kfx.json. The effect cache ignores effects without one.

The template is made from the sources, and lists every macro that can be set from outside: macros that get a default
under #ifndef, and macros that are tested without being defined. If one were missing, two variants of an effect would
share one file of the cache. The check code is a hash of all sources, so that cached files become invalid when one of
them changes.
"""
import collections
import hashlib
import json
import os
import re

KEY_BITS = 64
COMMENT = re.compile(r'//[^\n]*|/\*.*?\*/', re.DOTALL)
INCLUDE = re.compile(r'^\s*#\s*include "(.+?)"', re.MULTILINE)
SHADER = re.compile(r'Shader\s*=\s*"(.+?)(\.[vp]s)"')
DEFAULT = re.compile(r'^\s*#\s*ifndef (\w+)\s+#\s*define \1 +(-?\w+)\s+#\s*endif', re.MULTILINE)
DEFINE = re.compile(r'^\s*#\s*define (\w+)', re.MULTILINE)
CONDITION = re.compile(r'^\s*#\s*(?:if|ifdef|ifndef|elif)\b(.*)', re.MULTILINE)
NAME = re.compile(r'\b(?!defined\b|GL_|__)[A-Za-z_]\w*')  # the others belong to the shader compiler


def gather(files, path, found):
    """Adds a file, its includes, and its shaders in both languages."""
    path = os.path.normpath(path.replace('\\\\', '/').replace('\\', '/'))
    if path in found:
        return
    if path not in files:
        raise SystemExit('%s: there is no %s' % (next(iter(found)), path))
    text = found[path] = COMMENT.sub('', files[path])
    folder = os.path.dirname(path)
    for name in INCLUDE.findall(text):
        gather(files, os.path.join(folder, name), found)
    for stem, extension in SHADER.findall(text):
        for suffix in ('', '_gl'):
            gather(files, os.path.join(folder, stem + suffix + extension), found)


def describe(default, constants):
    """Returns the entry of a macro with this default, and the number of bits that it takes."""
    if default in ('TRUE', 'FALSE'):
        return [('type', 'eitheror'), ('default', constants[default])], 1
    value = constants[default] if default in constants else int(default)
    # 4 bits for a choice of named values, with room for those that a game adds. 8 bits for a number.
    bits = 4 if default in constants and value < 16 else 8
    return [('type', 'const'), ('min', 0), ('max', 2 ** bits - 1), ('default', value)], bits


def make(files, path, constants):
    """Returns the text of the template, or None if the file is only included by others. `files` contains all files of
    the build."""
    if not re.search(r'^\s*technique\b', files[path], re.MULTILINE):
        return None
    sources = collections.OrderedDict()
    gather(files, path, sources)
    text = '\n'.join(sources.values())
    defaults = {}
    for name, default in DEFAULT.findall(text):
        defaults.setdefault(name, default)
    defined = set(DEFINE.findall(text)) | set(constants)
    for name in NAME.findall(' '.join(CONDITION.findall(text))):
        if name not in defined:
            defaults[name] = 'FALSE'

    entries = [(name, describe(default, constants)) for name, default in sorted(defaults.items())]
    if sum(bits for _, (_, bits) in entries) > KEY_BITS:
        raise SystemExit('%s: its macros need more than %d bits' % (path, KEY_BITS))
    members = [(name, collections.OrderedDict(entry)) for name, (entry, _) in entries]
    code = hashlib.md5(json.dumps(members) + text).hexdigest().upper()
    return json.dumps(collections.OrderedDict([('__check_code__', code)] + members), indent=2, separators=(',', ': ')) + '\n'
