#!/usr/bin/env python3
"""Checks all includes of the source tree against the layers in docs/architecture.md, and which folders call scripts."""
import pathlib
import re
import sys

ROOT = pathlib.Path(__file__).resolve().parents[2]

LIBRARIES = set('''framework common math3d log utils loading filesystem package toolkit http
    kvimage fx rm device gl gles2device d3d9device kvdyntex video script uikit netbase'''.split())
BACK_ENDS = {'gl', 'gles2device', 'd3d9device'}
KERNEL = {'game', 'pyclient'}
COMPANIONS = {'ruvoipc', 'lanternplay', 'faultpost'}
# All other folders of engine/ are modules. These modules consist of two folders each.
SAME_UNIT = {'pyclient': 'game', 'scriptmodules': 'python', 'ruvolaunch': 'ruvomini'}
# Layers within a module: the first folder must not include the second.
ROOMS = [('engine/render/effect/', 'engine/render/material/')]
# The only files that may choose a back end.
DEVICE_SERVICE = re.compile(r'engine/render/(\w+/)*(\w*Device\w*|Renderer)\.cpp')

SYSTEM_HEADER = re.compile(r'(sys|netinet|arpa|linux|X11|EGL|GL|GLES\d|AL|SDL2)/|SDL\w*\.h|'
                           r'(unistd|fcntl|dlfcn|dirent|poll|pthread|netdb|spawn|signal|ucontext|execinfo)\.h')
# Scripts must be called through CallScript, which reports each call to the host. scriptmodules is an exception, because
# it also calls modules of the interpreter.
SCRIPT_CALL = re.compile(r'\bPy(Object_Call|Eval_Call)\w*')
MAY_CALL_SCRIPTS = {'script', 'python', 'scriptmodules'}
INCLUDE = re.compile(r'^\s*#\s*include\s*(["<])(.+?)[">]', re.M)


def folder_of(path):
    parts = path.split('/')
    return parts[1] if parts[0] == 'engine' else parts[0]


def is_interface(path):
    """True for headers whose name begins with I, and for header-only code, which has no .cpp file beside it."""
    header = ROOT / path
    return re.match(r'I[A-Z]', header.name) or not header.with_suffix('.cpp').exists()


def broken_rule(source, included):
    own, other = folder_of(source), folder_of(included)
    if any(source.startswith(below) and included.startswith(above) for below, above in ROOMS):
        return 'the room stands below that one'
    if SAME_UNIT.get(own, own) == SAME_UNIT.get(other, other) or other == 'platform':
        return None
    if own == 'platform':
        return 'platform/ knows nobody'
    if other in ('client', 'tests', 'bench', 'samples'):
        return f'{other}/ is used by nobody'
    if other in BACK_ENDS and own not in BACK_ENDS | {'kvdyntex'} and not DEVICE_SERVICE.fullmatch(source):
        return "only the renderer's device service names a back end"
    if other in LIBRARIES or own == 'client':
        return None
    if own in LIBRARIES:
        return 'a library includes nothing from above, not even an interface header'
    if own in COMPANIONS:
        return 'a companion uses the ground and the libraries, nothing else'
    if not is_interface(included):
        return 'the kernel and the modules know each other only by interface headers and header-only code'
    return None


def find_circle(uses, path):
    for library in sorted(uses.get(path[-1], ())):
        if library == path[0]:
            return path + [library]
        if library not in path and (circle := find_circle(uses, path + [library])):
            return circle
    return None


def main():
    tops = ['platform', 'engine', 'uikit', 'netbase', 'client', *sorted(COMPANIONS)]
    files = [file for top in tops for file in sorted((ROOT / top).rglob('*')) if file.suffix in ('.h', '.cpp', '.yy')]
    faults, uses = [], {}
    for file in files:
        source = file.relative_to(ROOT).as_posix()
        own, text = folder_of(source), file.read_text(errors='replace')
        if own not in MAY_CALL_SCRIPTS and (match := SCRIPT_CALL.search(text)):
            faults.append(f'{source}: uses {match[0]}, but scripts are called by CallScript')
        for match in INCLUDE.finditer(text):
            included, rule = match[2], None
            if match[1] == '<':
                if own != 'platform' and SYSTEM_HEADER.match(included):
                    rule = 'only platform/ includes headers of the operating system, SDL, X11 and OpenGL'
            elif (ROOT / included).exists():
                rule = broken_rule(source, included)
                other = folder_of(included)
                if own != other and own in LIBRARIES and other in LIBRARIES:
                    uses.setdefault(own, {}).setdefault(other, f'{source} includes {included}')
            if rule:
                faults.append(f'{source}:{text.count(chr(10), 0, match.end()) + 1}: includes {included}, but {rule}')
    if circle := next(filter(None, (find_circle(uses, [library]) for library in sorted(uses))), None):
        faults.append('libraries use each other in a circle: ' + '; '.join(uses[a][b] for a, b in zip(circle, circle[1:])))
    for fault in faults:
        print(fault)
    return 1 if faults or not files else 0


if __name__ == '__main__':
    sys.exit(main())
