"""build_assets.py SOURCE TARGET: rebuilds the folder of the engine's resources.

Files are copied, except that
  x.vs and x.ps     become x.vs and x.ps in HLSL, and x_gl.vs and x_gl.ps in GLSL (shaders.py),
  x.inc             is only part of such shaders,
  x.kfx             also gives x.kfx.json, its define template for the effect cache (templates.py),
  macro_const.xml   also gives macro_const.kfx, the same constants for effects and their shaders,
and the textures from textures.py and the list from stage_effects.py are added.
"""
import os
import shutil
import sys
from collections import OrderedDict
from xml.etree import ElementTree

import shaders
import stage_effects
import templates
import textures

MACRO_CONSTANTS = 'common/shader/macro_const.xml'


def list_sources(root):
    for folder, _, names in os.walk(root):
        relative = os.path.relpath(folder, root)
        if relative not in ('.', 'tools'):
            for name in names:
                yield os.path.join(relative, name)


def read_constants(xml_path):
    return OrderedDict((macro.get('Name'), int(macro.get('Value'))) for macro in ElementTree.parse(xml_path).getroot())


def define_constants(constants):
    lines = ['// Made from macro_const.xml.', '#ifndef MACRO_CONST_KFX', '#define MACRO_CONST_KFX 1']
    for name, value in constants.items():
        if name not in ('TRUE', 'FALSE'):  # all effects have these
            lines.append('#define %s %s' % (name, value))
    return '\n'.join(lines + ['#endif', ''])


def build(root):
    """Returns the content of each file to write, by its path."""
    files = dict(textures.draw_all())
    constants = read_constants(os.path.join(root, MACRO_CONSTANTS))
    files[MACRO_CONSTANTS.replace('.xml', '.kfx')] = define_constants(constants)
    for path in list_sources(root):
        stem, extension = os.path.splitext(path)
        if extension in shaders.STAGES:
            for suffix, text in shaders.join(root, path):
                files[stem + suffix + extension] = text
        elif extension != '.inc':
            with open(os.path.join(root, path), 'rb') as source:
                files[path] = source.read()
    for path in [path for path in files if path.endswith('.kfx')]:
        template = templates.make(files, path, constants)
        if template:
            files[path + '.json'] = template
    files['common/stage_effects.xml'] = stage_effects.make(files)
    return files


def main(root, target):
    files = build(root)
    shutil.rmtree(target, ignore_errors=True)
    for path, content in files.items():
        path = os.path.join(target, path)
        if not os.path.isdir(os.path.dirname(path)):
            os.makedirs(os.path.dirname(path))
        with open(path, 'wb') as made:
            made.write(content)


if __name__ == '__main__':
    main(*sys.argv[1:])
