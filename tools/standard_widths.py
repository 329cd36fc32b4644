#!/usr/bin/python3
"""Makes src/pdffonts/standard_widths.inc from Adobe's core 14 AFM files (version 2 of 1997).

    tools/standard_widths.py FOLDER_WITH_AFM_FILES > src/pdffonts/standard_widths.inc
"""
import sys
from pathlib import Path

from fontTools import agl

TEXT_FONTS = ["Helvetica", "Helvetica-Bold", "Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"]
# Characters that share the glyph of another one.
ALIASES = {0x00A0: 0x0020, 0x00AD: 0x002D}


def metrics(folder, font):
    """(code, width, glyph name) of every glyph."""
    for line in (Path(folder) / f"{font}.afm").read_text(encoding="latin-1").splitlines():
        if line.startswith("C "):
            fields = dict(part.split()[:2] for part in line.split(";") if len(part.split()) >= 2)
            yield int(fields["C"]), int(fields["WX"]), fields["N"]


def by_unicode(folder, font):
    widths = {}
    for _, width, name in metrics(folder, font):
        text = agl.toUnicode(name) or ("\uf6c3" if name == "commaaccent" else "")
        if len(text) == 1:
            widths[ord(text)] = width
    for alias, original in ALIASES.items():
        widths[alias] = widths[original]
    return widths


def main(folder):
    print("// Made by tools/standard_widths.py. Widths in thousandths of the font size.\n")
    columns = [by_unicode(folder, font) for font in TEXT_FONTS]
    codes = sorted(set.intersection(*(set(column) for column in columns)))
    print("// Unicode value; " + ", ".join(TEXT_FONTS))
    print(f"constexpr std::array<TextWidths, {len(codes)}> kTextWidths = {{{{")
    for code in codes:
        print(f"    {{0x{code:04X}, {{{', '.join(str(column[code]) for column in columns)}}}}},")
    print("}};")
    for font, name in (("Symbol", "kSymbolWidths"), ("ZapfDingbats", "kDingbatsWidths")):
        widths = [0] * 256
        for code, width, _ in metrics(folder, font):
            if code >= 0:
                widths[code] = width
        print(f"\n// By the codes of the font.\nconstexpr std::array<uint16_t, 256> {name} = {{")
        for row in range(0, 256, 16):
            print("    " + " ".join(f"{width}," for width in widths[row : row + 16]))
        print("};")
    characters = [0] * 256
    for code, _, name in metrics(folder, "Symbol"):
        if code >= 0:
            characters[code] = ord((agl.toUnicode(name) or "\0")[0])
    print("\n// What the codes of Symbol stand for.\nconstexpr std::array<char16_t, 256> kSymbolCharacters = {")
    for row in range(0, 256, 8):
        print("    " + " ".join(f"0x{character:04X}," for character in characters[row : row + 8]))
    print("};")


main(sys.argv[1])
