// Finds the PDF module, and joins what it tells of a page to the prepared picture.
#include "reader/pdf_pages.h"

#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <string_view>

#include "host/page/preparation/image_file.h"
#include "host/services/files.h"
#include "host/services/library_folder.h"
#include "host/services/log.h"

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
  static const PdfEntry entry = load_pdf_module();
  return std::unique_ptr<PdfFile>(entry(path, bytes));
} catch (const ImageFileError& error) {
  throw Error(error.what());
}

class PdfPages : public PageSource {
 public:
  PdfPages(std::unique_ptr<PdfFile> file, std::string name)
      : file_(std::move(file)), page_count_(file_->page_count()), name_(std::move(name)) {}

  int page_count() const override { return page_count_; }

  LoadedPage load(int index, const PreparationOptions& preparation) const override try {
    RenderedPdfPage rendered = file_->render_page(index);
    if (rendered.is_incomplete)
      warn(formatted("%s, page %d: damaged; some of it may be missing", name_.c_str(), index + 1));
    return load_pdf_page(std::move(rendered), preparation);
  } catch (const ImageFileError& error) {
    throw Error(error.what());
  }

 private:
  std::unique_ptr<PdfFile> file_;
  int page_count_;
  std::string name_;
};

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

std::shared_ptr<const PageSource> pdf_pages(std::unique_ptr<PdfFile> file, std::string name) {
  return std::make_shared<PdfPages>(std::move(file), std::move(name));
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
  LoadedPage loaded = load_picture(std::move(rendered.picture), preparation);
  if (has_letters) loaded.input_dpi = rendered_dpi;

  CPage& page = *loaded.page;
  if (const RECERR result = attach_pdf_content(page, std::move(rendered.content)); result != RECERR::ok) {
    throw Error(describe(result));
  }
  if (rendered.has_flat_colours) {
    std::shared_ptr<CImage> colours = page.Detach(IMAGEINDEX::preprocessed);
    page.Attach(IMAGEINDEX::preprocessed, colours);
    page.Attach(IMAGEINDEX::palette, std::move(colours));
  }
  return loaded;
}

}  // namespace zelk::reader
