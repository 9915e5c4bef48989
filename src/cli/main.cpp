// zelk: loads each page, takes it through the engine's steps and prints what they found.
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <functional>
#include <stdexcept>

#include "cli/heap.h"
#include "cli/options.h"
#include "cli/page_report.h"
#include "cli/terminal.h"
#include "engine/face/zelk.h"
#include "host/page/page_loader.h"
#include "host/page/preparation/image_file.h"
#include "host/services/log.h"
#include "host/services/settings.h"

namespace zelk::cli {
namespace {

// Each step clears the engine's cancel flag as it starts, so an interrupt between two steps is passed on here.
int on_progress(const ProgressRecord* progress, void* subject) {
  show_progress(*static_cast<const std::string*>(subject),
                progress->kind == ProgressKind::zone_location ? "layout" : "reading", progress->percent);
  return interrupted() ? static_cast<int>(RECERR::cancelled) : 0;
}

void require(RECERR result) {
  if (result != RECERR::ok) throw std::runtime_error(describe(result));
}

// The text stands without the steps that only refine it.
void refine(RECERR result) {
  if (result != RECERR::not_supported) require(result);
}

void run_engine(CPage& page, bool layout_only, std::string subject) {
  require(LocateTarvoZones(&page, automatic_page.bits(), ParseFlags().bits(), on_progress, &subject));
  if (!layout_only) {
    constexpr int session = 0;
    require(TarvoRecognize(&page, on_progress, &subject, /*zpx_letters=*/nullptr, &page.GetLetters(), /*trade_off=*/0));
    require(TarvoPostProcess(session, &page, /*text_only=*/false, /*colour_only=*/false, /*no_bullets=*/false,
                             /*zone_coordinate_mode=*/0));
    refine(TarvoPCON1(session, &page));
  }
  FreeTarvoData(&page, /*unlock=*/false);
}

class Run {
 public:
  explicit Run(const Options& options) : options_(options) {}

  ExitStatus read_all() {
    for (const std::string& path : options_.images) attempt(path, [&] { read_file(path); });
    if (interrupted()) return ExitStatus::interrupted;
    return failed_ ? ExitStatus::failure : ExitStatus::success;
  }

 private:
  // A failure is reported against `subject`, and the run goes on.
  void attempt(const std::string& subject, const std::function<void()>& work) {
    if (interrupted() || output_lost_) return;
    try {
      work();
    } catch (const std::bad_alloc&) {
      fail(subject, describe(RECERR::out_of_memory));
    } catch (const std::exception& error) {
      fail(subject, error.what());
    }
  }

  void fail(const std::string& subject, const std::string& reason) {
    complain(subject + ": " + reason);
    failed_ = true;
  }

  void read_file(const std::string& path) {
    const ImageFile file(path);
    for (int index = 0; index < file.page_count(); ++index) {
      const std::string subject = file.page_count() > 1 ? formatted("%s, page %d", path.c_str(), index + 1) : path;
      attempt(subject, [&] { read_page(file, path, index, subject); });
    }
  }

  void read_page(const ImageFile& file, const std::string& path, int index, const std::string& subject) {
    PreparedPage prepared = prepare_page(file.read_page(index), preparation());
    const int input_dpi = prepared.input_resolution.x;
    const std::unique_ptr<CPage> page = make_page(std::move(prepared));
    page->SetSource(path, index);
    page->SetEnabledLanguages(options_.languages);
    run_engine(*page, options_.layout_only, subject);

    if (options_.json) {
      print(page_json(*page, input_dpi));
    } else {
      print((pages_printed_ > 0 ? "\f" : "") + (options_.layout_only ? page_layout(*page) : page_text(*page)));
    }
    ++pages_printed_;
  }

  PreparationOptions preparation() const { return {.dpi = options_.dpi, .keep_colour = sts_RetainColor != 0}; }

  void print(const std::string& text) {
    clear_progress();
    if (std::fwrite(text.data(), 1, text.size(), stdout) == text.size() && std::fflush(stdout) == 0) return;
    fail("standard output", std::strerror(errno));
    output_lost_ = true;
  }

  const Options& options_;
  int pages_printed_ = 0;
  bool failed_ = false;
  bool output_lost_ = false;
};

ExitStatus run_command(int argc, char** argv) {
  sts_quoteInTarvo = true;  // tells opening from closing quotes, unless the command line says otherwise
  const auto parsed = parse_command_line(argc, argv);
  if (const auto* status = std::get_if<ExitStatus>(&parsed)) return *status;

  prepare_heap();
  set_warning_handler(complain);
  catch_interrupts();
  InitTarvo();
  InitRecognition();
  const ExitStatus status = Run(std::get<Options>(parsed)).read_all();
  ShutdownRecognition();
  QuitTarvo();
  return status;
}

}  // namespace
}  // namespace zelk::cli

int main(int argc, char** argv) { return static_cast<int>(zelk::cli::run_command(argc, argv)); }
