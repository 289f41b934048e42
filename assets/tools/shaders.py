"""Joins a shader with the prelude of a language and with all that it includes. No driver follows #include, and macros
are known only when the game runs, so everything else is left to the driver's preprocessor."""
import codecs
import os
import re

STAGES = {'.vs': 'VERTEX_STAGE', '.ps': 'PIXEL_STAGE'}
ENGINE = os.path.join(os.path.dirname(os.path.dirname(os.path.abspath(__file__))), 'common', 'shader')
LIBRARY = os.path.join(ENGINE, 'lib')
PRELUDES = {'': 'prelude_hlsl.inc', '_gl': 'prelude_glsl.inc'}  # by the suffix of the file that a device opens
INCLUDE = re.compile(r'^#include "(.+)"\s*?$', re.MULTILINE)


def expand(path, seen):
    """The file's text. An include lies beside the file that names it, or else among the engine's; each comes in once."""
    path = os.path.abspath(path)
    if path in seen:
        return ''
    seen.add(path)

    def include(match):
        for folder in os.path.dirname(path), LIBRARY, ENGINE:
            if os.path.isfile(os.path.join(folder, match.group(1))):
                return expand(os.path.join(folder, match.group(1)), seen)
        raise SystemExit('%s: there is no %s' % (path, match.group(1)))

    with open(path) as source:
        return INCLUDE.sub(include, source.read().replace(codecs.BOM_UTF8, b''))


def get_mark(path):
    """The first line of what is made from the source of this path."""
    return '// Made from %s.\n' % path


def join(root, path):
    """Suffix and text of the shader for each device."""
    stage = STAGES[os.path.splitext(path)[1]]
    head = get_mark(path)
    head += ''.join('#define %s %d\n' % (name, name == stage) for name in sorted(STAGES.values()))
    body = expand(os.path.join(root, path), set())
    for suffix, prelude in PRELUDES.items():
        yield suffix, '\n'.join([head, expand(os.path.join(LIBRARY, prelude), set()), body])
