// One page: its images, what is known about it beforehand, and the zones, lines, frames and letters found on it.
#pragma once

#include <array>
#include <bitset>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/descriptor.h"
#include "host/page/letter_boxes.h"
#include "host/page/letter_container.h"
#include "host/page/zone.h"

namespace zelk {

struct PdfInfo;

enum class IMAGEINDEX : std::uint8_t {
  palette = 0,       // a rendered page in flat colours; a scan has none
  original = 1,      // as it was handed over
  preprocessed = 2,  // upright and straight, at any depth
  bilevel = 3,       // 1 is ink; zone location reads it
  recognition = 4,   // 1 is ink; recognition and post-processing read it
};

enum class PageFlag : std::uint8_t {
  enlarged = 3,
  own_colours = 6,  // its picture shows paper and ink as the scanner or camera saw them
  being_parsed = 9
};
enum class MOREFLAGS : std::uint8_t { plain_parse = 1 };  // ignore structure tags, detect no filling method
enum class TAGGED_PDF_INFO : std::uint8_t { unknown = 0, not_projected = 1, projected = 2 };

enum class PreprocFlag {
  inverted = 11,  // the preprocessed image is the negative of the bilevel one
  fax = 23,
  camera = 24,
  deskewed = 25,
  despeckled = 28,
  enhanced = 29,
  machine_print = 30,
};
using PreprocFlags = Flags<PreprocFlag, std::uint32_t>;

// Maps (x, y) to (x m[0] + y m[3] + m[6], x m[1] + y m[4] + m[7]).
using TransformMatrix = std::array<double, 9>;
constexpr TransformMatrix identity_transform{1, 0, 0, 0, 1, 0, 0, 0, 1};

// What an engine keeps with a page between its steps.
class EngineData {
 public:
  virtual ~EngineData() = default;
};

// Index -1 appends on insertion and means "all" when deleting lines or frames. A change answers false for an index that
// does not exist. Inserting or deleting voids references to the records of that list.
class CPage {
 public:
  CPage();
  // A page with the same images, properties and results, but without engine data.
  CPage(const CPage& other);
  CPage& operator=(const CPage&) = delete;
  ~CPage();

  // Null unless `handle` is a page that exists.
  static CPage* CheckHandle(CPage* handle);

  // Null when the page has no such image.
  CImage* GetImage(IMAGEINDEX index) const { return images_[std::size_t(index)].get(); }
  // As GetImage, but a missing bilevel or recognition image is first supplied from the nearest one.
  CImage* CreateImage(IMAGEINDEX index);
  // One image may stand at several indices. An image without a parent page gets this one.
  void Attach(IMAGEINDEX index, std::shared_ptr<CImage> image);
  std::shared_ptr<CImage> Detach(IMAGEINDEX index);
  void DropImage(IMAGEINDEX index) { Detach(index); }
  // One 8-bit pixel for 8 x 8 of the page, 0 where that is clean. May be null.
  CImage* GetNoiseMap() const { return properties_.noise_map.get(); }
  void SetNoiseMap(std::shared_ptr<CImage> map) { properties_.noise_map = std::move(map); }

  // Null for a page that came from no file.
  const char* GetPathName() const { return properties_.path.empty() ? nullptr : properties_.path.c_str(); }
  int GetPageNumber() const { return properties_.page_number; }
  void SetSource(std::string path, int page_number);

  PageDescriptor GetPageDescriptor() const { return properties_.descriptor; }
  void SetPageDescriptor(PageDescriptor descriptor) { properties_.descriptor = descriptor; }
  const LanguageSet& GetEnabledLanguages() const { return properties_.languages; }
  void SetEnabledLanguages(const LanguageSet& languages) { properties_.languages = languages; }

