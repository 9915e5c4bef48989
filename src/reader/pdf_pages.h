// PDF files as sources of pages.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "pdf/pdf_file.h"
#include "reader/page_source.h"

namespace zelk::reader {

// Judged by the first bytes. A path to a pipe is never one, since looking would use them up.
bool is_pdf_file(const std::string& path);
bool is_pdf_file(std::span<const std::uint8_t> bytes);

// These load the PDF module if need be. They throw Error when there is none, or the file cannot be used.
std::unique_ptr<PdfFile> open_pdf_file(const std::string& path);
std::unique_ptr<PdfFile> open_pdf_file(std::span<const std::uint8_t> bytes);

std::shared_ptr<const PageSource> pdf_pages(std::unique_ptr<PdfFile> file);

// A scan is prepared like any other picture. A page whose letters are all of its text gets them, and a palette image if
// it suits one.
LoadedPage load_pdf_page(RenderedPdfPage rendered, PreparationOptions preparation);

}  // namespace zelk::reader
