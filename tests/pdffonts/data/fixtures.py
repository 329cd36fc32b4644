#!/usr/bin/python3
"""Makes shift_jis.ttf of this folder from Droid Sans Fallback (fonts-droid-fallback, python3-fonttools).

Run it from the top of the repository.
"""
from fontTools.subset import Options, Subsetter
from fontTools.ttLib import TTFont
from fontTools.ttLib.tables._c_m_a_p import CmapSubtable

TEXT = " 日本語"

font = TTFont("/usr/share/fonts/truetype/droid/DroidSansFallbackFull.ttf")
subsetter = Subsetter(Options(hinting=False, layout_features=[], notdef_outline=True, recalc_timestamp=False))
subsetter.populate(text=TEXT)
subsetter.subset(font)
glyphs = font.getBestCmap()
table = CmapSubtable.newSubtable(4)
table.platformID, table.platEncID, table.language = 3, 2, 0
table.cmap = {int.from_bytes(c.encode("shift_jis"), "big"): glyphs[ord(c)] for c in TEXT}
font["cmap"].tables = [table]
font.save("tests/pdffonts/data/shift_jis.ttf")
