#!/usr/bin/python3
"""Makes the small fonts of this folder and the fuzzing seeds from DejaVu Sans (fonts-dejavu-core, python3-fonttools).

Run it from the top of the repository.
"""
from fontTools.subset import Options, Subsetter
from fontTools.ttLib import TTCollection, TTFont
from fontTools.ttLib.tables._c_m_a_p import CmapSubtable

DATA, SEEDS = "tests/fontdriver/data/", "tests/fuzz/seeds/sfnt/"


def latin(text):
    font = TTFont("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf")
    options = Options(hinting=False, layout_features=[], glyph_names=True, notdef_outline=True, name_IDs=[1, 2, 4, 6],
                      legacy_cmap=True, symbol_cmap=True, recalc_timestamp=False)
    options.drop_tables += ["GDEF", "GPOS", "GSUB", "MATH", "FFTM", "gasp"]
    subsetter = Subsetter(options)
    subsetter.populate(text=text)
    subsetter.subset(font)
    return font


def with_cmap(font, **fields):
    subtable = CmapSubtable.newSubtable(fields.pop("format"))
    subtable.platformID, subtable.platEncID, subtable.language = 3, 1, 0
    subtable.__dict__.update(fields)
    font["cmap"].tables = [subtable]
    return font


# U+01D5 is a composite of composites; U+1F600 lies above the first plane.
font = latin(" ABCUa\u00e4\u00dc\u01d5\U0001f600")
font.save(DATA + "sfnt_latin.ttf")
font.save(SEEDS + "latin.ttf")

mapping = {0xF020: "space", 0xF041: "A", 0xF042: "B"}
symbol = with_cmap(latin(" AB"), format=4, platEncID=0, cmap=mapping)
symbol.save(DATA + "sfnt_symbol.ttf")
symbol.save(SEEDS + "symbol.ttf")

collection = TTCollection()
collection.fonts = [latin(" A"), symbol]
collection.save(DATA + "sfnt_collection.ttc")
collection.save(SEEDS + "collection.ttc")

with_cmap(latin(" AB"), format=6, platformID=1, platEncID=0, cmap={0x20: "space", 0x41: "A"}).save(SEEDS + "format6.ttf")
with_cmap(latin(" AB"), format=0, platformID=1, platEncID=0, cmap={0x20: "space", 0x41: "A"}).save(SEEDS + "format0.ttf")
