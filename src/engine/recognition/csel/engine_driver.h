// The shape classifier's engine: tries its memories, the position rules and the class search on a segment, in turn.
// Its answers depend on the segments before. One engine serves one thread.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/recognition/csel/answer.h"
#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

PreparedSegment prepare_segment(const segment_struct& segment, const LanguageData& data);

class Engine {
 public:
  explicit Engine(std::string data_folder) : data_folder_(std::move(data_folder)) {}

  const std::string& data_folder() const { return data_folder_; }

  // Forgets all earlier segments and the page; the languages loaded so far stay in memory.
  void cs_engine_setup();
  // Null when the language's files are unusable. They are tried, and complained of, only once.
  const LanguageData* fxem_chlang(RavlinLanguage language);
  // False without usable files.
  bool cs_engine_page(const PageControl& page);
  // Whether the functions below may be called.
  bool is_ready() const { return context_.library != nullptr; }

  PreparedSegment prepare(const segment_struct& segment) const { return prepare_segment(segment, *context_.data); }

  // With two lists for a mark in very small text.
  cs_answer_struct cs_classify(const PreparedSegment& prepared);
  AnswerList cs_classify_segment(const PreparedSegment& prepared, const SublineFit& fits = {});
  // The segment's score in the class of one code, negative when it is certain. Nothing when there is no such class,
  // or the segment is not even near it.
  std::optional<int> cs_classify_as(Ravlin code, const PreparedSegment& prepared) const;

 private:
  cs_work_struct cs_work_start(const PreparedSegment& prepared) const;
  AnswerList cs_classify_work(cs_work_struct& work, SizeTable sizes);
  AnswerList finish_search(cs_work_struct& work);
  void cs_note_line_hints(const cs_work_struct& work);

  std::string data_folder_;
  std::map<RavlinLanguage, std::unique_ptr<const LanguageData>> languages_;
  cs_context_struct context_;
};

}  // namespace zelk::csel
