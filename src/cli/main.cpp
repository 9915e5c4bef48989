// zelk: reads each page of each file and prints what was found.
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <functional>
#include <memory>
#include <new>
#include <stdexcept>
#include <utility>

#include "cli/layer_folders.h"
#include "cli/options.h"
#include "cli/terminal.h"
#include "zelk/reader.h"

namespace zelk::cli {
namespace {

constexpr std::string_view standard_input = "-";

std::vector<std::uint8_t> read_to_end(std::FILE* file) {
  constexpr std::size_t block = 1 << 16;
  constexpr std::size_t max_bytes = std::size_t{1} << 31;
  std::vector<std::uint8_t> bytes;
  while (!std::feof(file)) {
    const std::size_t filled = bytes.size();
    if (filled >= max_bytes) throw reader::Error("file too large");
    bytes.resize(filled + block);
    bytes.resize(filled + std::fread(bytes.data() + filled, 1, block, file));
    if (std::ferror(file)) throw reader::Error(std::strerror(errno));
  }
  return bytes;
}

reader::Image open_image(const std::string& path) {
  if (path == standard_input) return reader::Image::from_bytes(read_to_end(stdin), path);
  // A PDF file is known by its first bytes, and a pipe gives those only once.
  std::error_code ignored;
  if (!std::filesystem::is_fifo(path, ignored)) return reader::Image::from_file(path);
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> pipe(std::fopen(path.c_str(), "rb"), std::fclose);
  if (!pipe) throw reader::Error(std::strerror(errno));
  return reader::Image::from_bytes(read_to_end(pipe.get()), path);
}

// A line for each zone: its type and its box.
std::string layout_text(const reader::Page& page) {
  std::string text;
  for (const reader::Zone& zone : page.zones) {
    text += zone.type;
    for (const int edge : {zone.box.left, zone.box.top, zone.box.right, zone.box.bottom})
      text += ' ' + std::to_string(edge);
    text += '\n';
  }
  return text;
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
      fail(subject, "out of memory");
    } catch (const std::exception& error) {
      fail(subject, error.what());
    }
  }

  void fail(const std::string& subject, const std::string& reason) {
    complain(subject + ": " + reason);
    failed_ = true;
  }

  void read_file(const std::string& path) {
    const reader::Image image = open_image(path);
    for (int index = 0; index < image.page_count(); ++index) {
      const std::string subject = image.page_count() > 1 ? path + ", page " + std::to_string(index + 1) : path;
      // Also a page that fails gets its form feed, so that the pages after it keep their places.
      attempt(subject, [&] {
        if (!options_.json && pages_begun_++ > 0) ++form_feeds_due_;
        const reader::Page page = read_page(image, index, subject);
        print(std::string(std::exchange(form_feeds_due_, 0), '\f') + report(page));
        if (!page.damage.empty()) fail(subject, page.damage);
        if (options_.reading.layers) write_layers(page, subject);
      });
    }
  }

  reader::Page read_page(const reader::Image& image, int index, const std::string& subject) const {
    reader::Options reading = options_.reading;
    reading.progress = [&](reader::Stage stage, int percent) {
      show_progress(subject, stage == reader::Stage::layout ? "layout" : "reading", percent);
      return !interrupted();
    };
    return reader::read_page(image, reading, index);
  }

  void write_layers(const reader::Page& page, const std::string& subject) {
    if (page.layers.empty()) {
      complain(subject + ": a black-and-white page has no layers");  // which is no failure
    } else {
      layer_folders_.write(options_.layers_folder, page);
    }
  }

  std::string report(const reader::Page& page) const {
    if (options_.json) return reader::to_json(page);
    return options_.reading.layout_only ? layout_text(page) : page.text;
  }

  void print(const std::string& text) {
    clear_progress();
    if (std::fwrite(text.data(), 1, text.size(), stdout) == text.size() && std::fflush(stdout) == 0) return;
    fail("standard output", std::strerror(errno));
    output_lost_ = true;
  }

  const Options& options_;
  LayerFolders layer_folders_;
  int pages_begun_ = 0;
  int form_feeds_due_ = 0;
  bool failed_ = false;
  bool output_lost_ = false;
};

ExitStatus run_command(int argc, char** argv) try {
  reader::on_warning(complain);
  const auto parsed = parse_command_line(argc, argv);
  if (const auto* status = std::get_if<ExitStatus>(&parsed)) return *status;

  reader::prepare_heap();
  catch_interrupts();
  const ExitStatus status = Run(std::get<Options>(parsed)).read_all();
  reader::release_data();
  return status;
} catch (const std::bad_alloc&) {
  complain("out of memory");
  return ExitStatus::failure;
} catch (const std::exception& error) {
  complain(error.what());
  return ExitStatus::failure;
}

}  // namespace
}  // namespace zelk::cli

#ifdef ZELK_SANITIZE
// Fontconfig keeps its settings until the program ends, where the leak sanitizer does not find them.
extern "C" const char* __lsan_default_suppressions();
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }
#endif

int main(int argc, char** argv) {
  const auto status = static_cast<int>(zelk::cli::run_command(argc, argv));
#ifndef ZELK_SANITIZE
  // All is written. Without this, over a thousand tunables and the tables would be taken apart one by one.
  std::fflush(nullptr);
  std::_Exit(status);
#endif
  return status;
}
