"""Makes the list of what the engine's own features draw with, for players whose games have not drawn it yet: the stages
of the post-processing, and the effects that only the engine sets macros of, which are for meshes of all kinds.
"""
import collections
import itertools
import os
import re
from xml.etree import ElementTree

import templates

STAGES = 'common/pipeline/pipeline.xml'
SUPPORTED = re.compile(r'SasSuportedMacros\s*=\s*"(.*?)"', re.DOTALL)
SWITCHES = 'GPU_SKIN_ENABLE', 'ALPHA_TEST_ENABLE'  # what meshes differ in


def list_stage_effects(files):
    """In the order of the stages, each once."""
    commands = ElementTree.fromstring(files[STAGES]).iter('Command')
    names = [command.get('technique', '').split('::')[0] for command in commands]
    return collections.OrderedDict.fromkeys(name.replace('.fx', '.kfx') for name in names if name)


def read_macros(files, path):
    """(label, name, default) of those that the effect supports."""
    sources = collections.OrderedDict()
    templates.gather(files, path, sources)
    found = SUPPORTED.search('\n'.join(sources.values()))
    records = found.group(1).replace('\\', '').split(';') if found else []
    return [(label, name, default) for label, name, _, default in (record.split() for record in records if record.strip())]


def list_variants(macros):
    """The macros of each variant; none for an effect that materials choose."""
    switches = [name for _, name, _ in macros if name in SWITCHES]
    if SWITCHES[0] not in switches or any(label != 'UnSupported' for label, _, _ in macros):
        return
    for values in itertools.product(('FALSE', 'TRUE'), repeat=len(switches)):
        chosen = dict(zip(switches, values))
        yield [(name, chosen.get(name, default)) for _, name, default in macros]


def make(files):
    """The text of the list, laid out as the game's own (engine/render/cache/RecentEffects.h)."""
    root = ElementTree.Element('Kivo')

    def add(path, macros):
        element = ElementTree.SubElement(root, 'Effect', Name=os.path.normpath(path).replace('/', '\\'))
        for name, value in macros:
            ElementTree.SubElement(element, 'Macro', Name=name, Value=value)

    for path in list_stage_effects(files):
        add(path, [])
    for path in sorted(path for path in files if path.endswith('.kfx') and path + '.json' in files):
        for macros in list_variants(read_macros(files, path)):
            add(path, macros)
    return ElementTree.tostring(root).replace('><Effect', '>\n<Effect')
