// A space becomes a flag on the letter before it; the end of a line or a block also becomes an entry of its own.

#include "engine/style/pass/galley.h"

#include <algorithm>
#include <utility>

namespace zelk::style {

Galley::Galley(Facade& facade, BatchHandler process_batch) : facade_(facade), process_batch_(std::move(process_batch)) {
  send_page_break();
}

void Galley::md_fc_put(const CPS& record) {
  if (record.is_control()) {
    if (record.is_for(StreamChannel::galley)) md_fc_control(record);
  } else if (record.is_separator()) {
    galley_add_separator(record.code, record.breaks_line);
  } else {
    galley_add_letter(record);
  }
}

void Galley::md_fc_control(const CPS& record) {
  const bool was_in_page = page_.in_page();
  page_.follow(record.control);
  if (record.control == StreamControl::new_page) {
    language_ = record.language;
    facade_.dot_matrix = record.dot_matrix;
  } else if (record.control == StreamControl::close_page && was_in_page) {
    send_page_break();
  } else if (record.control == StreamControl::process_page) {
    galley_flush(Flush::everything);
  }
}

void Galley::galley_add_letter(const CPS& record) {
  galley_append_entry(make_galley_letter(record, language_, facade_.image));
}

int Galley::galley_append_entry(GalleyLetter letter) {
  galley_mark_word_start(letter);
  append(letter);
  return static_cast<int>(entries_.size()) - 1;
}

void Galley::galley_mark_word_start(GalleyLetter& letter) const {
  if (entries_.empty() || entries_.back().is_separator() || entries_.back().ends_word()) {
    letter.flags.set(EntryFlag::word_start);
  }
}

void Galley::galley_add_separator(Ravlin code, bool breaks_line) {
  constexpr EntryFlags line_end_flags{EntryFlag::word_end, EntryFlag::line_end};
  if (code != block_end_code && !entries_.empty()) {
    GalleyLetter& last = entries_.back();
    if (code == space_code && breaks_line) {
      code = line_end_code;
      if (!last.is_separator()) last.flags.set(EntryFlag::before_break);
    }
    if (!last.is_separator()) last.flags.set(code == line_end_code ? line_end_flags : EntryFlag::word_end);
  }
  if (code == space_code || code == wide_space_code) return;

  GalleyLetter separator;
  if (code == block_end_code) separator.flags = line_end_flags;
  append(separator);
  if (code == line_end_code || code == block_end_code) {
    facade_.longest_line = std::max(facade_.longest_line, std::exchange(since_line_end_, 0));
  }
}

void Galley::append(const GalleyLetter& entry) {
  if (entries_.size() == capacity) galley_flush(Flush::whole_lines);
  entries_.push_back(entry);
  ++since_line_end_;
}

void Galley::galley_flush(Flush flush) {
  auto end = entries_.end();
  if (flush == Flush::whole_lines) {
    const auto is_line_end = [](const GalleyLetter& entry) { return entry.is_separator() && !entry.is_block_end(); };
    const auto after_line_end = std::find_if(entries_.rbegin(), entries_.rend(), is_line_end).base();
    if (after_line_end - entries_.begin() > 1) end = after_line_end;
  }
  const std::span<GalleyLetter> batch(entries_.begin(), end);
  process_batch_(batch);
  galley_consume_batch(batch.size());
}

void Galley::galley_consume_batch(std::size_t length) { entries_.erase(entries_.begin(), entries_.begin() + length); }

GalleyLetter* GalleyIterator::galley_iter_next() {
  const bool entries_left = next_entry_ < entries_.size();
  if (next_extra_ < extras_.size() && (!entries_left || extras_[next_extra_].position.value_or(0) <= next_entry_)) {
    return &extras_[next_extra_++].letter;
  }
  return entries_left ? &entries_[next_entry_++] : nullptr;
}

}  // namespace zelk::style
