"""Makes the list of the effects that post-process stages use. The loader thread reads them in advance, because a game
may switch a stage on at any time.
"""
import collections
import os
from xml.etree import ElementTree

STAGES = 'common/pipeline/pipeline.xml'


def make(files):
    """Returns the text of the list, in the order of the stages. A game's own list has the same format
    (engine/render/cache/RecentEffects.h)."""
    commands = ElementTree.fromstring(files[STAGES]).iter('Command')
    names = [command.get('technique', '').split('::')[0] for command in commands]
    root = ElementTree.Element('Kivo')
    for name in collections.OrderedDict.fromkeys(name.replace('.fx', '.kfx') for name in names if name):
        ElementTree.SubElement(root, 'Effect', Name=os.path.normpath(name).replace('/', '\\'))
    return ElementTree.tostring(root).replace('><Effect', '>\n<Effect')
