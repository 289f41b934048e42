"""build_assets.py SOURCE TARGET: makes the folder of the engine's resources anew.

Files are copied, except that
  x.vs and x.ps     become x.vs and x.ps in HLSL, and x_gl.vs and x_gl.ps in GLSL (shaders.py),
  x.inc             is only part of such shaders,
  macro_const.xml   also gives macro_const.kfx, the same constants for effects and their shaders,
and the textures of textures.py are added.
"""
import os
import shutil
import sys
from xml.etree import ElementTree

import shaders
import textures

MACRO_CONSTANTS = 'common/shader/macro_const.xml'


def list_sources(root):
    for folder, _, names in os.walk(root):
        relative = os.path.relpath(folder, root)
        if relative not in ('.', 'tools'):
            for name in names:
                yield os.path.join(relative, name)


def define_constants(xml_path):
    lines = ['// Made from macro_const.xml.', '#ifndef MACRO_CONST_KFX', '#define MACRO_CONST_KFX 1']
    for macro in ElementTree.parse(xml_path).getroot():
        if macro.get('Name') not in ('TRUE', 'FALSE'):  # every effect has these
            lines.append('#define %s %s' % (macro.get('Name'), macro.get('Value')))
    return '\n'.join(lines + ['#endif', ''])


def build(root):
    """The content of each file to make, by its path."""
    files = dict(textures.draw_all())
    files[MACRO_CONSTANTS.replace('.xml', '.kfx')] = define_constants(os.path.join(root, MACRO_CONSTANTS))
    for path in list_sources(root):
        stem, extension = os.path.splitext(path)
        if extension in shaders.STAGES:
            for suffix, text in shaders.join(root, path):
                files[stem + suffix + extension] = text
        elif extension != '.inc':
            with open(os.path.join(root, path), 'rb') as source:
                files[path] = source.read()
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
