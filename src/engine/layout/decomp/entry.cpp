// Runs decomposition under its time limit.

#include "engine/layout/decomp/entry.h"

#include <chrono>
#include <future>
#include <optional>
#include <thread>

#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/decomp_debug.h"
#include "engine/layout/decomp/page_driver.h"
#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Completes a decomposition request and hands it to decomp_image, giving an empty tree its page
// region first. When a limit is set, a second thread waits on a future while the work runs on the
// calling thread, and requests cancellation through GlobalInfo if the limit passes first. Leaving
// the function wakes and joins that thread.
INT_THRESHOLD decomp_time_limit{"decomp_time_limit", 0};  // milliseconds; 0 for none

// Cancels the run unless it is destroyed in time.
class CancelTimer {
 public:
  explicit CancelTimer(int limit) : limit_(limit), thread_(decomp_cancel_timer, limit, finished_.get_future()) {}

  ~CancelTimer() {
    // Wakes the waiting thread at once, so the join does not last until the limit. The logged
    // difference is negative for a run that ended early: 800 ms against a limit of 1000 gives
    // -200.
    finished_.set_value();
    thread_.join();
    const int elapsed = static_cast<int>((std::chrono::steady_clock::now() - start_) / std::chrono::milliseconds(1));
    log_message(LogLevel::trace, "Returned after %d-%d=%dms", elapsed, limit_, elapsed - limit_);
  }

 private:
  static void decomp_cancel_timer(int limit, std::future<void> finished) {
    if (finished.wait_for(std::chrono::milliseconds(limit)) == std::future_status::timeout) {
      GlobalInfo::request_cancel(RECERR::time_limit);
    }
  }

  int limit_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
  std::promise<void> finished_;
  // Must stay the last member: members are initialised in declaration order, and the thread's
  // future comes from finished_.
  std::thread thread_;
};

}  // namespace

DecompResult real_text_decomp_image(const DecompRequest& request) {
  const DecompDisplay display(request);
  std::optional<CancelTimer> timer;
  if (decomp_time_limit > 0) timer.emplace(decomp_time_limit);

  // The noise map was made before the image was enlarged, and no longer fits it.
  DecompRequest checked = request;
  const CPage* page = request.image.get_cpage();
  if (page && page->GetPageFlag(PageFlag::enlarged)) checked.noise_map = nullptr;

  // The copy in `checked` refers to the same tree, so decomp_image sees the region added here.
  if (request.tree.empty()) make_master_outline(request.image.x_size(), request.image.y_size(), request.tree);
  return decomp_image(checked);
}

}  // namespace zelk
