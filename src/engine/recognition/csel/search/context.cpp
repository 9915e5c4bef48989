/*
 * Brings the context that outlives single segments into line with each page. cs_page_setup
 * compares the page with what the context holds, drops what a new language or mode makes stale,
 * and lets initzone choose the library and code map.
 */
#include "engine/recognition/csel/search/context.h"

#include "host/services/errors.h"

namespace zelk::csel {
namespace {

void initzone(cs_context_struct& context) {
  const LanguageData& data = *context.data;
  const auto use = [&](const Library& library, const CodeMap& code_map) {
    context.library = &library;
    context.code_map = &code_map;
  };
  switch (context.mode) {
    case Mode::general:
      return use(data.text_library, data.general_code_map);
    case Mode::alphabetic:
      return use(data.text_library, data.alphabetic_code_map);
    case Mode::numeric:
      return use(data.numeric_library, data.numeric_code_map);
    default:
      s_halt(732, "0732U initzone content");
  }
}

}  // namespace

bool cs_context_struct::admits_aspect(Ravlin code, int aspect) const {
  // Goes by the library rather than the mode, since verbatim mode keeps the former library.
  // Alphabetic mode uses the general map here, so callers check class_of separately.
  const bool numeric = library == &data->numeric_library;
  const ClassId id = (numeric ? data->numeric_code_map : data->general_code_map)[code];
  return id != no_class && shape_class(id).aspects.contains(aspect);
}

void cs_page_setup(const PageControl& page, const LanguageData* data, cs_context_struct& context) {
  // Both comparisons must come before the assignments below, which overwrite the old values.
  const bool new_language = page.language != context.language || data != context.data;
  const bool new_mode = page.mode != context.mode;
  context.language = page.language;
  context.mode = page.mode;
  if (new_language) {
    context.data = data;
    context.library = nullptr;
    context.code_map = nullptr;
  }
  if (new_mode) context.x_height_hint = context.wide_letter_width = std::nullopt;
  if (new_language || new_mode) {
    context.recent_answers.clear();
    context.recent_alternates.clear();
    if (data) initzone(context);
  }
  context.quick.bquick_clear();
  // Zero or less keeps the former factor, which the size functions divide by.
  if (page.resolution_factor > 0) context.resolution_factor = page.resolution_factor;
}

}  // namespace zelk::csel
