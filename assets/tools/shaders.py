"""Joins a shader with the prelude of its language and with all files that it includes, because no driver supports
#include. The driver's preprocessor does everything else, because macros are only known when the game runs."""
import codecs
import os
import re

STAGES = {'.vs': 'VERTEX_STAGE', '.ps': 'PIXEL_STAGE'}
ENGINE = os.path.join(os.path.dirname(os.path.dirname(os.path.abspath(__file__))), 'common', 'shader')
LIBRARY = os.path.join(ENGINE, 'lib')
PRELUDES = {'': 'prelude_hlsl.inc', '_gl': 'prelude_glsl.inc'}  # by the suffix of the file that a device opens
INCLUDE = re.compile(r'^#include "(.+)"\s*?$', re.MULTILINE)


def expand(path, seen):
    """Returns the text of a file with its includes. They are in the same folder or among the engine's, and each is
    inserted only once."""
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
    """Returns the first line of all files that are made from this source."""
    return '// Made from %s.\n' % path


def join(root, path):
    """Returns the suffix and the text of the shader for each device."""
    stage = STAGES[os.path.splitext(path)[1]]
    head = get_mark(path)
    head += ''.join('#define %s %d\n' % (name, name == stage) for name in sorted(STAGES.values()))
    body = expand(os.path.join(root, path), set())
    for suffix, prelude in PRELUDES.items():
        yield suffix, '\n'.join([head, expand(os.path.join(LIBRARY, prelude), set()), body])
