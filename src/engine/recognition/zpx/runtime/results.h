// What the operations of the ZPX engine answer when they fail. Success is 0, or a positive value where one is asked
// for.
#pragma once

namespace zelk::zpx_error {

inline constexpr int bad_argument = -100;
inline constexpr int unknown_option = -101;
inline constexpr int short_read = -104;
inline constexpr int wrong_state = -120;
inline constexpr int out_of_memory = -130;
inline constexpr int bad_file = -320;
inline constexpr int no_dictionary = -340;
inline constexpr int bad_chunk = -360;
inline constexpr int other_code_page = -1040;
inline constexpr int script_already_loaded = -1090;
inline constexpr int bad_charset_header = -1100;
inline constexpr int charsets_already_loaded = -1110;

}  // namespace zelk::zpx_error
