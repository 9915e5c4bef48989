// A table of numbered options with their current values.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "host/base/flags.h"

namespace zelk {

enum class ZpxStateFlag {
  started = 0,
  limits_open = 1,
  recognising = 2,
  prepared = 6,
  locked = 7,
  script_loaded = 11,
  in_line = 12,
  in_word = 13,
  memory_inspectable = 16,
  halted = 24,
  charsets_loaded = 25,
};
using ZpxStateFlags = Flags<ZpxStateFlag>;

// An option has the one value that its type names. Items with the id 0 are skipped.
struct ZPX_OPTION_ITEM {
  int id = 0;
  int value = 0;
  std::string text{};
  std::shared_ptr<void> object{};
};

enum class ZpxOptionType { integer, text, object };

struct ZPX_OPTION_DEF {
  int id = 0;
  int default_value = 0;
  ZpxStateFlags forbidden{};  // the states in which it cannot be set
  ZpxOptionType type = ZpxOptionType::integer;
};

class ZpxOptions {
 public:
  static constexpr int absent = -9876;

  explicit ZpxOptions(std::span<const ZPX_OPTION_DEF> table);

  void reset();
  // Both stop at the first item that fails, and answer 0, unknown_option or wrong_state.
  int set(std::span<const ZPX_OPTION_ITEM> items, ZpxStateFlags state);
  int get(std::span<ZPX_OPTION_ITEM> items) const;

  bool contains(int id) const { return id > 0 && id < std::ssize(options_) && options_[id].definition.id == id; }
  int value(int id) const { return contains(id) ? options_[id].current.value : absent; }
  int set_value(int id, int value, ZpxStateFlags state = {});
  int set_default(int id, int value);

 private:
  struct Option {
    ZPX_OPTION_DEF definition;
    ZPX_OPTION_ITEM current;
  };

  std::vector<Option> options_;  // by id
};

}  // namespace zelk
