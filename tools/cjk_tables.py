#!/usr/bin/python3
"""Makes src/fontdriver/text/cjk_tables.inc, the character sets of the CJK code pages.

    tools/cjk_tables.py > src/fontdriver/text/cjk_tables.inc

The mappings come from Python's codecs, from the C library (CNS 11643, the additional rows of ISO-IR-165) and
from Perl's Encode (GB 12345).
"""
import ctypes
import subprocess
import unicodedata

LIBC = ctypes.CDLL(None, use_errno=True)
LIBC.iconv_open.restype = ctypes.c_void_p
LIBC.iconv.argtypes = [ctypes.c_void_p] + [ctypes.c_void_p] * 4
LIBC.iconv.restype = ctypes.c_ssize_t

CELLS = range(0x21, 0x7F)


def codec(name):
    def decode(data):
        try:
            return data.decode(name)
        except UnicodeDecodeError:
            return ""

    return decode


def iconv(name):
    def decode(data):
        handle = LIBC.iconv_open(b"UTF-32LE", name.encode())
        source = ctypes.create_string_buffer(data, len(data))
        target = ctypes.create_string_buffer(64)
        where, left = ctypes.c_void_p(ctypes.addressof(source)), ctypes.c_size_t(len(data))
        to, room = ctypes.c_void_p(ctypes.addressof(target)), ctypes.c_size_t(64)
        result = LIBC.iconv(handle, *map(ctypes.byref, (where, left, to, room)))
        LIBC.iconv_close(ctypes.c_void_p(handle))
        return target.raw[: 64 - room.value].decode("utf-32-le") if result >= 0 else ""

    return decode


def square(decode, rows=CELLS):
    """A 94 x 94 set: {row * 94 + cell: character}."""
    return {row * 94 + cell: decode(row, cell) for row in rows for cell in CELLS}


def pairs(decode, leads, index, trails=range(0x40, 0xFF)):
    """The two-byte codes of `leads`: {index(lead, trail): character}."""
    texts = {(lead, trail): decode(bytes([lead, trail])) for lead in leads for trail in trails}
    return {index(*code): text for code, text in texts.items() if text}


def euc(decode, prefix=b""):
    return lambda row, cell: decode(prefix + bytes([row + 0x80, cell + 0x80]))


def gb12345():
    script = """use Encode; binmode STDOUT, ':utf8';
        for my $r (0x21..0x7E) { for my $c (0x21..0x7E) {
        my $s = eval { decode('gb12345-raw', pack('CC', $r, $c), Encode::FB_CROAK) };
        print $s // '', "\\n" } }"""
    lines = subprocess.run(["perl", "-e", script], capture_output=True, check=True).stdout.decode().split("\n")
    table = square(lambda row, cell: lines[(row - 0x21) * 94 + cell - 0x21])
    # Perl leaves out the vertical punctuation and some letters, which GBK took over at the same places.
    gbk = euc(codec("gbk"))
    for row, first, last in ((0x26, 0x60, 0x75), (0x28, 0x3B, 0x40)):
        table |= {row * 94 + cell: gbk(row, cell) for cell in range(first, last + 1)}
    return table


def iso_ir_165():
    decode = iconv("ISO-2022-CN-EXT")
    additional = [*range(0x2B, 0x30), *range(0x7A, 0x7F)]
    table = square(lambda row, cell: decode(b"\x1b$)E\x0e" + bytes([row, cell]) + b"\x0f"), additional)
    # Row 2B has the pinyin letters of row 28 once more, in half width.
    for cell in range(0x21, 0x40):
        table[0x2B * 94 + cell] = decode(b"\x1b$)E\x0e" + bytes([0x28, cell]) + b"\x0f")
    table[0x2B * 94 + 0x3F] = "\u01F9"
    return table


def cns_plane(plane):
    return square(euc(iconv("EUC-TW"), bytes([0x8E, 0xA0 + plane])))


def column(trail, upper=0x80):
    """The place of a trail byte, which is 40 to 7E or from `upper` on."""
    return trail - 0x40 if trail < 0x7F else trail - upper + 0x3F


def big5_index(lead, trail):
    return 157 * (lead - 0xA1) + column(trail, 0xA1)


def hkscs_index(lead, trail):
    return 157 * (lead - 0x80) + column(trail, 0xA1)


def sjis_index(lead, trail):
    return 188 * (lead - (0x81 if lead < 0xE0 else 0xC1)) + column(trail)


