#!/usr/bin/python3
"""Compares a rendered page of text with the font's own outlines (python3-fonttools, poppler-utils).

    same_outlines.py FONT PDF TEXT

The page is 500 by 60 points and shows TEXT at 10, 20 in 24 points. Prints nothing when the two look alike.
"""
import subprocess
import sys

from fontTools.pens.basePen import BasePen
from fontTools.ttLib import TTFont

WIDTH, HEIGHT, LEFT, BASELINE, SIZE = 500, 60, 10, 20, 24
DOTS = 144
MOST_STRAY_PIXELS = 8


class PathPen(BasePen):
    def __init__(self, glyphs):
        super().__init__(glyphs)
        self.operators = []

    def put(self, operator, *points):
        self.operators += ["%.2f %.2f" % point for point in points] + [operator]

    def _moveTo(self, point):
        self.put("m", point)

    def _lineTo(self, point):
        self.put("l", point)

    def _curveToOne(self, *points):
        self.put("c", *points)


def outlines(font, text):
    glyphs, characters, em = font.getGlyphSet(), font.getBestCmap(), font["head"].unitsPerEm
    # A missing character is not drawn as a space, though some fonts map code 0 to that.
    has_default = "glyf" in font and characters.get(0) not in (None, characters.get(32))
    default = characters[0] if has_default else font.getGlyphName(0)
    content, x = [], LEFT
    for character in text:
        glyph, pen = glyphs[characters.get(ord(character), default)], PathPen(glyphs)
        glyph.draw(pen)
        if pen.operators:
            content += ["q %f 0 0 %f %f %d cm" % (SIZE / em, SIZE / em, x, BASELINE), *pen.operators, "f Q"]
        x += glyph.width * 1000 // em * SIZE / 1000
    return "\n".join(content)


def page(content):
    """Without a cross-reference table, which the reader makes up."""
    return (f"%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
            f"2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj\n"
            f"3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 {WIDTH} {HEIGHT}]/Contents 4 0 R>>endobj\n"
            f"4 0 obj<</Length {len(content)}>>stream\n{content}\nendstream endobj\ntrailer<</Root 1 0 R>>\n").encode()


def render(pdf):
    command = ["pdftoppm", "-gray", "-r", str(DOTS), "-"]
    return subprocess.run(command, input=pdf, capture_output=True, check=True).stdout.split(b"\n", 3)[3]


def darker(pixels, level):
    """One bit a pixel."""
    return int(pixels.translate(b"1" * level + b"0" * (256 - level)), 2)


def strays(pixels, other):
    """The dark pixels that have no ink of the other picture next to them."""
    near = darker(other, 250)
    for step in (1, WIDTH * DOTS // 72):
        near |= near << step | near >> step
    return bin(darker(pixels, 128) & ~near).count("1")


def difference(font, pdf, text):
    written, expected = render(pdf), render(page(outlines(font, text)))
    return strays(written, expected) + strays(expected, written)


if __name__ == "__main__":
    with open(sys.argv[2], "rb") as file:
        count = difference(TTFont(sys.argv[1], fontNumber=0), file.read(), sys.argv[3])
    if count > MOST_STRAY_PIXELS:
        print(count, "pixels differ")
