// Finds the PDF module, and joins what it tells of a page to the prepared picture.
#include "reader/pdf_pages.h"

#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <optional>
#include <string_view>

#include "host/page/backdrop/lettering.h"
#include "host/page/preparation/image_file.h"
#include "host/services/files.h"
#include "host/services/library_folder.h"
#include "host/services/log.h"
#include "reader/process.h"

namespace zelk::reader {
namespace {

// Mail and web servers leave text before the signature.
constexpr std::size_t pdf_head_size = 1024;

using PdfEntry = decltype(&zelk_open_pdf_file);

// The module stays loaded: what it throws and returns may outlive the file.
PdfEntry load_pdf_module() {
  const std::filesystem::path path = library_folder() / "libzelk_pdf.so";
  std::error_code ignored;
  if (!std::filesystem::exists(path, ignored)) throw Error("this build of Zelk cannot read PDF files");
  void* module = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
  void* entry = module ? dlsym(module, "zelk_open_pdf_file") : nullptr;
  if (!entry) throw Error(formatted("cannot load the PDF module: %s", dlerror()));
  return reinterpret_cast<PdfEntry>(entry);
}

std::unique_ptr<PdfFile> open_in_module(const char* path, std::span<const std::uint8_t> bytes) try {
  refuse_forked_child();
  const AtWork work;
  static const PdfEntry entry = load_pdf_module();
  return std::unique_ptr<PdfFile>(entry(path, bytes));
} catch (const ImageFileError& error) {
  throw Error(error.what());
}

class PdfPages : public PageSource {
 public:
  explicit PdfPages(std::unique_ptr<PdfFile> file) : file_(std::move(file)), page_count_(file_->page_count()) {}
  PdfPages(const PdfPages&) = delete;
  PdfPages& operator=(const PdfPages&) = delete;

  // A child that was forked at work may find the file in use for good.
  ~PdfPages() override {
    const AtWork work;
    if (forked_at_work()) static_cast<void>(file_.release());
    file_.reset();
  }

  int page_count() const override { return page_count_; }

  LoadedPage load(int index, const PreparationOptions& preparation) const override try {
    return load_pdf_page(file_->render_page(index), preparation);
  } catch (const ImageFileError& error) {
    throw Error(error.what());
  }

 private:
  std::unique_ptr<PdfFile> file_;
  int page_count_;
};

void attach(CPage& page, PdfContent content) {
  const RECERR result = attach_pdf_content(page, std::move(content));
  if (result != RECERR::ok) throw Error(describe(result));
}

// Given a text layer, the engine takes all other ink for graphics. That would lose the words of a screenshot, of a scan
// pasted into a letter, and of a headline that was turned into curves. The lines of a diagram may look like words too.
bool text_layer_misses_words(const CPage& page, std::vector<tagRECT> possible_text) {
  constexpr int min_missed_letters = 8;  // fewer line up by chance in a photograph
  if (page.GetPdfGraphicsMode() <= 0 || possible_text.empty()) return false;
  for (tagRECT& area : possible_text) area = page.TransOr2Ocr(area);
  const Lettering lettering = find_lettering(page, *page.GetImage(IMAGEINDEX::bilevel));
  const auto may_be_letter = [&](const tagRECT& mark) {
    return std::ranges::any_of(possible_text, [&](const tagRECT& area) { return area.overlaps(mark); });
  };
  return std::ranges::count_if(lettering.beyond_text_layer, may_be_letter) >= min_missed_letters;
}

void use_colours_as_palette_image(CPage& page) {
  std::shared_ptr<CImage> colours = page.Detach(IMAGEINDEX::preprocessed);
  page.Attach(IMAGEINDEX::preprocessed, colours);
  page.Attach(IMAGEINDEX::palette, std::move(colours));
}

}  // namespace

bool is_pdf_file(const std::string& path) {
  std::error_code ignored;
  const File file = std::filesystem::is_regular_file(path, ignored) ? fopenU8(path, "rb") : nullptr;
  std::array<std::uint8_t, pdf_head_size> head;
  return file && is_pdf_file(std::span(head.data(), std::fread(head.data(), 1, head.size(), file.get())));
}

// An image may name the PDF file that it came from, but has a zero byte before that.
bool is_pdf_file(std::span<const std::uint8_t> bytes) {
  const std::string_view head(reinterpret_cast<const char*>(bytes.data()), std::min(bytes.size(), pdf_head_size));
  return head.find("%PDF-") < head.find('\0');
}

std::unique_ptr<PdfFile> open_pdf_file(const std::string& path) { return open_in_module(path.c_str(), {}); }
std::unique_ptr<PdfFile> open_pdf_file(std::span<const std::uint8_t> bytes) { return open_in_module(nullptr, bytes); }

std::shared_ptr<const PageSource> pdf_pages(std::unique_ptr<PdfFile> file) {
  return std::make_shared<PdfPages>(std::move(file));
}

LoadedPage load_pdf_page(RenderedPdfPage rendered, PreparationOptions preparation) {
  const bool has_letters = !rendered.content.letters.empty();
  if (has_letters) {
    preparation.dpi.reset();
    preparation.straighten = false;
    preparation.turn_upright &= !rendered.is_upright;
    preparation.keep_colour |= rendered.has_flat_colours;
  }
  const int rendered_dpi = rendered.picture.resolution().x;
  preparation.black_on_white = std::move(rendered.black_on_white);
  LoadedPage loaded = load_picture(std::move(rendered.picture), preparation);
  if (has_letters) loaded.input_dpi = rendered_dpi;
  if (rendered.is_incomplete) loaded.damage = "damaged page; text may be missing";

  CPage& page = *loaded.page;
  for (const tagRECT& box : rendered.underscores) loaded.underscores.push_back(page.TransOr2Ocr(box));
  for (const tagRECT& area : rendered.sideways_lines) {
    if (std::optional<SidewaysLine> line = wipe_off(page, page.TransOr2Ocr(area)))
      loaded.sideways_lines.push_back(std::move(*line));
  }
  attach(page, std::move(rendered.content));
  if (text_layer_misses_words(page, std::move(rendered.possible_text))) {
    attach(page, {});
  } else if (rendered.has_flat_colours) {
    use_colours_as_palette_image(page);
  }
  return loaded;
}

}  // namespace zelk::reader
