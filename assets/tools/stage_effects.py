"""Makes the list of the effects that the stages of the post-processing draw with, for the loader thread to read ahead:
a game switches stages on in play.
"""
import collections
import os
from xml.etree import ElementTree

STAGES = 'common/pipeline/pipeline.xml'


def make(files):
    """The text of the list, in the order of the stages, laid out as the game's own (engine/render/cache/RecentEffects.h)."""
    commands = ElementTree.fromstring(files[STAGES]).iter('Command')
    names = [command.get('technique', '').split('::')[0] for command in commands]
    root = ElementTree.Element('Kivo')
    for name in collections.OrderedDict.fromkeys(name.replace('.fx', '.kfx') for name in names if name):
        ElementTree.SubElement(root, 'Effect', Name=os.path.normpath(name).replace('/', '\\'))
    return ElementTree.tostring(root).replace('><Effect', '>\n<Effect')
