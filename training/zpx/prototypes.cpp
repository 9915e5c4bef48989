// Each character's templates are clustered, and a cluster's prototype is the majority vote on each pixel.

#include "training/zpx/prototypes.h"

#include <algorithm>
#include <cmath>

#include "training/corpus/parallel.h"

namespace zelk::training {
namespace {

constexpr std::size_t max_examples_per_code = 8000;
constexpr int fewest_members = 4;
constexpr int rounds = 8;
constexpr int cost_per_aspect_class = 4;
constexpr int codes_per_aspect_class = 16;
constexpr int aspect_tolerance_bits = 0x20;

// A prototype reaches this far beyond most of its members, so that unseen faces still get to the network.
constexpr int reach_beyond_members = 14;
constexpr int lowest_threshold = 36;
constexpr int highest_threshold = 60;

using Cluster = std::vector<const ZpxExample*>;

ZPX_PROTOTYPE centre_of(const Cluster& members) {
  std::array<int, ZpxTemplateSize::max_pixels> votes{};
  int aspect_sum = 0;
  for (const ZpxExample* member : members) {
    for (std::size_t bit = 0; bit < votes.size(); ++bit) votes[bit] += member->bits.bytes[bit / 8] >> bit % 8 & 1;
    aspect_sum += member->aspect_code;
  }
  const int size = static_cast<int>(members.size());
  ZPX_PROTOTYPE centre;
  centre.code_word = members.front()->code;
  centre.aspect_byte = aspect_sum / size / codes_per_aspect_class + aspect_tolerance_bits;
  for (std::size_t bit = 0; bit < votes.size(); ++bit) centre.bits.bytes[bit / 8] |= (2 * votes[bit] > size) << bit % 8;

  std::vector<int> distances;
  for (const ZpxExample* member : members) distances.push_back(zpx_template_distance(member->bits, centre.bits));
  std::ranges::sort(distances);
  centre.threshold = std::clamp(distances[size * 3 / 4] + reach_beyond_members, lowest_threshold, highest_threshold);
  return centre;
}

std::vector<Cluster> assign(std::span<const ZpxExample> examples, const std::vector<ZPX_PROTOTYPE>& centres) {
  ZpxTemplateBank bank;
  for (const ZPX_PROTOTYPE& centre : centres) bank.add(centre.bits);
  std::vector<Cluster> clusters(centres.size());
  std::vector<int> costs(centres.size());
  for (const ZpxExample& example : examples) {
    std::ranges::transform(centres, bank.distances_from(example.bits), costs.begin(), [&](auto& centre, int distance) {
      return distance +
             cost_per_aspect_class * std::abs(centre.aspect_class() - example.aspect_code / codes_per_aspect_class);
    });
    clusters[std::ranges::min_element(costs) - costs.begin()].push_back(&example);
  }
  return clusters;
}

}  // namespace

std::vector<ZPX_PROTOTYPE> cluster_templates(std::span<const ZpxExample> examples, int count) {
  std::vector<ZPX_PROTOTYPE> centres;
  for (const ZpxExample& seed : examples.first(std::min<std::size_t>(count, examples.size() / fewest_members))) {
    centres.push_back(centre_of({&seed}));
  }
  for (int round = 0; round < rounds && !centres.empty(); ++round) {
    const std::vector<Cluster> clusters = assign(examples, centres);
    centres.clear();
    for (const Cluster& cluster : clusters) {
      if (std::ssize(cluster) >= fewest_members) centres.push_back(centre_of(cluster));
    }
  }
  return centres;
}

std::vector<ZPX_PROTOTYPE> learn_zpx_prototypes(std::span<const ZpxExample> examples, int budget, int threads) {
  std::vector<std::vector<ZpxExample>> by_code(zpx_code_count);
  for (const ZpxExample& example : examples) {
    if (example.code != zpx_reject_code && by_code[example.code].size() < max_examples_per_code) {
      by_code[example.code].push_back(example);
    }
  }
  double total_claim = 0;
  for (const auto& own : by_code) total_claim += std::sqrt(own.size());

  std::vector<std::vector<ZPX_PROTOTYPE>> learnt(zpx_code_count);
  parallel_for(by_code.size(), threads, [&](std::size_t code) {
    learnt[code] = cluster_templates(by_code[code], std::ceil(budget * std::sqrt(by_code[code].size()) / total_claim));
  });
  std::vector<ZPX_PROTOTYPE> prototypes;
  for (const auto& own : learnt) prototypes.insert(prototypes.end(), own.begin(), own.end());
  return prototypes;
}

}  // namespace zelk::training