  bool GetPageFlag(PageFlag flag) const { return properties_.page_flags[std::size_t(flag)]; }
  void SetPageFlag(PageFlag flag, bool on) { properties_.page_flags[std::size_t(flag)] = on; }
  bool GetMoreFlag(MOREFLAGS flag) const { return properties_.more_flags[std::size_t(flag)]; }
  void SetMoreFlag(MOREFLAGS flag, bool on) { properties_.more_flags[std::size_t(flag)] = on; }
  PreprocFlags GetPreprocFlags() const { return properties_.preprocessing; }
  void SetPreprocFlags(PreprocFlags flags) { properties_.preprocessing = flags; }
  // Whether the page was light on dark.
  bool GetInversion() const { return properties_.inverted; }
  void SetInversion(bool inverted) { properties_.inverted = inverted; }
  bool IsScreenCapture() const { return properties_.screen_capture; }
  void SetScreenCapture(bool on) { properties_.screen_capture = on; }
  // Whether it was in clear shades, but so small that its letters were enlarged before anything else.
  bool IsSmallPrint() const { return properties_.small_print; }
  void SetSmallPrint(bool on) { properties_.small_print = on; }
  Colour GetPageColor() const { return properties_.colour; }
  void SetPageColor(Colour colour) { properties_.colour = colour; }
  FILLINGMETHOD GetDetectedFM() const { return properties_.filling_method; }
  void SetDetectedFM(FILLINGMETHOD method) { properties_.filling_method = method; }
  // Those that preparation wiped off the page.
  std::span<const LetterBoxes> letter_boxes() const { return properties_.letter_boxes; }
  void set_letter_boxes(std::vector<LetterBoxes> rows) { properties_.letter_boxes = std::move(rows); }
  // The skew left after preparation, in pixels per thousand, and the one that the engine measured on the text.
  int GetSlope() const { return properties_.slope; }
  void SetSlope(int slope) { properties_.slope = slope; }
  float GetPageGradient() const { return properties_.gradient; }
  void SetPageGradient(float gradient) { properties_.gradient = gradient; }
  // The shares of red, green and blue in grey, of 256.
  static constexpr std::array<int, 3> GetDropOutColorWeights() { return {77, 150, 29}; }

  // Preprocessed, bilevel and recognition image share one frame, so only the way back to the scan is a real transform.
  static constexpr float GetEnhRatePre2Ocr() { return 1; }
  static constexpr tagRECT TransOcr2Pre(const tagRECT& rect) { return rect; }
  static constexpr tagPOINT TransOcr2Pre(tagPOINT point) { return point; }
  void SetOriginalFrame(ImageSize size, const TransformMatrix& to_original);
  const TransformMatrix& GetTransformMatrix() const { return properties_.to_original; }
  ImageSize GetOriginalSize() const;
  // A rectangle maps to the box around its corners. Results are not clipped.
  tagPOINT TransPre2Or(tagPOINT point) const;
  tagRECT TransPre2Or(const tagRECT& rect) const;
  tagRECT TransOr2Ocr(const tagRECT& rect) const;

  // What a page rendered from a PDF file brings along; a scan has none of it.
  struct Pdf {
    std::shared_ptr<const PdfInfo> info;
    std::shared_ptr<CLetterCont> letters;  // the text layer
    std::vector<tagRECT> text_areas;       // in the original's pixels
    std::vector<tagRECT> graphics;         // likewise
    int graphics_mode = -1;                // the number of graphics; negative when they play no part
    TAGGED_PDF_INFO tagged = TAGGED_PDF_INFO::unknown;
  };
  Pdf& pdf() { return properties_.pdf; }
  const Pdf& pdf() const { return properties_.pdf; }
  const PdfInfo* GetPdfInfo() const { return pdf().info.get(); }
  CLetterCont* GetPdfLetters() const { return pdf().letters.get(); }
  bool isTextualPdf() const { return pdf().letters && !pdf().letters->empty(); }
  int GetPdfGraphicsMode() const { return pdf().graphics_mode; }
  TAGGED_PDF_INFO GetTaggedPdfInfo() const { return pdf().tagged; }
  void SetTaggedPdfInfo(TAGGED_PDF_INFO state) { pdf().tagged = state; }

  std::span<const CZone> user_zones() const { return user_zones_; }
  int UserZoneCount() const { return static_cast<int>(user_zones_.size()); }
  const CZone& UserZone(int index) const { return user_zones_.at(index); }
  bool InsertUserZone(int index, CZone zone);
  void FreeUserZoneBuffer() { user_zones_.clear(); }

  // A zone's plain properties are changed through the record. Deleting a zone leaves the letters' zone indices alone.
  std::span<CZone> ocr_zones() { return ocr_zones_; }
  std::span<const CZone> ocr_zones() const { return ocr_zones_; }
  int OCRZoneCount() const { return static_cast<int>(ocr_zones_.size()); }
  CZone& OCRZone(int index) { return ocr_zones_.at(index); }
  const CZone& OCRZone(int index) const { return ocr_zones_.at(index); }
  bool InsertOCRZone(int index, CZone zone);
  bool DeleteOCRZone(int index);
  void FreeOCRZoneBuffer() { ocr_zones_.clear(); }
  void SwapOCRZones(int a, int b) { std::swap(OCRZone(a), OCRZone(b)); }
  // These also refuse a change that would leave the zone without area.
  bool SetOCRZoneLayout(int index, std::span<const tagRECT> rects);
  bool SetOCRZoneRect(int index, const tagRECT& rect) { return SetOCRZoneLayout(index, {&rect, 1}); }
  bool AddOCRZoneRect(int index, const tagRECT& rect);
  bool SubOCRZoneRect(int index, const tagRECT& rect);
  // The smallest frame around the zone, or -1.
  int GetOCRZoneParentFrameIndex(int index) const;

