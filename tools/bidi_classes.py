#!/usr/bin/python3
"""Makes src/fontdriver/text/bidi_classes.inc, the bidirectional classes of Unicode 5.0, from unicode-data.

    tools/bidi_classes.py > src/fontdriver/text/bidi_classes.inc
"""
from pathlib import Path

DATA = Path("/usr/share/unicode")
# Characters whose class has changed since.
CHANGED = {
    "AL": [*range(0x0600, 0x0604), 0x06DD],
    "BN": [0x070F],
    "L": [0x17B4, 0x17B5, 0x1885, 0x1886, 0x1A1B],
    "NSM": [0x06DE, 0x1734, 0x1929, 0x192A, 0x192B, 0x302E, 0x302F],
    "ON": [0x0CF1, 0x0CF2],
    "WS": [0x180E],
}


def assigned():
    for line in (DATA / "DerivedAge.txt").read_text().splitlines():
        fields = line.split("#")[0].split(";")
        if len(fields) == 2 and tuple(map(int, fields[1].split("."))) <= (5, 0):
            first, _, last = fields[0].strip().partition("..")
            yield from range(int(first, 16), int(last or first, 16) + 1)


def classes():
    result, start = {}, None
    for line in (DATA / "UnicodeData.txt").read_text().splitlines():
        fields = line.split(";")
        code = int(fields[0], 16)
        for character in range(start if fields[1].endswith("Last>") else code, code + 1):
            result[character] = fields[4]
        start = code
    return result | {code: name for name, codes in CHANGED.items() for code in codes}


known, by_code = set(assigned()), classes()
table = [by_code.get(code, "ON") if code in known else "ON" for code in range(0x10000)]
runs = [f"{{0x{code:04X}, {name}}}" for code, name in enumerate(table) if code == 0 or name != table[code - 1]]
print("// Made by tools/bidi_classes.py. The first character of each run and the class of the run.")
print("constexpr ClassRun kClassRuns[] = {")
for start in range(0, len(runs), 6):
    print("    " + ", ".join(runs[start : start + 6]) + ",")
print("};")
