// What a trainer fills the model through.

#include <algorithm>

#include "engine/recognition/langpack/language_pack.h"
#include "host/base/statistics.h"
#include "host/base/threshold.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// An alternative that is right less than once in so many times is not worth keeping.
INT_THRESHOLD langpack_pruner_ratio{"langpack_pruner_ratio", 100};

// A margin of 127 or more would add nothing to a longer distance, so longer ones are cut to this.
constexpr int max_margin = 127;

// The margin is one and a half times the distance, rounded up: a distance of 5 gives (15 + 1) / 2
// = 8. The default margin ends as the smallest one, with 0 standing for "not set yet". Keys are
// only appended, so the caller must come in ascending order of `other`.
void add_partner(CHOICE_PRUNER& entry, const PrunerSample& sample) {
  const int margin = std::min(max_margin, (3 * sample.distance + 1) / 2);
  entry.keys.push_back(sample.other);
  entry.margins.push_back(margin);
  entry.default_margin = entry.default_margin == 0 ? margin : std::min(entry.default_margin, margin);
}

}  // namespace

void LANGPACK::set_char_sizer(int classes, SizeTables sizes) {
  class_count = classes;
  size_table = std::move(sizes);
  for (auto& table : size_table) table.resize(classes);
  widths.resize(classes + 1);
}

void LANGPACK::init_width_mem() { widths.assign(class_count + 1, {}); }

// Entry 0 describes all classes together and must be filled first, because a class without any
// spread takes it over. Classes beyond the end of `stats` keep the plain ClassWidth values.
void LANGPACK::set_width_stats(std::span<const STAT_1D> stats) {
  init_width_mem();
  for (std::size_t i = 0; i < std::min(stats.size(), widths.size()); ++i) {
    const ClassWidth own{static_cast<float>(stats[i].mean()), static_cast<float>(stats[i].sd())};
    widths[i] = own.sd != 0 || i == 0 ? own : widths[0];
  }
}

void LANGPACK::set_junk_chars(std::span<const int> counts) {
  junk_chars.fill(no_class);
  std::vector<int> remaining(counts.begin(), counts.begin() + std::min<int>(std::ssize(counts), class_count));
  // Each round picks the highest count left and then sets it to zero, so that no class is picked
  // twice; of equal counts the lower index wins. Places left over stay at no_class.
  for (int& junk : junk_chars) {
    const auto commonest = std::ranges::max_element(remaining);
    if (commonest == remaining.end() || *commonest <= 0) return;
    junk = static_cast<int>(commonest - remaining.begin());
    log_message(LogLevel::trace, "Junk class %d, seen %d times", junk, *commonest);
    *commonest = 0;
  }
}

void LANGPACK::set_choice_pruner(std::span<const PrunerSample> samples) {
  std::vector<PrunerSample> partners(samples.begin(), samples.end());
  // With the ratio at 100, a sample kept 2 times out of 200 stays and one kept 2 times out of 201
  // goes. The product is taken in 64 bits so that it cannot overflow.
  std::erase_if(partners, [](const PrunerSample& sample) {
    return sample.kept <= 0 || sample.total > std::int64_t{langpack_pruner_ratio} * sample.kept;
  });
  std::ranges::sort(partners, {}, &PrunerSample::other);
  // Clearing needs a pass of its own, before anything is added. A classifier without a remaining
  // sample is not touched and keeps the table it had.
  for (const PrunerSample& partner : partners) pruner[static_cast<int>(partner.classifier)].clear();
  for (const PrunerSample& partner : partners) {
    CP_ARRAY& array = pruner[static_cast<int>(partner.classifier)];
    array.resize(class_count);
    add_partner(array.at(partner.top), partner);
  }
}

}  // namespace zelk
