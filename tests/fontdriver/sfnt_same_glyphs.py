#!/usr/bin/python3
"""Compares the glyphs of an embedded font with those of its source: sfnt_same_glyphs.py SOURCE SUBSET [OLD:NEW ...]

Each pair names a glyph of the source and its index in the subset. Without pairs the code maps tell them. Needs the
Debian package python3-fonttools.
"""
import sys

from fontTools.pens.recordingPen import DecomposingRecordingPen
from fontTools.ttLib import TTFont


def drawing(font, name):
    glyphs = font.getGlyphSet()
    pen = DecomposingRecordingPen(glyphs)
    glyphs[name].draw(pen)
    return pen.value, font["hmtx"][name]


source, subset = TTFont(sys.argv[1], fontNumber=0), TTFont(sys.argv[2])
if len(sys.argv) > 3:
    pairs = [pair.split(":") for pair in sys.argv[3:]]
    names = [(source.getGlyphName(int(old)), subset.getGlyphName(int(new))) for old, new in pairs]
else:
    codes = source.getBestCmap()
    names = [(codes[code & 0xFF if code >= 0xF000 and code not in codes else code], name)
             for code, name in subset["cmap"].tables[0].cmap.items() if code]
different = [old for old, new in names if drawing(source, old) != drawing(subset, new)]
if different or not names:
    sys.exit(f"{len(different)} of {len(names)} glyphs differ: {different[:10]}")
print(f"{len(names)} glyphs are the same")
