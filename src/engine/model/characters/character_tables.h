// What the engine knows about each character: its type, case, accent, look-alikes and languages. Every function takes
// any code; one beyond the tables has no type, belongs to no language and is its own case and look-alike.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/characters/ravlin.h"
#include "host/base/flags.h"

namespace zelk {

enum class CharType {
  digit = 0,
  lower = 1,
  upper = 2,
  punctuation = 3,  // all signs, accent marks included
  digraph = 4,
  ligature = 5,
  trigraph = 6,
  control = 7,
};
using CharTypes = Flags<CharType, std::uint16_t>;

inline constexpr CharTypes letter_types{CharType::lower, CharType::upper};
inline constexpr CharTypes alphanumeric_types{CharType::digit, CharType::lower, CharType::upper};

CharTypes _Xtype(Ravlin code);

enum class ControlType { separator = 0 };
Flags<ControlType, std::uint16_t> _xctype(Ravlin code);

Ravlin _xupper(Ravlin code);
Ravlin _xlower(Ravlin code);

// Which of a language's characters are expected: all, or the signs with the digits only, or with the letters only.
enum class CharacterSet { all = 0, numeric = 1, alphabetic = 2 };

bool _xcinlang(Ravlin code, RavlinLanguage language, CharacterSet set);

// Accents. A plain character is its own base, with the accent `Ravlin::null`.
struct AccentedLetter {
  Ravlin base = Ravlin::null;
  Ravlin accent = Ravlin::null;

  bool operator==(const AccentedLetter&) const = default;
};

AccentedLetter _xaccent(Ravlin code);
// `Ravlin::null` when there is no such letter. A dot on i or j gives the letter itself.
Ravlin x_makeaccent(Ravlin base, Ravlin accent);
bool x_ishighaccent(Ravlin accent, RavlinLanguage language);
bool x_islowaccent(Ravlin accent);
std::vector<Ravlin> _xaccentinlang(RavlinLanguage language);
// The accented forms of `base` that the language uses, and the first of them (`Ravlin::null` without any).
std::vector<Ravlin> _xaccentedlist(Ravlin base, RavlinLanguage language);
Ravlin _xaccentedinlang(Ravlin base, RavlinLanguage language);

// The code that stands for all characters of this shape ("o" for "O" and "0"); `Ravlin::none` for one without ink.
Ravlin _xchrep(Ravlin code);
// The next member of the code's ring of look-alikes: "0", "O", "o" and round again. The code itself when it has none.
Ravlin _xambig(Ravlin code);
// The whole ring, the code first; empty from `ravlin_latin_count` on.
std::span<const Ravlin> x_ambiglist(Ravlin code);
std::vector<Ravlin> _xambiginlang(Ravlin code, RavlinLanguage language, CharacterSet set);

// How many separate pieces the glyph has.
inline constexpr int variable_pieces = -1;
inline constexpr int pieces_not_applicable = -2;
int _xpieces(Ravlin code);
// Whether a glyph of so many pieces can be the character; nothing for a code without ink.
std::optional<bool> x_npieceok(Ravlin code, int pieces);

// The base form of an alternative Cyrillic form; any other code itself.
Ravlin _xfromalt(Ravlin code);
// The two or three codes that the character is spelt with; empty when it is no digraph or trigraph.
std::span<const Ravlin> x_fromdigraph(Ravlin code);
std::span<const Ravlin> x_fromtrigraph(Ravlin code);

}  // namespace zelk
