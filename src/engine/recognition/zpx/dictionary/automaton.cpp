// Walks and extends a compiled word list.

#include "engine/recognition/zpx/dictionary/automaton.h"

#include <algorithm>

#include "engine/recognition/zpx/data/shape_record.h"

namespace zelk {
namespace {

// These bounds also end the walk through arcs that a damaged file has bent into a loop.
constexpr int max_arcs_per_node = 64;
// Also limits the depth of the recursion in `for_each_word()` and `with_word()`.
constexpr std::size_t longest_word = 158;  // symbols

constexpr int class_symbol = 0;  // leads from the end of a word to the list of its classes
// One class for each bit of the 32-bit masks.
constexpr int class_count = 32;

}  // namespace

// Turns what stands at a position into the position of a label. The first byte tells the form by
// its range: from the top down, a label that stands inline, a far reference, a medium one and a
// short one.
int ZPX_DICT::resolve(int position) const {
  const int first = byte_at(position);
  if (first >= first_label_) return position;
  if (first >= first_far_) {
    // A first byte of `first_far_` + 1 followed by 2 and 3 means `page_size` + 515.
    return (first - first_far_) * page_size + (byte_at(position + 1) << 8 | byte_at(position + 2));
  }

  const bool is_medium = first >= first_medium_;
  // A first byte of `first_medium_` + 1 followed by 4 selects entry 260, which starts 780 bytes
  // into the table when entries take three bytes.
  const int index = is_medium ? (first - first_medium_) << 8 | byte_at(position + 1) : first - first_short_;
  const int entry_size = has_one_page_ ? 2 : 3;
  const int entry = (is_medium ? medium_table_ : short_table_) + index * entry_size;
  int target = 0;
  for (int part = 0; part < entry_size; ++part) target = target << 8 | table_byte(entry + part);
  return target;
}

// Must agree with the forms that `resolve()` reads and `append_node()` writes, because
// `next_sibling()` skips references by these sizes. A zero byte, the empty reference, takes one
// byte.
int ZPX_DICT::reference_size(int position) const {
  const int first = byte_at(position);
  if (first == 0 || (first < first_far_ && first < first_medium_)) return 1;
  if (first < first_far_) return 2;
  if (!has_annotations_) return 3;
  if (byte_at(position + 3) != 0) return 4;
  return byte_at(position + 4) != 0 ? 6 : 8;
}

std::optional<int> ZPX_DICT::first_child(int label) const {
  if (byte_at(label + 1) == 0) return std::nullopt;
  return resolve(label + 1);
}

// The sibling follows the arc's whole inline subgraph, in which each branch ends with one reference.
std::optional<int> ZPX_DICT::next_sibling(int label) const {
  if (!(label_at(label) & has_sibling)) return std::nullopt;
  int position = label + 1;
  // A label with a sibling opens one more branch and a reference closes one. For two inline arcs
  // the count goes 1, 2, 1, 1, 0, and the position then stands just behind the subgraph.
  for (int open_branches = 1; open_branches > 0;) {
    if (is_label(position)) {
      open_branches += (label_at(position++) & has_sibling) != 0;
    } else {
      position += reference_size(position);
      --open_branches;
    }
  }
  return resolve(position);
}

std::optional<int> ZPX_DICT::find_arc(std::optional<int> arc, int symbol) const {
  for (int seen = 0; seen < max_arcs_per_node && arc && is_label(*arc); ++seen, arc = next_sibling(*arc)) {
    if (symbol_at(*arc) == symbol) return arc;
    if (symbol_at(*arc) != dense_symbol_) continue;
    // A dense arc leads to a table in which each symbol has a fixed slot, so one probe decides. A
    // slot that holds another symbol means there is no such arc.
    const int slot = resolve(*arc + 1) + symbol;
    return is_label(slot) && symbol_at(slot) == symbol ? std::optional(slot) : std::nullopt;
  }
  return std::nullopt;
}

// Probes every symbol instead of following siblings, so dense nodes come out as plain lists and
// the arcs are sorted by symbol, which `with_word()` needs. The range covers at least 32 numbers
// because class lists use the same arcs.
std::vector<ZPX_DICT::Arc> ZPX_DICT::arcs_of(std::optional<int> node) const {
  std::vector<Arc> arcs;
  for (int symbol = 0; symbol < std::max(symbol_count_, class_count) * symbol_step; symbol += symbol_step) {
    const std::optional<int> label = symbol == dense_symbol_ ? std::nullopt : find_arc(node, symbol);
    if (label) arcs.push_back({symbol, (label_at(*label) & ends_word) != 0, first_child(*label)});
  }
  return arcs;
}

std::optional<ZPX_DICT_CURSOR> ZPX_DICT::start(int subdictionary) const {
  if (subdictionary >= std::ssize(roots_)) return std::nullopt;
  return ZPX_DICT_CURSOR{roots_[subdictionary]};
}

// A character with a prefix count of 2 takes three arcs: the prefix twice, then its symbol. The
// cursor is a copy, so a failed step leaves the caller's own usable.
std::optional<ZPX_DICT_CURSOR> ZPX_DICT::step(ZPX_DICT_CURSOR cursor, char character) const {
  const std::optional<Spelling>& spelling = alphabet_[zpx_code_of(character)];
  if (!spelling) return std::nullopt;
  for (int remaining = spelling->prefix_count; remaining >= 0; --remaining) {
    const std::optional<int> label =
        find_arc(first_child(cursor.position), remaining > 0 ? prefix_symbol_ : spelling->symbol);
    if (!label) return std::nullopt;
    cursor.position = *label;
  }
  return cursor;
}

int ZPX_DICT::word_classes(ZPX_DICT_CURSOR cursor) const {
  if (!(label_at(cursor.position) & ends_word)) return 0;
  const std::optional<int> end_arc = find_arc(first_child(cursor.position), class_symbol);
  const std::optional<int> list = end_arc ? first_child(*end_arc) : std::nullopt;
  std::uint32_t classes = 0;
  std::optional<int> label = list;
  for (int seen = 0; seen < class_count && label && is_label(*label); ++seen, label = next_sibling(*label)) {
    classes |= 1u << symbol_at(*label) / symbol_step % class_count;
  }
  // A list behind the loaded data belongs to an added word, and the sign tells so: classes 1 and 3
  // give 10 for a loaded word and -10 for an added one.
  return static_cast<int>(list >= loaded_size_ ? -classes : classes);
}

// A word that cannot be spelled or followed gives 0, the same as one that is only the beginning of
// others.
int ZPX_DICT::lookup(std::string_view word) const {
  std::optional<ZPX_DICT_CURSOR> cursor = start();
  for (const char character : word) cursor = cursor ? step(*cursor, character) : std::nullopt;
  return cursor ? word_classes(*cursor) : 0;
}

void ZPX_DICT::for_each_word(const std::function<void(const std::string&)>& visit) const {
  std::vector<int> symbols;
  const std::function<void(std::optional<int>)> descend = [&](std::optional<int> node) {
    for (const Arc& arc : arcs_of(node)) {
      // The class arc is no letter of the word. The length limit also ends the descent when arcs
      // form a loop.
      if (arc.symbol == class_symbol || symbols.size() == longest_word) continue;
      symbols.push_back(arc.symbol);
      if (arc.is_word_end) visit(decode_word(symbols));
      descend(arc.target);
      symbols.pop_back();
    }
  };
  if (!roots_.empty()) descend(first_child(roots_.front()));
}

// Spells in the same order as `step()` walks, so an added word is found again. One character
// outside the alphabet rejects the whole word.
std::optional<std::vector<int>> ZPX_DICT::encode_word(std::string_view word) const {
  std::vector<int> symbols;
  for (const char character : word) {
    const std::optional<Spelling>& spelling = alphabet_[zpx_code_of(character)];
    if (!spelling) return std::nullopt;
    symbols.insert(symbols.end(), spelling->prefix_count, prefix_symbol_);
    symbols.push_back(spelling->symbol);
  }
  return symbols;
}

std::string ZPX_DICT::decode_word(std::span<const int> symbols) const {
  std::string word;
  int prefix_count = 0;
  for (const int symbol : symbols) {
    if (symbol / symbol_step == prefix_symbol_ / symbol_step) {
      ++prefix_count;
    } else if (symbol != skip_symbol_) {
      // Each prefix moves on by a whole alphabet: with 60 symbols, one prefix and symbol number 5
      // give entry 65, whose character is at byte 130 of the table.
      const int entry = symbol / symbol_step + prefix_count * symbol_count_;
      word += static_cast<char>(table_byte(character_table_ + 2 * entry));
      prefix_count = 0;
    }
  }
  return word;
}

// Targets must have been written before, since their positions go into the references. Every
// target is stored in the far form, whatever its distance.
int ZPX_DICT::append_node(std::span<const Arc> arcs) {
  const int node = static_cast<int>(arcs_.size());
  for (const Arc& arc : arcs) {
    arcs_.push_back(first_label_ + arc.symbol + (arc.is_word_end ? ends_word : 0) +
                    (&arc != &arcs.back() ? has_sibling : 0));
    arcs_.push_back(arc.target ? first_far_ + *arc.target / page_size : 0);
    if (!arc.target) continue;
    arcs_.push_back(*arc.target >> 8);
    arcs_.push_back(*arc.target);
    // A non-zero byte here makes `reference_size()` count four bytes, the shortest annotated form.
    if (has_annotations_) arcs_.push_back(1);
  }
  return node;
}

// Nodes are shared between words, so those along the word are copied and none is changed. Answers the copy of `node`.
std::optional<int> ZPX_DICT::with_word(std::optional<int> node, std::span<const int> symbols, std::uint32_t classes) {
  // Without classes there is nothing to write behind the word, so the old tail is shared. It also
  // ensures that the class list built below has at least one entry.
  if (symbols.empty() && classes == 0) return node;
  std::vector<Arc> arcs = arcs_of(node);
  const int symbol = symbols.empty() ? class_symbol : symbols.front();
  auto arc = std::ranges::lower_bound(arcs, symbol, {}, &Arc::symbol);
  if (arc == arcs.end() || arc->symbol != symbol) arc = arcs.insert(arc, {symbol});

  if (symbols.empty()) {
    std::vector<Arc> list;
    for (int number = 0; number < class_count; ++number) {
      if (classes >> number & 1) list.push_back({number * symbol_step, true});
    }
    // The new list takes the place of the old one; classes that the word had before are not merged
    // in.
    arc->target = append_node(list);
  } else {
    // Zero classes take the word out, while longer words that go on from here keep their arcs.
    if (symbols.size() == 1) arc->is_word_end = classes != 0;
    arc->target = with_word(arc->target, symbols.subspan(1), classes);
  }
  return append_node(arcs);
}

// Appends new copies of the nodes along the word, then switches the root to them. The replaced
// nodes stay in `arcs_`, so each addition uses up space until `discard_additions()`.
bool ZPX_DICT::add_word(std::string_view word, std::uint32_t classes) {
  const std::optional<std::vector<int>> symbols = encode_word(word);
  if (roots_.empty() || !symbols || symbols->empty() || symbols->size() > longest_word) return false;
  const std::size_t old_size = arcs_.size();
  const Arc root[] = {{.target = with_word(first_child(roots_.front()), *symbols, classes)}};
  const int new_root = append_node(root);
  // A far reference cannot reach beyond this many pages. Cutting back to the old size undoes
  // everything, because no earlier node was changed and the root has not been switched yet.
  if (std::ssize(arcs_) > (first_label_ - first_far_) * page_size) {
    arcs_.resize(old_size);
    return false;
  }
  roots_.front() = new_root;
  return true;
}

// The loaded nodes were never altered, so the old size and root restore the list. Cursors into
// added nodes are invalid afterwards.
void ZPX_DICT::discard_additions() {
  arcs_.resize(loaded_size_);
  if (!roots_.empty()) roots_.front() = loaded_root_;
}

}  // namespace zelk
