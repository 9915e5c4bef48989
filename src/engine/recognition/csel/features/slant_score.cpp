#include "engine/recognition/csel/features/slant_score.h"

#include <algorithm>

#include "engine/recognition/csel/features/features.h"

namespace zelk::csel {
namespace {

// What the slant measure of the upright letter comes to, less `upright_slant`, and how much that varies. The measure
// goes by where the ink lies: at the upper right in a "P", at the lower right in an "h". Held against one mean for all,
// every "P" would vote for italic and every "h" for upright.
// To measure them anew, take the mean and the standard deviation of `slant_class_width * slant_class - upright_slant`
// over many upright glyphs of each character.
struct SlantStats {
  char character;
  int mean;
  int deviation;
};

constexpr SlantStats slant_stats[] = {
    {'0', 1159, 1996}, {'1', 1087, 3720},  {'2', 1684, 2100}, {'3', 1055, 2508}, {'4', 621, 1769},  {'5', 627, 2527},
    {'6', 354, 1270},  {'7', 2292, 1595},  {'8', 957, 1944},  {'9', 602, 1433},  {'A', 228, 1104},  {'B', 543, 1802},
    {'C', 974, 1481},  {'D', 809, 1509},   {'E', 834, 2139},  {'F', 2124, 1532}, {'G', -48, 1323},  {'H', 656, 1378},
    {'I', 1423, 3517}, {'J', 2952, 1542},  {'K', 118, 1383},  {'L', -792, 1703}, {'M', 269, 1231},  {'N', -460, 1616},
    {'O', 669, 790},   {'P', 2577, 1606},  {'Q', -270, 1047}, {'R', 408, 1924},  {'S', 26, 1754},   {'T', 741, 1464},
    {'U', 610, 1437},  {'V', 332, 1046},   {'W', 177, 769},   {'X', 148, 1124},  {'Y', 341, 1124},  {'Z', 2119, 1594},
    {'a', 753, 1358},  {'b', -847, 1525},  {'c', 1339, 1944}, {'d', 2255, 1739}, {'e', 1443, 1948}, {'f', 2500, 1938},
    {'g', 1128, 1585}, {'h', -1523, 1188}, {'i', 1543, 3548}, {'j', 1936, 2591}, {'k', -595, 1371}, {'l', 1726, 4733},
    {'m', -167, 425},  {'n', 0, 1021},     {'o', 791, 1309},  {'p', 2339, 1641}, {'q', -631, 1691}, {'r', 2262, 1003},
    {'s', -21, 1330},  {'t', 902, 3954},   {'u', -114, 1022}, {'v', 337, 1141},  {'w', 183, 625},   {'x', 506, 1736},
    {'y', 1756, 1207}, {'z', 1547, 1499}};

// No slant class reaches this mean.
constexpr SlantStats of_other_codes{0, 10000, 1000};

const SlantStats& cs_slant_stats(Ravlin code) {
  const auto* stats = std::ranges::find(slant_stats, number_of(code), &SlantStats::character);
  return stats == std::end(slant_stats) ? of_other_codes : *stats;
}

}  // namespace

bool cs_is_ascii_alnum(Ravlin code) { return &cs_slant_stats(code) != &of_other_codes; }

// In 256ths of a deviation.
int cs_slant_score(int slant_class, Ravlin code) {
  const SlantStats& stats = cs_slant_stats(code);
  return 256 * (slant_class_width * slant_class - stats.mean - upright_slant) / stats.deviation;
}

}  // namespace zelk::csel
