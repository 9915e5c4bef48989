/*
 * Carries messages through a pipeline whose steps the caller drives. A message is created against
 * a budget, queued as pending, and passed to the front end, which appends a request; the back end
 * takes requests in turn and attaches each answer to the oldest pending message without one.
 * Answers are matched by order alone, so data messages must reach the front end in the order they
 * were queued.
 */
#include "engine/recognition/csel/message_stream.h"

#include <algorithm>

#include "host/services/errors.h"

namespace zelk::csel {
namespace {

// What may be under way at once. Beyond that, new messages are refused until others have been freed.
constexpr int max_messages = 119;
constexpr int max_bitmap_units = 2560;  // 320 KB

constexpr int bytes_per_unit = 128;
constexpr int bitmap_overhead = 8;  // bytes

// Rounds up after adding the overhead: 64 by 64 pixels are 512 bytes and cost 5 units. An empty
// bitmap costs nothing. The 64-bit product cannot overflow.
std::int64_t bitmap_units(int width, int height) {
  const std::int64_t bytes = std::int64_t{width / 8} * height;
  return bytes == 0 ? 0 : (bytes + bitmap_overhead + bytes_per_unit - 1) / bytes_per_unit;
}

bool is_for(Stage stage, const MessageHeader& header) {
  return header.receiver == Stage::any || header.receiver == stage;
}

// The queue must not be empty; callers check first.
template <class T>
T md_queue_get(std::deque<T>& queue) {
  T front = std::move(queue.front());
  queue.pop_front();
  return front;
}

}  // namespace

std::unique_ptr<Message> MessageStream::md_new_message(int width, int height) {
  const std::int64_t units = bitmap_units(width, height);
  // A refused message changes neither count.
  if (width < 0 || height < 0 || messages_in_use_ == max_messages || bitmap_units_in_use_ + units > max_bitmap_units) {
    return nullptr;
  }
  auto message = std::make_unique<Message>();
  message->image = blank_segment(width, height);
  message->bitmap_units = static_cast<int>(units);
  ++messages_in_use_;
  bitmap_units_in_use_ += message->bitmap_units;
  return message;
}

// Gives back the charge recorded at creation, so the image's size no longer matters. The message
// must not be null, and is destroyed on return.
void MessageStream::md_free_message(std::unique_ptr<Message> message) {
  --messages_in_use_;
  bitmap_units_in_use_ -= message->bitmap_units;
}

const Message& MessageStream::md_queue_message(std::unique_ptr<Message> message) {
  // A result left from earlier use would make the message look answered, and its answer would go
  // to the next one.
  message->result.reset();
  return *pending_.emplace_back(std::move(message));
}

bool MessageStream::cs_front_message(const Message& message) {
  const MessageHeader& header = message.header;
  if (header.code == MessageCode::data) {
    cs_front_data(message);
    return true;
  }
  // A new page addressed to any stage both loads the tables here and travels on; one for the front
  // end alone stops here.
  if (header.code == MessageCode::new_page && is_for(Stage::front_end, header)) {
    front_end_data_ = engine_.fxem_chlang(header.page.language);
  }
  return cs_front_control(message);
}

// Without tables an empty segment is still sent, so that the message gets its answer.
void MessageStream::cs_front_data(const Message& message) {
  md_send_segment(
      {message.header, front_end_data_ ? prepare_segment(message.image, *front_end_data_) : PreparedSegment{}});
}

bool MessageStream::cs_front_control(const Message& message) {
  const MessageHeader& header = message.header;
  if (header.sender == Stage::front_end || header.receiver == Stage::front_end) return false;
  md_send_segment({header, {}});
  return true;
}

std::optional<Request> MessageStream::MD_AO_get_gfx() {
  if (has_request()) return md_queue_get(requests_);
  s_halt(1001, "invalid MD_AO_get_gfx");
  return std::nullopt;
}

void MessageStream::cs_back_message(const Request& request) {
  if (page_is_open_) {
    handle_on_open_page(request);
  } else {
    handle_between_pages(request.header);
  }
}

void MessageStream::handle_on_open_page(const Request& request) {
  if (request.header.code == MessageCode::data) {
    // An engine that is not ready gives an empty answer, which is reported but still sent to keep
    // the order.
    const cs_answer_struct answer = engine_.is_ready() ? engine_.cs_classify(request.prepared) : cs_answer_struct{};
    if (answer.first.empty()) s_halt(730, "ns: nvalid");
    md_send_answer({request.prepared.segment, answer});
  } else if (request.header.code == MessageCode::new_page) {
    // The page stays open and the new page's settings are not applied.
    s_halt(734, "cs: abnormal msg");
  } else {
    // Any other control code closes the page, whoever it is addressed to.
    page_is_open_ = false;
  }
}

void MessageStream::handle_between_pages(const MessageHeader& header) {
  if (header.code == MessageCode::data) {
    s_halt(735, "cs: data gft after EOP before NPG");
    // Left without a result, its message would take the next one's and hold up the queue.
    return md_send_answer({});
  }
  if (!is_for(Stage::back_end, header)) return;
  if (header.code == MessageCode::new_page) {
    engine_.cs_engine_page(header.page);
    page_is_open_ = true;
    return;
  }
  // After the warning this goes on to the same setup as a reset.
  if (header.code == MessageCode::end_of_page) s_halt(734, "cs: abnormal msg");
  engine_.cs_engine_setup();
}

// An answer that no message waits for is dropped.
void MessageStream::md_send_answer(Classification result) {
  const auto waiting = std::ranges::find_if(pending_, [](const auto& message) { return !message->result; });
  if (waiting != pending_.end()) (*waiting)->result = std::move(result);
}

// Looks at the front alone, so a later answer waits for the earlier ones.
std::unique_ptr<Message> MessageStream::md_get_done() {
  return !pending_.empty() && pending_.front()->result ? md_queue_get(pending_) : nullptr;
}

std::unique_ptr<Message> MessageStream::MD_AO_get_sgp() {
  auto message = md_get_done();
  if (!message) s_halt(1000, "invalid MD_AO_get_sgp");
  return message;
}

}  // namespace zelk::csel