  std::span<RLINE> lines() { return lines_; }
  std::span<const RLINE> lines() const { return lines_; }
  int LineCount() const { return static_cast<int>(lines_.size()); }
  const RLINE& Line(int index) const { return lines_.at(index); }
  void SetLine(int index, const RLINE& line) { lines_.at(index) = line; }
  bool InsertLine(int index, RLINE line);
  bool DeleteLine(int index);
  // Takes the lines of `source` in place of the page's own.
  void AttachLines(CPage& source);

  std::span<CELL_INFO> frames() { return frames_; }
  std::span<const CELL_INFO> frames() const { return frames_; }
  int FrameCount() const { return static_cast<int>(frames_.size()); }
  const CELL_INFO& Frame(int index) const { return frames_.at(index); }
  void SetFrame(int index, const CELL_INFO& frame) { frames_.at(index) = frame; }
  bool InsertFrame(int index, CELL_INFO frame);
  bool DeleteFrame(int index);

  // What the page carried when it was handed to the engine.
  std::span<const RLINE> original_lines() const { return properties_.original_lines; }
  std::span<const CELL_INFO> original_frames() const { return properties_.original_frames; }
  void keep_lines_and_frames_as_originals();

  CLetterCont& GetLetters() { return letters_; }
  const CLetterCont& GetLetters() const { return letters_; }
  std::span<LETTER> GetText() { return letters_.GetText(); }
  std::span<const LETTER> GetText() const { return letters_.GetText(); }
  // A second reading, in Latin script, of a page whose letters come from an Asian reader. Null without one.
  CLetterCont* GetLatinLetters() { return properties_.latin_letters ? &*properties_.latin_letters : nullptr; }
  void SetLatinLetters(std::optional<CLetterCont> letters) { properties_.latin_letters = std::move(letters); }

  EngineData* engine_data() const { return engine_data_.get(); }
  // Destroys the data held so far; the zones' links to its regions are cleared.
  void set_engine_data(std::unique_ptr<EngineData> data);
  std::unique_ptr<EngineData> take_engine_data() { return std::move(engine_data_); }
  // Whether the engine data include the colour map for the MRC layers.
  bool has_mrc_map() const { return has_mrc_map_; }
  void set_has_mrc_map(bool built) { has_mrc_map_ = built; }
  // The working state of the MRC layers, which is apart from the other engine data.
  EngineData* mrc_state() const { return mrc_state_.get(); }
  void set_mrc_state(std::unique_ptr<EngineData> state) { mrc_state_ = std::move(state); }
  std::unique_ptr<EngineData> take_mrc_state() { return std::move(mrc_state_); }

 private:
  static constexpr std::size_t image_count = 5;

  struct Properties {
    std::string path;
    int page_number = 0;
    PageDescriptor descriptor;
    LanguageSet languages{LANGUAGES::english};
    std::bitset<16> page_flags;
    std::bitset<8> more_flags;
    PreprocFlags preprocessing;
    bool inverted = false;
    bool screen_capture = false;
    bool small_print = false;
    Colour colour = no_colour;
    FILLINGMETHOD filling_method = FILLINGMETHOD::print;
    int slope = 0;
    float gradient = 0;
    std::optional<ImageSize> original_size;
    TransformMatrix to_original = identity_transform;
    std::shared_ptr<CImage> noise_map;
    std::vector<LetterBoxes> letter_boxes;
    Pdf pdf;
    std::optional<CLetterCont> latin_letters;
    std::vector<RLINE> original_lines;
    std::vector<CELL_INFO> original_frames;
  };

  std::array<std::shared_ptr<CImage>, image_count> images_;
  Properties properties_;
  std::vector<CZone> user_zones_;
  std::vector<CZone> ocr_zones_;
  std::vector<RLINE> lines_;
  std::vector<CELL_INFO> frames_;
  CLetterCont letters_;
  std::unique_ptr<EngineData> engine_data_;
  bool has_mrc_map_ = false;
  std::unique_ptr<EngineData> mrc_state_;
};

// The page as it crosses the exported interface.
using RECPAGESTRUCT = CPage;

// Null when the page has no such image; fetching one cannot fail otherwise.
inline CImage* ImgGetImg(const CPage& page, IMAGEINDEX index) { return page.GetImage(index); }
// An image that the page does not have is 0 x 0, at the standard resolution.
ImageSize GetImgSize(const CPage& page, IMAGEINDEX index);
Resolution GetImgDPI(const CPage& page, IMAGEINDEX index);
inline int ImgAskSlope(const CPage& page) { return page.GetSlope(); }
inline bool ImgAskInversion(const CPage& page) { return page.GetInversion(); }
inline PageDescriptor CorrectedPageDesc(const CPage& page) { return page.GetPageDescriptor(); }

}  // namespace zelk
