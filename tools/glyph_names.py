#!/usr/bin/python3
"""Writes src/fontdriver/text/glyph_names.inc: the Adobe Glyph List and the glyph orders that refer to it.

Needs the Debian packages python3-fonttools and fonts-urw-base35. Run it from the top of the repository.
"""
import re

from fontTools import agl
from fontTools.encodings.StandardEncoding import StandardEncoding
from fontTools.ttLib.standardGlyphOrder import standardGlyphOrder

OUTPUT = "src/fontdriver/text/glyph_names.inc"
DINGBATS = "/usr/share/fonts/type1/urw-base35/D050000L.afm"

# Names of the Macintosh order that the glyph list has under another name for the same character.
MAC_NAMES = {
    ".null": ".notdef", "nonmarkingreturn": ".notdef", "mu": "mu1", "Omega": "Ohm", "Delta": "increment",
    "nonbreakingspace": "nbspace", "macron": "overscore", "Idotaccent": "Idot", "dcroat": "dmacron",
}

glyphs = {name: value[0] for name, value in agl.LEGACY_AGL2UV.items()}
glyphs[".notdef"] = 0
names = sorted(glyphs)
index = {name: i for i, name in enumerate(names)}


def preferred_names():
    """Of several names of one character, the one that a search from both ends of the list meets first."""
    found = {}
    ends = [i for pair in zip(range(len(names)), reversed(range(len(names)))) for i in pair]
    for i in ends:
        found.setdefault(glyphs[names[i]], i)
    return sorted(found.items())


def table(declaration, items, comment):
    lines, line = [], " "
    for item in items:
        if len(line) + len(item) + 2 > 110:
            lines.append(line)
            line = " "
        line += " " + item + ","
    lines.append(line)
    return f"// {comment}\nconstexpr {declaration}[] = {{\n" + "\n".join(lines) + "\n};\n"


dingbats = sorted(
    (name, int(code)) for code, name in re.findall(r"^C (\d+) .*; N (\w+) ;", open(DINGBATS).read(), re.M))
assert len(names) == 4282 and len(dingbats) == 202 and len(standardGlyphOrder) == 258

with open(OUTPUT, "w") as out:
    out.write("\n".join([
        "// Written by tools/glyph_names.py; change that script, not this file.\n",
        table("std::string_view kGlyphNames", (f'"{name}"' for name in names), "The glyph list in byte order."),
        table("uint16_t kGlyphUnicodes", (f"0x{glyphs[name]:X}" for name in names),
              "The character of each name of the glyph list, or the first of several."),
        table("UnicodeName kUnicodeNames", (f"{{0x{unicode:X}, {i}}}" for unicode, i in preferred_names()),
              "The name that stands for each character."),
        table("uint16_t kStdEncoding", (str(index[name]) for name in StandardEncoding),
              "The names of the PostScript StandardEncoding."),
        table("uint16_t kMacGlyphs", (str(index[MAC_NAMES.get(name, name)]) for name in standardGlyphOrder),
              "The standard Macintosh glyph order of the post table."),
        table("DingbatsCode kDingbatsCodes", (f'{{"{name}", {code}}}' for name, code in dingbats),
              "The built-in encoding of ZapfDingbats."),
    ]))
