#!/usr/bin/env python3
"""Checks that all links in the documentation lead to an existing file and heading. Does not check web addresses."""
import functools
import pathlib
import re
import sys

ROOT = pathlib.Path(__file__).resolve().parents[2]


@functools.cache
def text_of(page):
    """Returns the page without its examples, in which brackets and number signs mean something else."""
    return re.sub(r'(?ms)^```.*?^```$', '', page.read_text(encoding='utf8'))


@functools.cache
def anchors_in(page):
    """Returns the names by which links refer to the headings of the page."""
    headings = re.findall(r'(?m)^#+ (.*)', text_of(page))
    texts = [re.sub(r'\[([^]]*)\]\([^)]*\)', r'\1', heading) for heading in headings]
    return {re.sub(r'[^\w\- ]', '', text).strip().lower().replace(' ', '-') for text in texts}


def is_broken(page, link):
    name, _, anchor = link.partition('#')
    target = page.parent / name if name else page
    return not target.exists() or bool(anchor) and target.suffix == '.md' and anchor not in anchors_in(target)


def main():
    pages = [*ROOT.glob('*.md'), *(ROOT / 'docs').rglob('*.md'), *(ROOT / 'uikit').rglob('*.md')]
    links = [(page, link) for page in sorted(pages) for link in re.findall(r'\]\(([^)\s]+)\)', text_of(page))]
    if not links:
        sys.exit('No links found')
    broken = [f'{page.relative_to(ROOT)}: {link}' for page, link in links if '://' not in link and is_broken(page, link)]
    print(*broken, f'{len(broken)} of {len(links)} links are broken', sep='\n')
    sys.exit(bool(broken))


main()
