// Zelk for programs: an image in, a page out.
//
//   const zelk::reader::Page page = zelk::reader::read_page(zelk::reader::Image::from_file("scan.png"));
//   std::cout << page.text;
//
// Text and paths are UTF-8. A process reads one page at a time; other threads that ask for a page wait their turn.
// The child of a fork() can read, unless a page was being read or a PDF file opened at that moment: then it only gets
// Error, and should end with _exit(), since exit() would take apart what is half changed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace zelk::reader {

// Every failure but a lack of memory. `what()` is the reason in a few words, without the file's name. It may quote what
// it was given, so see printable().
class Error : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class Cancelled : public Error {
 public:
  using Error::Error;
};

// What to read

// Rows of pixels from the top down, in the caller's memory.
struct Pixels {
  enum class Format {
    bilevel,  // eight pixels to a byte, the leftmost in its top bit; 1 is black
    grey,     // one byte each; 0 is black
    rgb,      // three bytes each
  };

  std::span<const std::uint8_t> bytes;
  Format format = Format::grey;
  int width = 0;
  int height = 0;
  std::size_t bytes_per_row = 0;  // 0 when the rows have no padding
};

class PageSource;
struct Options;
struct Page;

// One or more pages. It keeps a copy of what it is made from, and is cheap to copy.
class Image {
 public:
  // PNG, JPEG, TIFF, PNM or PDF.
  static Image from_file(const std::string& path);
  // The content of such a file. `name` comes back as Page::file.
  static Image from_bytes(std::span<const std::uint8_t> bytes, std::string name = {});
  static Image from_pixels(const Pixels& pixels);

  // At least 1.
  int page_count() const;
  const std::string& name() const { return name_; }

 private:
  friend Page read_page(const Image& image, const Options& options, int index);

  Image(std::shared_ptr<const PageSource> source, std::string name);

  std::shared_ptr<const PageSource> source_;
  std::string name_;
};

enum class Stage { layout, reading };

struct Options {
  static constexpr int min_dpi = 30;
  static constexpr int max_dpi = 4800;

  std::vector<std::string> languages{"eng"};  // of those that available_languages() lists
  std::optional<int> dpi;                     // judged from the size of the text when absent
  bool layout_only = false;                   // find the zones, but read no text
  bool layers = false;                        // also part the page into its layers
  bool styles = false;                        // also find each letter's face: serif or sans serif
  bool colour = false;                        // also find the colours of letters, zones and cells
  // Called now and then on the reading thread, with a `percent` that only grows within a stage. Answering false cancels
  // the page. It can neither read another page nor change the settings or the data: those throw Error meanwhile.
  std::function<bool(Stage stage, int percent)> progress;
};

// What was read

// In the pixels of the input, on their corners: width = right - left.
struct Box {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;
  bool operator==(const Box&) const = default;
};

// Only with Options::colour. Black text and white ground are often left without one.
struct Rgb {
  std::uint8_t red = 0;
  std::uint8_t green = 0;
  std::uint8_t blue = 0;
  bool operator==(const Rgb&) const = default;
};

struct Cell {
  Box box;
  int row = 0;  // from 0; of a cell that spans several, the first
  int column = 0;
  int row_span = 1;
  int column_span = 1;
  std::string text;       // on one line
  bool sideways = false;  // its text is set sideways
  std::optional<Rgb> background;
};

struct Zone {
  std::string type;  // "text", "table", "graphic" and so on
  Box box;
  std::string text;         // a line for each text line; of a table, for each row, with tabs between its cells
  std::vector<Cell> cells;  // of a table, row by row
  std::optional<Rgb> background;
};

// A ruling line.
struct Rule {
  Box box;
  std::string style;  // "solid", "double", "dashed" or "dotted"
};

// A character, or the space, leader or line end ("\n") between two.
struct Letter {
  std::string text;
  Box box;
  int zone = 0;             // an index into Page::zones
  std::optional<int> cell;  // in a table, an index into the zone's cells
  int confidence = 0;       // 0 to 100
  double size = 0;          // of its type, to half a point; 0 when it is not known
  bool bullet = false;      // it marks an item of a list
  std::vector<std::string> alternatives;
  std::vector<std::string> style;  // "bold", "italic" and so on
  std::optional<Rgb> colour;
  std::optional<Rgb> background;
};

// A file of the page as mixed raster content: "layers.json", or one of the PNG files that it lists.
struct LayerFile {
  std::string name;
  std::string bytes;
};

struct Page {
  std::string file;
  int number = 1;  // within the file
  int width = 0;
  int height = 0;
  int dpi = 0;              // as given, as tagged if the text agrees, or as judged
  std::string text;         // the zones' texts, with a blank line between them
  std::vector<Zone> zones;  // in reading order, and the graphics after all others
  std::vector<Rule> rules;
  std::vector<Box> frames;
  std::vector<Box> signatures;  // on a line; sought only with the setting "Kernel.Decomp.FindSignatureZones"
  std::vector<Letter> letters;
  std::string damage;             // empty unless part of the picture could not be decoded; the rest has been read
  std::vector<LayerFile> layers;  // only with Options::layers, and none for a bilevel page
};

// Reads the page with that `index`, from 0. When one page fails, the image's other pages may still be sound.
Page read_page(const Image& image, const Options& options = {}, int index = 0);

// One object on one line, as docs/json.md describes it.
std::string to_json(const Page& page);

// Makes the running read_page throw Cancelled. Safe on any thread and in a signal handler.
void cancel();

// The process as a whole

std::string_view version();

// The three-letter codes of the languages that the data folder serves.
std::vector<std::string> available_languages();
// Throws Error for a language that is unknown or has no data, and warns of two whose scripts cannot share a page.
void check_languages(const std::vector<std::string>& codes);

// In place of the folder that was installed with the library.
void use_data_folder(const std::string& path);
struct Setting {
  std::string key;
  std::string value;
  std::string range;  // as "1 to 1000"; empty when any value will do
};
// All settings and tunables as they now stand, in the order of their keys.
std::vector<Setting> settings();
// Throws Error for an unknown key or an unfit value.
void set(const std::string& key, const std::string& value);
// The handler hears once of each thing that costs accuracy but fails no page, such as a missing data file.
void on_warning(void (*handler)(std::string_view message));

// A message or the name of a file as one line that a terminal only shows: control characters, those that hide or
// reorder their neighbours, and bytes that are no UTF-8 come as "\n" or "\x1B". What is printable already stays as it
// is.
std::string printable(std::string_view text);

// A page goes through many image-sized buffers, and faulting each of them in afresh can cost more than reading it.
// Where the system allows, this makes malloc keep freed memory for reuse and ask for it in huge pages. That holds for
// the whole program, which therefore has to ask for it.
void prepare_heap();
// Frees the trained data. The next page loads it again.
void release_data();

}  // namespace zelk::reader
