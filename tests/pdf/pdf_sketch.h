// Writes small PDF files for tests. Coordinates are points, with y growing upwards.
#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "host/image/image.h"
#include "host/services/log.h"
#include "tests/support/rendered_text.h"
#include "training/corpus/font_files.h"

namespace zelk::test {

inline std::string pdf_text(int x, int y, const std::string& text, int size = 11) {
  return formatted("BT /F %d Tf %d %d Td (%s) Tj ET\n", size, x, y, text.c_str());
}

inline std::string pdf_lines(int x, int y, const std::vector<std::string>& lines) {
  std::string content;
  for (const std::string& line : lines) content += pdf_text(x, std::exchange(y, y - 14), line);
  return content;
}

inline std::string pdf_marked(int identifier, const std::string& content) {
  return formatted("/P <</MCID %d>> BDC\n", identifier) + content + "EMC\n";
}

// A structure element of the first page.
struct PdfElement {
  std::string type;
  std::string marks;
  std::vector<PdfElement> kids = {};
  std::string attributes = {};
};

// A bilevel image that fills the unit square.
inline std::string pdf_image(const CImage& image) {
  std::string content = formatted("BI /W %d /H %d /BPC 1 /CS/G /D [1 0] /F/AHx ID ", image.width(), image.height());
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); x += 8) content += formatted("%02x", image.row(y)[x / 8]);
  }
  return content + "> EI\n";
}

struct PdfPageSketch {
  std::string content;
  std::string attributes = "/MediaBox [0 0 360 288]";
  std::string resources = {};
  std::string fonts = {};  // besides /F
};

// The file is removed with the object. It embeds its font, as Poppler's choice of another depends on those installed.
class PdfSketch {
 public:
  explicit PdfSketch(const std::vector<PdfPageSketch>& pages, const std::vector<PdfElement>& elements = {},
                     const std::string& trailer = "") {
    std::vector<std::string> objects(6);
    std::ifstream font_file(training::find_font_file(serif), std::ios::binary);
    const std::string font{std::istreambuf_iterator<char>(font_file), {}};
    std::string page_refs;
    const auto add = [&](const std::string& object) {
      objects.push_back(object);
      return formatted("%zu 0 R ", objects.size());
    };
    for (const PdfPageSketch& page : pages) {
      page_refs +=
          add(formatted("<</Type/Page /Parent 2 0 R /Contents %zu 0 R ", objects.size() + 2) + page.attributes +
              "/Resources <</Font <</F 4 0 R " + page.fonts + ">> " + page.resources + " >> >>");
      add(formatted("<</Length %zu>> stream\n", page.content.size()) + page.content + "\nendstream");
    }
    const std::function<std::string(const std::vector<PdfElement>&)> add_elements = [&](const auto& siblings) {
      std::string refs;
      for (const auto& [type, marks, kids, attributes] : siblings) {
        refs += add("<</Type/StructElem /S/" + type + attributes + " /P 3 0 R /Pg 7 0 R /K [" + marks +
                    add_elements(kids) + "]>>");
      }
      return refs;
    };
    const std::string element_refs = add_elements(elements);
    objects[0] = "<</Type/Catalog /Pages 2 0 R /MarkInfo <</Marked true>> /StructTreeRoot 3 0 R>>";
    objects[1] = formatted("<</Type/Pages /Count %zu /Kids [%s]>>", pages.size(), page_refs.c_str());
    objects[2] = "<</Type/StructTreeRoot /K [" + element_refs + "]>>";
    objects[3] = "<</Type/Font /Subtype/Type1 /BaseFont/Times-Roman /FontDescriptor 5 0 R>>";
    objects[4] = "<</Type/FontDescriptor /FontName/Times-Roman /Flags 34 /FontFile3 6 0 R>>";
    objects[5] = formatted("<</Subtype/OpenType /Length %zu>> stream\n", font.size()) + font + "\nendstream";

    std::string file = "%PDF-1.7\n";
    std::string table = formatted("xref\n0 %zu\n0000000000 65535 f \n", objects.size() + 1);
    for (std::size_t i = 0; i < objects.size(); ++i) {
      table += formatted("%010zu 00000 n \n", file.size());
      file += formatted("%zu 0 obj\n", i + 1) + objects[i] + "\nendobj\n";
    }
    std::ofstream(path_) << file << table << "trailer <</Size " << objects.size() + 1 << " /Root 1 0 R " << trailer
                         << ">>\nstartxref\n"
                         << file.size() << "\n%%EOF\n";
  }
  PdfSketch(const PdfSketch&) = delete;
  PdfSketch& operator=(const PdfSketch&) = delete;
  ~PdfSketch() { std::filesystem::remove(path_); }

  std::string path() const { return path_; }

 private:
  static inline int count_ = 0;
  const std::filesystem::path path_ =
      std::filesystem::temp_directory_path() / formatted("zelk-sketch-%d-%d.pdf", getpid(), ++count_);
};

}  // namespace zelk::test
