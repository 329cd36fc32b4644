#!/usr/bin/python3
"""Makes src/fontdriver/text/code_pages.inc, the 8-bit code pages that are not in foundation/text/encoding.h.

    tools/code_pages.py > src/fontdriver/text/code_pages.inc
"""
import subprocess
import unicodedata

from fontTools import agl
from fontTools.encodings.StandardEncoding import StandardEncoding

WINDOWS = (1250, 1251, 1253, 1254, 1255, 1256, 1257, 1258)
ISO = (2, 3, 4, 5, 6, 7, 8, 9, 10, 13, 14, 15, 16)
DOS = (437, 737, 775, 850, 852, 855, 857, 860, 861, 862, 863, 864, 865, 866, 869, 874)

# Where the engine's pages differ from the published ones.
CHANGES = {
    "cp1250": {0xA0: 0x0020},
    "cp1253": {0xAA: 0x00AA},
    "cp1256": {0x7F: 0x007F},
    "cp8859_6": {0x30 + digit: 0x0660 + digit for digit in range(10)},
    "cp8859_7": {0xA4: 0, 0xA5: 0, 0xAA: 0},
    "cp8859_8": {0xFD: 0, 0xFE: 0},
    "cp864": {0x25: 0x0025},
    "cp874": {0xA0: 0x0020},
    # What the MacRomanEncoding of PDF has or leaves out.
    "cpMacRoman": {0xDB: 0x00A4}
    | dict.fromkeys([0xAD, 0xB0, 0xB2, 0xB3, *range(0xB6, 0xBB), 0xBD, 0xC3, 0xC5, 0xC6, 0xD7, 0xF0], 0),
    "cpAdobeStd": {0x02: 0x00DF},
}


def published(codec, undefined):
    page = [ord(bytes([code]).decode(codec, "replace")) for code in range(256)]
    return [0 if code in undefined or character == 0xFFFD else character for code, character in enumerate(page)]


def standard_encoding():
    return [ord(agl.toUnicode(name) or "\0") for name in StandardEncoding]


def dingbats():
    script = "use Encode; binmode STDOUT, ':utf8'; print decode('AdobeZdingbat', chr($_)), \"\\n\" for 0x21 .. 0xFE"
    lines = subprocess.run(["perl", "-e", script], capture_output=True, check=True).stdout.decode().split("\n")
    page = list(range(256))
    for code, character in enumerate(lines[:-1], start=0x21):
        if character not in ("", "\uFFFD"):
            page[code] = ord(character)
    return page


def literal(code, after_zero):
    character = chr(code)
    if code < 0x20 or code == 0x7F:
        return f"\\{code:03o}" if code else "\\0"
    if character in '"\\':
        return "\\" + character
    if after_zero and character.isdigit():
        return f"\\{code:o}"
    plain = unicodedata.normalize("NFC", character) == character and unicodedata.category(character)[0] in "LNPS"
    rtl = unicodedata.bidirectional(character) in ("R", "AL", "AN")
    return character if code < 0x7F or (plain and not rtl) else f"\\u{code:04X}"


def write(constant, comment, page):
    page = [CHANGES.get(constant, {}).get(code, character) for code, character in enumerate(page)]
    first = next(code for code in range(256) if code == 0x7F or page[code] != code)
    print(f"    // {comment}\n    {{{constant}, 0x{first:02X},", end="")
    starts = [first] + [code for code in (0x40, 0x80, 0xC0) if code > first + 1]
    for start, end in zip(starts, starts[1:] + [256]):
        text = "".join(literal(page[code], code > start and page[code - 1] == 0) for code in range(start, end))
        print(f'\n     u"{text}"', end="")
    print("sv},")


print("// Made by tools/code_pages.py. The characters from a code on, \\0 where there is none; those before it")
print("// stand for themselves.")
print("constexpr CodePage kCodePages[] = {")
for page in WINDOWS:
    write(f"cp{page}", f"Windows {page}", published(f"cp{page}", {0x7F}))
for part in ISO:
    write(f"cp8859_{part}", f"ISO 8859-{part}", published(f"iso8859_{part}", range(0x7F, 0xA0)))
for page in DOS:
    write(f"cp{page}", f"DOS {page}", published(f"cp{page}", ()))
write("cpMacRoman", "MacRomanEncoding", published("mac_roman", {0x7F}))
write("cpAdobeStd", "StandardEncoding", standard_encoding())
write("cpDingbats", "ZapfDingbats", dingbats())
print("};")
