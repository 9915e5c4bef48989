// Result codes of the engine and the host, and the record of the last failure.

#pragma once

#include <cstdint>
#include <source_location>
#include <string_view>

namespace zelk {

// Failures have the top bit set. A progress callback may stop a run with any other non-zero value.
enum class RECERR : std::uint32_t {
  ok = 0,
  no_more_splitters = 0x0004C70D,
  no_ocr_zones = 0x0004C902,
  file_open_failed = 0x8004C104,
  out_of_memory = 0x8004C201,
  general_failure = 0x8004C202,
  bad_parameter = 0x8004C203,
  not_supported = 0x8004C204,
  busy = 0x8004C2FF,  // a step was asked for in a callback from another one, or in a child that was forked during one
  cancelled = 0x8004C405,
  stopped_by_callback = 0x8004C406,
  language_data_unusable = 0x8004C40B,
  no_engine_data = 0x8004C40D,
  exception_caught = 0x8004C40E,
  page_parse_refused = 0x8004C414,
  time_limit = 0x8004C417,
  image_is_bilevel = 0x8004C608,
  no_region_data = 0x8004C60A,
  image_buffer_failed = 0x8004C702,
  bad_resolution = 0x8004C704,
  no_image = 0x8004C705,
  no_edge_image = 0x8004C707,
  wrong_image_depth = 0x8004C708,
  image_allocation_failed = 0x8004C70B,
  image_too_large = 0x8004C70E,
  zone_conflict = 0x8004C710,
  bad_page = 0x8004C801,
  invalid_page_handle = 0x8004C802,
};

// False for ok and for mere notices such as no_more_splitters.
constexpr bool failed(RECERR code) { return static_cast<std::int32_t>(code) < 0; }

// A few words for the user, such as "out of memory".
const char* describe(RECERR code);

// Records and logs a failure of the calling thread; returns `code`.
RECERR kRecSetError(RECERR code, std::string_view detail = {},
                    std::source_location where = std::source_location::current());

// The calling thread's last recorded failure.
RECERR GetImgErrorCode();

// Reports a condition that should never arise, as a warning. It returns, and the caller goes on.
void s_halt(int number, std::string_view message);

}  // namespace zelk
