// The strings, encodings and charsets that the Compact Font Format defines, and that every font may refer to
// without carrying them.
#include "fontdriver/cff/cff_standard.h"

#include <span>

namespace DRV_FONT {

namespace {

// clang-format off
constexpr std::string_view kStandardStrings[kStandardStringCount] = {
    ".notdef", "space", "exclam", "quotedbl", "numbersign", "dollar", "percent", "ampersand", "quoteright",
    "parenleft", "parenright", "asterisk", "plus", "comma", "hyphen", "period", "slash", "zero", "one", "two",
    "three", "four", "five", "six", "seven", "eight", "nine", "colon", "semicolon", "less", "equal",
    "greater", "question", "at", "A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M", "N", "O",
    "P", "Q", "R", "S", "T", "U", "V", "W", "X", "Y", "Z", "bracketleft", "backslash", "bracketright",
    "asciicircum", "underscore", "quoteleft", "a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l", "m",
    "n", "o", "p", "q", "r", "s", "t", "u", "v", "w", "x", "y", "z", "braceleft", "bar", "braceright",
    "asciitilde", "exclamdown", "cent", "sterling", "fraction", "yen", "florin", "section", "currency",
    "quotesingle", "quotedblleft", "guillemotleft", "guilsinglleft", "guilsinglright", "fi", "fl", "endash",
    "dagger", "daggerdbl", "periodcentered", "paragraph", "bullet", "quotesinglbase", "quotedblbase",
    "quotedblright", "guillemotright", "ellipsis", "perthousand", "questiondown", "grave", "acute",
    "circumflex", "tilde", "macron", "breve", "dotaccent", "dieresis", "ring", "cedilla", "hungarumlaut",
    "ogonek", "caron", "emdash", "AE", "ordfeminine", "Lslash", "Oslash", "OE", "ordmasculine", "ae",
    "dotlessi", "lslash", "oslash", "oe", "germandbls", "onesuperior", "logicalnot", "mu", "trademark", "Eth",
    "onehalf", "plusminus", "Thorn", "onequarter", "divide", "brokenbar", "degree", "thorn", "threequarters",
    "twosuperior", "registered", "minus", "eth", "multiply", "threesuperior", "copyright", "Aacute",
    "Acircumflex", "Adieresis", "Agrave", "Aring", "Atilde", "Ccedilla", "Eacute", "Ecircumflex", "Edieresis",
    "Egrave", "Iacute", "Icircumflex", "Idieresis", "Igrave", "Ntilde", "Oacute", "Ocircumflex", "Odieresis",
    "Ograve", "Otilde", "Scaron", "Uacute", "Ucircumflex", "Udieresis", "Ugrave", "Yacute", "Ydieresis",
    "Zcaron", "aacute", "acircumflex", "adieresis", "agrave", "aring", "atilde", "ccedilla", "eacute",
    "ecircumflex", "edieresis", "egrave", "iacute", "icircumflex", "idieresis", "igrave", "ntilde", "oacute",
    "ocircumflex", "odieresis", "ograve", "otilde", "scaron", "uacute", "ucircumflex", "udieresis", "ugrave",
    "yacute", "ydieresis", "zcaron", "exclamsmall", "Hungarumlautsmall", "dollaroldstyle", "dollarsuperior",
    "ampersandsmall", "Acutesmall", "parenleftsuperior", "parenrightsuperior", "twodotenleader",
    "onedotenleader", "zerooldstyle", "oneoldstyle", "twooldstyle", "threeoldstyle", "fouroldstyle",
    "fiveoldstyle", "sixoldstyle", "sevenoldstyle", "eightoldstyle", "nineoldstyle", "commasuperior",
    "threequartersemdash", "periodsuperior", "questionsmall", "asuperior", "bsuperior", "centsuperior",
    "dsuperior", "esuperior", "isuperior", "lsuperior", "msuperior", "nsuperior", "osuperior", "rsuperior",
    "ssuperior", "tsuperior", "ff", "ffi", "ffl", "parenleftinferior", "parenrightinferior",
    "Circumflexsmall", "hyphensuperior", "Gravesmall", "Asmall", "Bsmall", "Csmall", "Dsmall", "Esmall",
    "Fsmall", "Gsmall", "Hsmall", "Ismall", "Jsmall", "Ksmall", "Lsmall", "Msmall", "Nsmall", "Osmall",
    "Psmall", "Qsmall", "Rsmall", "Ssmall", "Tsmall", "Usmall", "Vsmall", "Wsmall", "Xsmall", "Ysmall",
    "Zsmall", "colonmonetary", "onefitted", "rupiah", "Tildesmall", "exclamdownsmall", "centoldstyle",
    "Lslashsmall", "Scaronsmall", "Zcaronsmall", "Dieresissmall", "Brevesmall", "Caronsmall",
    "Dotaccentsmall", "Macronsmall", "figuredash", "hypheninferior", "Ogoneksmall", "Ringsmall",
    "Cedillasmall", "questiondownsmall", "oneeighth", "threeeighths", "fiveeighths", "seveneighths",
    "onethird", "twothirds", "zerosuperior", "foursuperior", "fivesuperior", "sixsuperior", "sevensuperior",
    "eightsuperior", "ninesuperior", "zeroinferior", "oneinferior", "twoinferior", "threeinferior",
    "fourinferior", "fiveinferior", "sixinferior", "seveninferior", "eightinferior", "nineinferior",
    "centinferior", "dollarinferior", "periodinferior", "commainferior", "Agravesmall", "Aacutesmall",
    "Acircumflexsmall", "Atildesmall", "Adieresissmall", "Aringsmall", "AEsmall", "Ccedillasmall",
    "Egravesmall", "Eacutesmall", "Ecircumflexsmall", "Edieresissmall", "Igravesmall", "Iacutesmall",
    "Icircumflexsmall", "Idieresissmall", "Ethsmall", "Ntildesmall", "Ogravesmall", "Oacutesmall",
    "Ocircumflexsmall", "Otildesmall", "Odieresissmall", "OEsmall", "Oslashsmall", "Ugravesmall",
    "Uacutesmall", "Ucircumflexsmall", "Udieresissmall", "Yacutesmall", "Thornsmall", "Ydieresissmall",
    "001.000", "001.001", "001.002", "001.003", "Black", "Bold", "Book", "Light", "Medium", "Regular",
    "Roman", "Semibold",
};
// clang-format on

// Consecutive values of a table, which keeps the tables short.
struct CodeRun {
  // First code of the run. The last one, code + count - 1, must not pass 255, the highest index of
  // an EncodingTable; the Expert run {204, 327, 52} ends exactly there.
  uint8_t code;
  uint16_t sid;
  uint8_t count;
};
// Carries no code, because the place of a value in a charset is its glyph number. The runs of a
// charset therefore have to stand in glyph order.
struct SidRun {
  uint16_t sid;
  // Eight bits hold the longest run, the 229 values of ISOAdobe. A run of more than 255 values
  // would have to be split.
  uint8_t count;
};

// A new run starts wherever codes or string numbers jump. {161, 96, 15} takes code 161 to string
// 96, exclamdown, and ends with code 175 at string 110, fl. Codes 176 and 181 lie between runs and
// so have no glyph.
constexpr CodeRun kStandardEncoding[] = {
    {32, 1, 95},   {161, 96, 15}, {177, 111, 4}, {182, 115, 8}, {191, 123, 1}, {193, 124, 8}, {202, 132, 2},
    {205, 134, 4}, {225, 138, 1}, {227, 139, 1}, {232, 140, 4}, {241, 144, 1}, {245, 145, 1}, {248, 146, 4}};

// The codes rise, but the string numbers jump back where a glyph is shared with the Standard
// encoding: code 44 is string 13, comma. Neighbouring codes need runs of their own when their
// strings are not neighbours, as with 188, 189 and 190, which take 158, 155 and 163.
constexpr CodeRun kExpertEncoding[] = {
    {32, 1, 1},    {33, 229, 2},  {36, 231, 8},  {44, 13, 3},   {47, 99, 1},   {48, 239, 10}, {58, 27, 2},
    {60, 249, 4},  {65, 253, 5},  {73, 258, 1},  {76, 259, 4},  {82, 263, 3},  {86, 266, 1},  {87, 109, 2},
    {89, 267, 3},  {93, 270, 34}, {161, 304, 3}, {166, 307, 5}, {172, 312, 1}, {175, 313, 1}, {178, 314, 2},
    {182, 316, 3}, {188, 158, 1}, {189, 155, 1}, {190, 163, 1}, {191, 319, 7}, {200, 326, 1}, {201, 150, 1},
    {202, 164, 1}, {203, 169, 1}, {204, 327, 52}};

// A single run from .notdef to zcaron, so in this charset the glyph number and the string number
// are the same.
constexpr SidRun kISOAdobeCharset[] = {{0, 229}};
// The order is that of the glyphs, not of the numbers: glyphs 0 and 1 are strings 0 and 1, glyphs
// 2 to 11 are 229 to 238, and glyph 12 goes back to 13. The counts add up to 166; a change to one
// of them shifts the glyphs of all later runs.
constexpr SidRun kExpertCharset[] = {{0, 2},    {229, 10}, {13, 3},   {99, 1},  {239, 10}, {27, 2},
                                     {249, 18}, {109, 2},  {267, 52}, {158, 1}, {155, 1},  {163, 1},
                                     {319, 8},  {150, 1},  {164, 1},  {169, 1}, {327, 52}};
// The counts add up to 87 glyphs. The runs skip strings that the Expert charset has: after space,
// glyph 2 is string 231 here, not 229.
constexpr SidRun kExpertSubsetCharset[] = {{0, 2},   {231, 2}, {235, 4},  {13, 3},  {99, 1},  {239, 10},
                                           {27, 2},  {249, 3}, {253, 14}, {109, 2}, {267, 4}, {272, 1},
                                           {300, 3}, {305, 1}, {314, 2},  {158, 1}, {155, 1}, {163, 1},
                                           {320, 7}, {150, 1}, {164, 1},  {169, 1}, {327, 20}};

// Turns runs into a table that is looked up directly by code. Being constexpr, it does this work
// at compile time for the tables below, and a run reaching past code 255 then fails to compile
// instead of writing out of bounds.
constexpr EncodingTable expanded(std::span<const CodeRun> runs) {
  // The empty braces set all 256 entries to 0, which is what codes outside every run must keep to
  // count as having no glyph.
  EncodingTable table{};
  // {177, 111, 4} writes strings 111 to 114 at codes 177 to 180. Should two runs share a code, the
  // later one would win.
  for (const CodeRun& run : runs)
    for (uint16_t i = 0; i < run.count; ++i) table[run.code + i] = run.sid + i;
  return table;
}
// The position in this array is the number by which predefinedEncoding selects a table, so the
// order must stay Standard, then Expert.
constexpr EncodingTable kEncodings[] = {expanded(kStandardEncoding), expanded(kExpertEncoding)};

}  // namespace

// The lookup has no range check. The view points to a string literal and stays valid for the whole
// run of the program: 0 gives ".notdef" and 390, the last, "Semibold".
std::string_view standardString(uint16_t sid) { return kStandardStrings[sid]; }

// Only 0 and 1 are valid, and callers must make sure of that beforehand. The reference is to a
// constant with static storage, so it may be kept.
const EncodingTable& predefinedEncoding(uint32_t number) { return kEncodings[number]; }

// Builds a new vector on each call, indexed by glyph, with .notdef at 0. Its length is that of the
// charset, 229, 166 or 87, whatever the number of glyphs in the font. The number must be below 3,
// as it is used as an index unchecked.
std::vector<uint16_t> predefinedCharset(uint32_t number) {
  // Spans let charsets of different lengths share one array. They can be constexpr because the run
  // tables have static storage.
  constexpr std::span<const SidRun> charsets[] = {kISOAdobeCharset, kExpertCharset, kExpertSubsetCharset};
  std::vector<uint16_t> sids;
  for (const SidRun& run : charsets[number])
    for (uint16_t i = 0; i < run.count; ++i) sids.push_back(run.sid + i);
  return sids;
}

}  // namespace DRV_FONT
