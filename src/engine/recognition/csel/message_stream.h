// The engine as a pipeline of messages: a producer queues bitmaps, the front end turns them into features, the back
// end classifies those, and a consumer collects the answers in the producer's order. All on one thread.
// For callers of the library; the engine itself calls the driver.
#pragma once

#include <deque>
#include <memory>
#include <optional>

#include "engine/recognition/csel/engine_driver.h"

namespace zelk::csel {

enum class MessageCode { data = 0, reset = 0x8001, new_page = 0x8002, end_of_page = 0x8003 };
enum class Stage { any = 0, front_end = 8, back_end = 9 };

struct MessageHeader {
  MessageCode code = MessageCode::data;
  Stage sender = Stage::any;
  Stage receiver = Stage::any;
  PageControl page;  // of a new page
};

struct Classification {
  cs_segment_struct segment;
  cs_answer_struct answer;
};

struct Message {
  MessageHeader header;
  segment_struct image;
  std::optional<Classification> result;
  int bitmap_units = 0;  // what the stream charged for it
};

// What passes from the front end to the back end.
struct Request {
  MessageHeader header;
  PreparedSegment prepared;
};

class MessageStream {
 public:
  explicit MessageStream(Engine& engine) : engine_(engine) {}

  // A data message with a blank bitmap. Null while too many messages, or too many pixels, are under way.
  std::unique_ptr<Message> md_new_message(int width, int height);
  void md_free_message(std::unique_ptr<Message> message);

  // A data message waits here for its answer; control messages go to the front end without being queued.
  const Message& md_queue_message(std::unique_ptr<Message> message);

  // Returns whether the message was passed on to the back end.
  bool cs_front_message(const Message& message);
  void cs_front_data(const Message& message);
  // Passes a control message on, unless it is the front end's own; returns whether it did.
  bool cs_front_control(const Message& message);
  // The front end does without its tables until the next new page.
  void cs_front_end() { front_end_data_ = nullptr; }

  bool has_request() const { return !requests_.empty(); }
  // The oldest request; nothing, after a warning, when there is none.
  std::optional<Request> MD_AO_get_gfx();
  void cs_back_message(const Request& request);

  // The oldest message, with its result. Null when there is none or it is not answered yet; the second also warns.
  std::unique_ptr<Message> md_get_done();
  std::unique_ptr<Message> MD_AO_get_sgp();

 private:
  void handle_on_open_page(const Request& request);
  void handle_between_pages(const MessageHeader& header);
  void md_send_segment(Request request) { requests_.push_back(std::move(request)); }
  void md_send_answer(Classification result);

  Engine& engine_;
  const LanguageData* front_end_data_ = nullptr;  // the front end may be a page ahead of the engine
  bool page_is_open_ = false;
  int messages_in_use_ = 0;
  int bitmap_units_in_use_ = 0;
  std::deque<Request> requests_;
  std::deque<std::unique_ptr<Message>> pending_;
};

}  // namespace zelk::csel