def literal(text, previous_zero):
    if text == "\0":
        return "\\0"
    if previous_zero and text in "01234567":
        return f"\\{ord(text):o}"
    if text in '"\\':
        return "\\" + text
    # What an editor would not show or might replace.
    plain = unicodedata.normalize("NFC", text) == text and unicodedata.category(text)[0] in "LNPS"
    if plain:
        return text
    return f"\\U{ord(text):08X}" if ord(text) > 0xFFFF else f"\\u{ord(text):04X}"


def write(name, comment, table, prefix="u", gap=94, row=94, alone=()):
    """One run of characters for each part of the table; holes of up to `gap` codes become zeros."""
    found = sorted(index for index, text in table.items() if len(text) == 1)
    runs = []
    for index in found:
        if not runs or index - runs[-1][1] > gap or index in alone:
            runs.append([index, index])
        runs[-1][1] = index
    unit = "char16_t" if prefix == "u" else "char32_t"
    print(f"\n// {comment}\nconstexpr CharacterRun<{unit}> {name}[] = {{")
    for first, last in runs:
        print(f"    {{{first},", end="")
        for start in range(first, last + 1, row):
            line, zero = "", False
            for index in range(start, min(start + row, last + 1)):
                text = table.get(index, "")
                text = text if len(text) == 1 else "\0"
                line += literal(text, zero)
                zero = text == "\0"
            print(f'\n     {prefix}"{line}"', end="")
        print("sv},")
    print("};")


def write_squares():
    write("kJisX0208Runs", "JIS X 0208", square(euc(codec("euc_jp"))))
    jis_x_0212 = square(euc(codec("euc_jp"), b"\x8F"))
    jis_x_0212[0x22 * 94 + 0x37] = "~"
    write("kJisX0212Runs", "JIS X 0212", jis_x_0212)
    write("kKsX1001Runs", "KS X 1001", square(euc(iconv("EUC-KR"))))

    gb2312 = square(euc(codec("gb2312")))
    write("kGb2312Runs", "GB 2312", gb2312)
    differences = {index: text for index, text in gb12345().items() if text != gb2312[index]}
    write("kGb12345Runs", "Where GB 12345 differs from GB 2312", differences)
    write("kIsoIr165Runs", "The rows that ISO-IR-165 adds to GB 2312", iso_ir_165())

    # Of the radicals in row 27 only those that are not characters of another row.
    radicals = {3706: "\u4EA0", 3713: "\u51AB", 3718: "\u52F9"}
    plane1 = {index: text for index, text in cns_plane(1).items() if not 3635 <= index < 3760} | radicals
    write("kCnsPlane1Runs", "CNS 11643, plane 1", plane1, gap=60, alone=radicals)
    write("kCnsPlane2Runs", "CNS 11643, plane 2", cns_plane(2))
    for plane in (3, 4, 5, 6, 7, 15):
        write(f"kCnsPlane{plane}Runs", f"CNS 11643, plane {plane}", cns_plane(plane), "U")


def write_double_byte():
    big5 = codec("big5")
    write("kBig5Runs", "Big5",
          pairs(big5, range(0xA1, 0xC6), big5_index) | pairs(big5, [0xC6], big5_index, range(0x40, 0x7F))
          | pairs(big5, range(0xC9, 0xFA), big5_index), row=157)  # fmt: skip
    cp950 = codec("cp950")
    write("kCp950Runs", "The symbols and the extension of Windows 950",
          pairs(cp950, [0xA1, 0xA2], big5_index) | pairs(cp950, [0xF9], big5_index, range(0xD6, 0xFF)), row=157)
    hkscs = codec("big5hkscs")
    leads = [*range(0x88, 0x8C), *range(0x8D, 0xA1), 0xC7, 0xC8, *range(0xF9, 0xFF)]
    write("kHkscsRuns", "HKSCS",
          pairs(hkscs, leads, hkscs_index) | pairs(hkscs, [0xC6], hkscs_index, range(0xA1, 0xFF)), "U", 150, 157)
    leads = [0x87, 0xED, 0xEE, 0xFA, 0xFB, 0xFC]
    write("kCp932Runs", "The extensions of Windows 932", pairs(codec("cp932"), leads, sjis_index), row=188)
    gbk = codec("gbk")
    write("kGbkUpperRuns", "GBK, lead bytes 81 to A0",
          pairs(gbk, range(0x81, 0xA1), lambda lead, trail: 190 * (lead - 0x81) + column(trail)), row=190)
    write("kGbkLowerRuns", "GBK, trail bytes 40 to A0 behind the lead bytes A8 to FE",
          pairs(gbk, range(0xA8, 0xFF), lambda lead, trail: 96 * (lead - 0x81) + column(trail), range(0x40, 0xA1)),
          gap=96, row=96)


print("// Made by tools/cjk_tables.py. Each run gives the characters from an index on, \\0 where there is none.")
write_squares()
write_double_byte()
