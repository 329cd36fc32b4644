#!/usr/bin/python3
"""Checks that the glyphs of a CFF subset draw as in the font they come from.

usage: cff_compare.py FONT INDEX SUBSET GLYPH...

GLYPH is the glyph number in FONT of each glyph of SUBSET, in order. Prints the differences.
"""
import sys

from fontTools.cffLib import CFFFontSet
from fontTools.pens.recordingPen import RecordingPen
from fontTools.ttLib import TTFont


def drawing(top, glyph):
    pen = RecordingPen()
    charstring = top.CharStrings[top.charset[glyph]]
    charstring.draw(pen)
    return charstring.width, pen.value


source = TTFont(sys.argv[1], fontNumber=int(sys.argv[2]), lazy=True)["CFF "].cff[0]
fonts = CFFFontSet()
fonts.decompile(open(sys.argv[3], "rb"), None)  # read further on demand
subset = fonts[0]
glyphs = [int(glyph) for glyph in sys.argv[4:]]
differences = 0
if len(subset.charset) != len(glyphs):
    sys.exit(f"{len(subset.charset)} glyphs in place of {len(glyphs)}")
for position, glyph in enumerate(glyphs):
    written, original = drawing(subset, position), drawing(source, glyph)
    if written != original:
        differences += 1
        print(position, written, original, sep="\n")
sys.exit(differences > 0)
