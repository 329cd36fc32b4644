#include "fontdriver/text/bidi.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

#include "fontdriver/text/unicode.h"
#include "foundation/immortal.h"

namespace DRV_FONT {
namespace {

enum BidiClass : uint8_t { ON, L, R, AN, EN, AL, NSM, CS, ES, ET, BN, S, WS, B, RLO, RLE, LRO, LRE, PDF };

struct ClassRun {
  uint16_t first;
  BidiClass value;
};

#include "fontdriver/text/bidi_classes.inc"

// The class of every UTF-16 unit.
const std::vector<BidiClass>& classTable() {
  static const DEDIRO::Immortal<std::vector<BidiClass>> table([] {
    std::vector<BidiClass> classes;
    classes.reserve(0x10000);
    for (const ClassRun* run = kClassRuns; run != std::end(kClassRuns); ++run) {
      const bool last = run + 1 == std::end(kClassRuns);
      classes.resize(last ? 0x10000 : run[1].first, run->value);
    }
    return classes;
  }());
  return *table;
}

// Each character is followed by its mirror image.
constexpr std::u16string_view kMirrorPairs =
    u"()<>[]{}«»‹›⁅⁆⁽⁾₍₎∈∋∉∌∊∍∕⧵∼∽≃⋍≒≓≔≕≤≥≦≧≨≩≪≫≮≯≰≱≲≳≴≵≶≷≸≹≺≻≼≽≾≿⊀⊁⊂⊃⊄⊅⊆⊇⊈⊉⊊⊋⊏⊐⊑⊒⊘⦸⊢⊣"
    u"⊦⫞⊨⫤⊩⫣⊫⫥⊰⊱⊲⊳⊴⊵⊶⊷⋉⋊⋋⋌⋐⋑⋖⋗⋘⋙⋚⋛⋜⋝⋞⋟⋠⋡⋢⋣⋤⋥⋦⋧⋨⋩⋪⋫⋬⋭⋰⋱⋲⋺⋳⋻⋴⋼⋶⋽⋷⋾⌈⌉⌊⌋\u2329\u232A❨❩❪❫❬❭❮❯❰❱❲❳❴❵⟕⟖"
    u"⟝⟞⟢⟣⟤⟥⟦⟧⟨⟩⟪⟫⦃⦄⦅⦆⦇⦈⦉⦊⦋⦌⦍⦐⦎⦏⦑⦒⦓⦔⦕⦖⦗⦘⧀⧁⧄⧅⧏⧐⧑⧒⧔⧕⧘⧙⧚⧛⧸⧹⧼⧽⨫⨬⨭⨮⨴⨵⨼⨽⩤⩥⩹⩺⩽⩾⩿⪀⪁⪂⪃⪄⪋⪌⪑⪒⪓⪔⪕⪖"
    u"⪗⪘⪙⪚⪛⪜⪡⪢⪦⪧⪨⪩⪪⪫⪬⪭⪯⪰⪳⪴⪻⪼⪽⪾⪿⫀⫁⫂⫃⫄⫅⫆⫍⫎⫏⫐⫑⫒⫓⫔⫕⫖⫬⫭⫷⫸⫹⫺〈〉《》「」『』【】〔〕〖〗〘〙〚〛（）＜＞［］｛｝｟"
    u"｠｢｣";

constexpr auto kMirrored = [] {
  std::array<std::pair<char16_t, char16_t>, kMirrorPairs.size()> pairs{};
  for (size_t i = 0; i < pairs.size(); ++i) pairs[i] = {kMirrorPairs[i], kMirrorPairs[i ^ 1]};
  std::sort(pairs.begin(), pairs.end());
  return pairs;
}();

constexpr uint8_t kMaximumLevel = 61;

constexpr BidiClass directionOf(uint8_t level) { return level % 2 != 0 ? R : L; }
constexpr bool isControl(BidiClass value) { return value == BN || value >= RLO; }
constexpr bool isNumber(BidiClass value) { return value == EN || value == AN; }

// One paragraph on its way through the rules X1 to L4. All arrays have the length of its text.
struct Paragraph {
  std::span<char16_t> text;
  std::span<BidiClass> classes;
  std::span<uint8_t> levels;
  std::span<int32_t> values;  // may be empty
  uint8_t baseLevel;
};

void lookUpClasses(const Paragraph& paragraph) {
  const std::vector<BidiClass>& table = classTable();
  std::transform(paragraph.text.begin(), paragraph.text.end(), paragraph.classes.begin(),
                 [&](char16_t unit) { return table[unit]; });
}

// X1 to X9: the levels that embedding and override controls ask for. The controls become BN.
void ResolveExplicit(const Paragraph& paragraph) {
  struct Embedding {
    uint8_t level;
    BidiClass override;
    size_t overflow;  // controls inside that would have gone too deep
  };
  std::array<Embedding, kMaximumLevel + 2> stack;
  size_t depth = 0;
  stack[0] = {paragraph.baseLevel, ON, 0};
  for (size_t i = 0; i < paragraph.text.size(); ++i) {
    Embedding& current = stack[depth];
    BidiClass& value = paragraph.classes[i];
    paragraph.levels[i] = current.level;
    if (value == PDF) {
      if (current.overflow > 0) {
        --current.overflow;
      } else if (depth > 0) {
        --depth;
      }
    } else if (value >= RLO) {
      const bool rightToLeft = value == RLO || value == RLE;
      const auto level =
          static_cast<uint8_t>(rightToLeft ? (current.level + 1) | 1 : (current.level + 2) & ~1);
      if (level > kMaximumLevel) {
        ++current.overflow;
      } else {
        stack[++depth] = {level, value == RLO ? R : value == LRO ? L : ON, 0};
      }
    } else if (value != BN && current.override != ON) {
      value = current.override;
    }
    if (value >= RLO) value = BN;
  }
}

// Units of one embedding level, and the directions at its two ends. Units of class BN do not count.
struct LevelRun {
  std::span<BidiClass> classes;
  BidiClass before, after;
};

// W1 to W3: marks take the class of what they stand on, numbers behind Arabic letters are Arabic.
void resolveMarksAndArabic(const LevelRun& run) {
  BidiClass previous = run.before, strong = run.before;
  for (BidiClass& value : run.classes) {
    if (value == BN) continue;
    if (value == NSM) value = previous;
    previous = value;
    if (value == L || value == R || value == AL) strong = value;
    if (value == EN && strong == AL) value = AN;
    if (value == AL) value = R;
  }
}

BidiClass nextClass(const LevelRun& run, size_t place) {
  while (++place < run.classes.size()) {
    if (run.classes[place] != BN) return run.classes[place];
  }
  return run.after;
}

// W4 to W7: separators and terminators belong to the numbers beside them or are neutral.
void resolveNumbers(const LevelRun& run) {
  BidiClass previous = run.before;
  for (size_t i = 0; i < run.classes.size(); ++i) {
    BidiClass& value = run.classes[i];
    if (value == BN) continue;
    if (value == ES || value == CS) {
      const bool inside =
          isNumber(previous) && nextClass(run, i) == previous && (value == CS || previous == EN);
      value = inside ? previous : ON;
    }
    previous = value;
  }

  size_t terminators = 0;  // how many units back an undecided run of terminators begins
  previous = run.before;
  for (size_t i = 0; i < run.classes.size(); ++i) {
    const BidiClass value = run.classes[i];
    if (value == BN || (value == ET && previous != EN)) {
      terminators += value == ET || terminators > 0;
      continue;
    }
    for (size_t j = i - terminators; j < i; ++j) {
      if (run.classes[j] == ET) run.classes[j] = value == EN ? EN : ON;
    }
    terminators = 0;
    if (value == ET) run.classes[i] = EN;
    previous = run.classes[i];
  }
  std::replace(run.classes.begin(), run.classes.end(), ET, ON);

  BidiClass strong = run.before;
  for (BidiClass& value : run.classes) {
    if (value == L || value == R) strong = value;
    if (value == EN && strong == L) value = L;
  }
}

// N1 and N2: neutrals between two directions that agree take that direction, others that of the embedding.
void ResolveNeutrals(const LevelRun& run, BidiClass embedding) {
  const auto sideOf = [](BidiClass value) { return isNumber(value) ? R : value; };
  BidiClass previous = run.before;
  for (size_t i = 0; i < run.classes.size();) {
    if (run.classes[i] != ON) {
      if (run.classes[i] != BN) previous = sideOf(run.classes[i]);
      ++i;
      continue;
    }
    size_t end = i;
    while (end < run.classes.size() && (run.classes[end] == ON || run.classes[end] == BN)) ++end;
    const BidiClass next = end < run.classes.size() ? sideOf(run.classes[end]) : run.after;
    std::replace(run.classes.begin() + static_cast<ptrdiff_t>(i),
                 run.classes.begin() + static_cast<ptrdiff_t>(end), ON,
                 previous == next ? previous : embedding);
    i = end;
  }
}

// X10: calls the rules for each run of units with the same level.
void resolveRuns(const Paragraph& paragraph) {
  const auto skipControls = [&](size_t place) {
    while (place < paragraph.classes.size() && paragraph.classes[place] == BN) ++place;
    return place;
  };
  uint8_t levelBefore = paragraph.baseLevel;
  for (size_t begin = skipControls(0); begin < paragraph.classes.size();) {
    const uint8_t level = paragraph.levels[begin];
    size_t end = begin, next = begin;
    while (next < paragraph.classes.size() && paragraph.levels[next] == level) {
      end = next + 1;
      next = skipControls(end);
    }
    const uint8_t levelAfter = next < paragraph.classes.size() ? paragraph.levels[next] : paragraph.baseLevel;
    const LevelRun run{paragraph.classes.subspan(begin, end - begin),
                       directionOf(std::max(levelBefore, level)), directionOf(std::max(levelAfter, level))};
    resolveMarksAndArabic(run);
    resolveNumbers(run);
    ResolveNeutrals(run, directionOf(level));
    levelBefore = level;
    begin = next;
  }
}

// I1 and I2.
void resolveImplicit(const Paragraph& paragraph) {
  for (size_t i = 0; i < paragraph.levels.size(); ++i) {
    const BidiClass value = paragraph.classes[i];
    if (value == BN) continue;
    const bool odd = paragraph.levels[i] % 2 != 0;
    const int up = odd ? value != R : value == L ? 0 : value == R ? 1 : 2;
    paragraph.levels[i] = static_cast<uint8_t>(paragraph.levels[i] + up);
  }
}

// L1: tabs, separators and the white space in front of them or at the end go in the paragraph's direction.
// Controls go with the unit before them.
void resetWhiteSpace(const Paragraph& paragraph) {
  lookUpClasses(paragraph);
  uint8_t previous = paragraph.baseLevel;
  size_t pending = 0;
  const auto reset = [&](size_t end) {
    std::fill_n(paragraph.levels.begin() + static_cast<ptrdiff_t>(end - pending), pending,
                paragraph.baseLevel);
    pending = 0;
  };
  for (size_t i = 0; i < paragraph.levels.size(); ++i) {
    const BidiClass value = paragraph.classes[i];
    if (isControl(value)) paragraph.levels[i] = previous;
    if (isControl(value) || value == WS) {
      ++pending;
    } else if (value == S || value == B) {
      ++pending;
      reset(i + 1);
    } else {
      pending = 0;
    }
    previous = paragraph.levels[i];
  }
  reset(paragraph.levels.size());
}

// L4.
void MirrorPairs(const Paragraph& paragraph) {
  for (size_t i = 0; i < paragraph.text.size(); ++i) {
    if (paragraph.levels[i] % 2 != 0) paragraph.text[i] = mirrorImage(paragraph.text[i]);
  }
}

void reverse(const Paragraph& paragraph, size_t begin, size_t end) {
  const auto from = static_cast<ptrdiff_t>(begin), to = static_cast<ptrdiff_t>(end);
  std::reverse(paragraph.text.begin() + from, paragraph.text.begin() + to);
  if (!paragraph.values.empty()) std::reverse(paragraph.values.begin() + from, paragraph.values.begin() + to);
}

// Under a right-to-left override the two units of a character would change places. Turned round beforehand,
// they come out in order.
void turnSurrogatePairs(const Paragraph& paragraph) {
  for (size_t i = 1; i < paragraph.text.size(); ++i) {
    const bool isPair = isHighSurrogate(paragraph.text[i - 1]) && isLowSurrogate(paragraph.text[i]);
    if (!isPair || paragraph.levels[i] % 2 == 0) continue;
    reverse(paragraph, i - 1, i + 1);
    ++i;
  }
}

// L2: from the highest level down, reverse every run that is at the level or above.
void reorder(const Paragraph& paragraph) {
  turnSurrogatePairs(paragraph);
  // The levels stay as they are: what is reversed at one level is wholly inside the runs of the lower ones.
  const std::span<uint8_t> levels = paragraph.levels;
  const int lowest = paragraph.baseLevel | 1;
  for (int level = *std::max_element(levels.begin(), levels.end()); level >= lowest; --level) {
    for (size_t i = 0; i < levels.size(); ++i) {
      const size_t begin = i;
      while (i < levels.size() && levels[i] >= level) ++i;
      if (i - begin > 1) reverse(paragraph, begin, i);
    }
  }
}

void resolveLevels(const Paragraph& paragraph) {
  // Inside a paragraph separators are like white space.
  for (BidiClass& value : paragraph.classes) {
    if (value == S || value == WS || value == B) value = ON;
  }
  ResolveExplicit(paragraph);
  resolveRuns(paragraph);
  resolveImplicit(paragraph);
  resetWhiteSpace(paragraph);
}

// Calls `finish` for each paragraph when its levels are known. Returns the levels of the whole text.
template <typename Finish>
std::vector<uint8_t> resolveParagraphs(std::u16string& text, uint8_t baseLevel, Finish finish) {
  baseLevel = std::min(baseLevel, kMaximumLevel);
  std::vector<BidiClass> classes(text.size());
  std::vector<uint8_t> levels(text.size(), baseLevel);
  for (size_t begin = 0; begin < text.size();) {
    const size_t end = std::min(text.find_first_of(u"\n\r", begin), text.size());
    const size_t length = end - begin;
    if (length > 0) {
      const Paragraph paragraph{std::span(text).subspan(begin, length),
                                std::span(classes).first(length),
                                std::span(levels).subspan(begin, length),
                                {},
                                baseLevel};
      lookUpClasses(paragraph);
      resolveLevels(paragraph);
      finish(paragraph);
    }
    begin = end + 1;
  }
  return levels;
}

}  // namespace

char16_t mirrorImage(char16_t unit) {
  const auto found = std::lower_bound(kMirrored.begin(), kMirrored.end(), std::pair(unit, char16_t{0}));
  return found != kMirrored.end() && found->first == unit ? found->second : unit;
}

std::vector<uint8_t> BidiLevels(std::u16string_view text, uint8_t baseLevel) {
  std::u16string copy(text);
  return resolveParagraphs(copy, baseLevel, [](const Paragraph&) {});
}

std::optional<uint8_t> naturalLevel(std::u16string_view text) {
  constexpr char16_t kFirstRightToLeft = 0x590;
  if (std::ranges::all_of(text, [](char16_t unit) { return unit < kFirstRightToLeft; })) return {};
  const std::vector<BidiClass>& table = classTable();
  const auto runsLeft = [&](char16_t unit) { return table[unit] == R || table[unit] == AL; };
  const auto firstLeft = std::ranges::find_if(text, runsLeft);
  if (firstLeft == text.end()) return {};
  return std::none_of(text.begin(), firstLeft, [&](char16_t unit) { return table[unit] == L; });
}

void BidiReorderText(std::u16string& text, uint8_t baseLevel) {
  if (text.size() < 2) return;
  resolveParagraphs(text, baseLevel, [](const Paragraph& paragraph) {
    MirrorPairs(paragraph);
    reorder(paragraph);
  });
  std::erase_if(text, isBidiControl);
}

void BidiReorderTextPooled(DEDIRO::CMemPool& pool, std::u16string& text, std::vector<int32_t>& values) {
  if (text.size() < 2) return;
  values.resize(text.size());
  Paragraph paragraph{text,
                      {pool.AllocArray<BidiClass>(text.size()), text.size()},
                      {pool.AllocArray<uint8_t>(text.size()), text.size()},
                      values,
                      0};
  lookUpClasses(paragraph);
  const auto first = std::find_if(paragraph.classes.begin(), paragraph.classes.end(),
                                  [](BidiClass value) { return value == L || value == R || value == AL; });
  paragraph.baseLevel = first != paragraph.classes.end() && *first != L;
  resolveLevels(paragraph);
  MirrorPairs(paragraph);
  reorder(paragraph);

  size_t kept = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (isBidiControl(text[i])) continue;
    text[kept] = text[i];
    values[kept++] = values[i];
  }
  text.resize(kept);
  values.resize(kept);
}

}  // namespace DRV_FONT
