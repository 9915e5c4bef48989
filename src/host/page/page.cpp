// The page's images, transforms and record lists.
#include "host/page/page.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <unordered_set>
#include <utility>

#include "host/page/far_coordinates.h"

namespace zelk {
namespace {

// Holds what belongs to a page: shared images, zones, lines, frames, and the matrix between the
// original and the prepared picture. Each page enters itself in a locked register when built and
// leaves it when destroyed, so that a handle can be checked without touching the page. Images may
// sit in several slots or pages at once, and their parent pointer is kept in step as they are
// attached and detached. Zones, lines and frames are drawn into range before they are inserted,
// and small templates give their lists the same rules for an index.
class LivePages {
 public:
  void add(const CPage* page) {
    std::lock_guard lock(mutex_);
    pages_.insert(page);
  }
  void remove(const CPage* page) {
    std::lock_guard lock(mutex_);
    pages_.erase(page);
  }
  bool contains(const CPage* page) {
    std::lock_guard lock(mutex_);
    return pages_.contains(page);
  }

 private:
  std::mutex mutex_;
  std::unordered_set<const CPage*> pages_;
};

// Built on first use, and so before the first page is complete. A static page is therefore
// destroyed before the register that its destructor needs.
LivePages& live_pages() {
  static LivePages pages;
  return pages;
}

template <class Record>
bool has_index(const std::vector<Record>& records, int index) {
  return index >= 0 && index < std::ssize(records);
}

// An index of -1 appends, as does the size itself: with 3 records, -1 to 3 are taken, while 4 and
// -2 are refused and the record is dropped.
template <class Record>
bool insert_at(std::vector<Record>& records, int index, Record record) {
  if (index < -1 || index > std::ssize(records)) return false;
  records.insert(index == -1 ? records.end() : records.begin() + index, std::move(record));
  return true;
}

template <class Record>
bool erase_at(std::vector<Record>& records, int index) {
  if (!has_index(records, index)) return false;
  records.erase(records.begin() + index);
  return true;
}

// Here -1 means all, and succeeds on an empty list too; erase_at refuses it.
template <class Record>
bool erase_one_or_all(std::vector<Record>& records, int index) {
  if (index != -1) return erase_at(records, index);
  records.clear();
  return true;
}

CZone drawn_in(CZone zone) {
  // Apart from the zone, or its cells would be moved when the zone's corner is.
  const std::optional<CTable> table = std::exchange(zone.table, std::nullopt);
  // A copy, so that the result can be compared with what the zone still holds; the zone is only
  // given new rectangles if one has changed.
  std::vector<tagRECT> rects(zone.rects().begin(), zone.rects().end());
  for (tagRECT& rect : rects) rect = zelk::drawn_in(rect);
  if (!std::ranges::equal(rects, zone.rects())) zone.SetRects(rects);
  if (table) {
    std::vector<CELL_INFO> cells;
    for (const CELL_INFO& cell : table->cells()) cells.push_back(zelk::drawn_in(cell));
    zone.table = CTable(std::move(cells));
  }
  return zone;
}

// Points are row vectors: m[6] and m[7] are the shift, and m[2], m[5] and m[8] are not used. With
// a scale of 2 and a shift of 10 and 5, (3, 4) goes to (16, 13).
tagPOINT mapped(const TransformMatrix& m, tagPOINT point) {
  return {static_cast<int>(std::lround(point.x * m[0] + point.y * m[3] + m[6])),
          static_cast<int>(std::lround(point.x * m[1] + point.y * m[4] + m[7]))};
}

// All four corners are mapped, because a turn or mirroring swaps the edges; the result is the
// upright box around them. With x' = 100 - y and y' = x, {10, 20, 30, 60} becomes {40, 10, 80,
// 30}.
tagRECT mapped(const TransformMatrix& m, const tagRECT& rect) {
  const tagPOINT a = mapped(m, tagPOINT{rect.left, rect.top});
  const tagPOINT b = mapped(m, tagPOINT{rect.right, rect.top});
  const tagPOINT c = mapped(m, tagPOINT{rect.left, rect.bottom});
  const tagPOINT d = mapped(m, tagPOINT{rect.right, rect.bottom});
  const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
  const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
  return {left, top, right, bottom};
}

// Needs a determinant other than 0; a matrix that flattens the page to a line cannot be undone.
TransformMatrix inverse(const TransformMatrix& m) {
  const double determinant = m[0] * m[4] - m[1] * m[3];
  TransformMatrix back{m[4] / determinant, -m[1] / determinant, 0, -m[3] / determinant, m[0] / determinant, 0, 0, 0, 1};
  // The shift goes through the inverted scale and turn, so those entries must be set first. A
  // scale of 2 with a shift of 10 and 5 gives 0.5 with -5 and -2.5, which takes (16, 13) back to
  // (3, 4).
  back[6] = -(m[6] * back[0] + m[7] * back[3]);
  back[7] = -(m[6] * back[1] + m[7] * back[4]);
  return back;
}

}  // namespace

CPage::CPage() { live_pages().add(this); }

// The copy shares the image objects, whose parent remains the page they had. MRC state and engine
// data are not taken over.
CPage::CPage(const CPage& other)
    : images_(other.images_),
      properties_(other.properties_),
      user_zones_(other.user_zones_),
      ocr_zones_(other.ocr_zones_),
      lines_(other.lines_),
      frames_(other.frames_),
      letters_(other.letters_) {
  live_pages().add(this);
}

CPage::~CPage() {
  // Released by hand, so that both go while the images and records still stand.
  mrc_state_.reset();
  engine_data_.reset();
  for (const auto& image : images_) {
    // An image may outlive the page through another owner and must not point back to it. One whose
    // parent is another page is left alone.
    if (image && image->GetParentPage() == this) image->SetParentPage(nullptr);
  }
  live_pages().remove(this);
}

// Compares the address only, so a handle to a destroyed page may be asked about. The answer holds
// for the moment of the call; the caller has to keep the page alive after it.
CPage* CPage::CheckHandle(CPage* handle) { return live_pages().contains(handle) ? handle : nullptr; }

// Fills an empty slot with the first 1-bit image found, in the order of the list. It is the same
// object and not a copy, so a change through one slot shows in the other. Null if there is none,
// or if an empty slot before `bilevel` is asked for.
CImage* CPage::CreateImage(IMAGEINDEX index) {
  if (GetImage(index) || index < IMAGEINDEX::bilevel) return GetImage(index);
  for (IMAGEINDEX source : {IMAGEINDEX::bilevel, IMAGEINDEX::recognition, IMAGEINDEX::preprocessed}) {
    const auto& image = images_[std::size_t(source)];
    if (image && image->bits_per_pixel() == 1) {
      Attach(index, image);
      break;
    }
  }
  return GetImage(index);
}

void CPage::Attach(IMAGEINDEX index, std::shared_ptr<CImage> image) {
  Detach(index);
  // Only an image without a parent gets this one, so an image shared with another page stays with
  // that page. Detaching comes first, which lets the same image be attached again to its slot.
  if (image && !image->GetParentPage()) image->SetParentPage(this);
  images_[std::size_t(index)] = std::move(image);
}

std::shared_ptr<CImage> CPage::Detach(IMAGEINDEX index) {
  std::shared_ptr<CImage> image = std::exchange(images_[std::size_t(index)], nullptr);
  // The slot is already empty here, so the count finds only other slots. An image that is both
  // bilevel and recognition image keeps its parent until the second is detached.
  if (image && image->GetParentPage() == this && std::ranges::count(images_, image) == 0) image->SetParentPage(nullptr);
  return image;
}

void CPage::SetSource(std::string path, int page_number) {
  properties_.path = std::move(path);
  properties_.page_number = page_number;
}

// TransOr2Ocr inverts the matrix, so it must have an inverse.
void CPage::SetOriginalFrame(ImageSize size, const TransformMatrix& to_original) {
  properties_.original_size = size;
  properties_.to_original = to_original;
}

ImageSize CPage::GetOriginalSize() const {
  // Without a size of its own the page answers that of the bilevel image, or an empty one if that
  // is missing too.
  return properties_.original_size.value_or(GetImgSize(*this, IMAGEINDEX::bilevel));
}

tagPOINT CPage::TransPre2Or(tagPOINT point) const { return mapped(properties_.to_original, point); }
tagRECT CPage::TransPre2Or(const tagRECT& rect) const { return mapped(properties_.to_original, rect); }
// Both directions round to whole pixels, so a rectangle need not come back exactly: at a scale of
// 0.5, 101 goes to 51 and returns as 102.
tagRECT CPage::TransOr2Ocr(const tagRECT& rect) const { return mapped(inverse(properties_.to_original), rect); }

bool CPage::InsertUserZone(int index, CZone zone) { return insert_at(user_zones_, index, drawn_in(std::move(zone))); }
bool CPage::InsertOCRZone(int index, CZone zone) { return insert_at(ocr_zones_, index, drawn_in(std::move(zone))); }
// Later zones move down by one, but the zone numbers in the letters are not changed here. Unlike
// for lines and frames, -1 deletes nothing.
bool CPage::DeleteOCRZone(int index) { return erase_at(ocr_zones_, index); }

bool CPage::SetOCRZoneLayout(int index, std::span<const tagRECT> rects) {
  // An empty list is refused as well, as all_of is true for it; one rectangle with an area is
  // enough.
  if (!has_index(ocr_zones_, index) || std::ranges::all_of(rects, &tagRECT::is_empty)) return false;
  ocr_zones_[index].SetRects(rects);
  return true;
}

bool CPage::AddOCRZoneRect(int index, const tagRECT& rect) {
  if (!has_index(ocr_zones_, index) || rect.is_empty()) return false;
  ocr_zones_[index].AddRect(rect);
  return true;
}

bool CPage::SubOCRZoneRect(int index, const tagRECT& rect) {
  return has_index(ocr_zones_, index) && ocr_zones_[index].SubRect(rect);
}

int CPage::GetOCRZoneParentFrameIndex(int index) const {
  const tagRECT& zone = OCRZone(index).bounds();
  int parent = -1;
  for (int i = 0; i < FrameCount(); ++i) {
    // The smallest frame around the whole zone wins, and the earlier of two equal ones. Without
    // any the answer is -1.
    if (frames_[i].rect.contains(zone) && (parent < 0 || frames_[i].rect.area() < frames_[parent].rect.area())) {
      parent = i;
    }
  }
  return parent;
}

bool CPage::InsertLine(int index, RLINE line) { return insert_at(lines_, index, drawn_in(line)); }
bool CPage::DeleteLine(int index) { return erase_one_or_all(lines_, index); }
// Replaces this page's lines and leaves the source with none.
void CPage::AttachLines(CPage& source) { lines_ = std::exchange(source.lines_, {}); }

bool CPage::InsertFrame(int index, CELL_INFO frame) { return insert_at(frames_, index, drawn_in(frame)); }
bool CPage::DeleteFrame(int index) { return erase_one_or_all(frames_, index); }

// Copies, so later changes to lines and frames do not reach them.
void CPage::keep_lines_and_frames_as_originals() {
  properties_.original_lines = lines_;
  properties_.original_frames = frames_;
}

void CPage::set_engine_data(std::unique_ptr<EngineData> data) {
  if (engine_data_) {
    // The regions belong to the old data, so they are cleared before the assignment below destroys
    // it.
    for (CZone& zone : ocr_zones_) zone.region = nullptr;
  }
  engine_data_ = std::move(data);
  has_mrc_map_ = false;
}

ImageSize GetImgSize(const CPage& page, IMAGEINDEX index) {
  // A missing image gives an empty size, so callers need not test for it.
  const CImage* image = page.GetImage(index);
  return image ? image->size() : ImageSize{};
}

Resolution GetImgDPI(const CPage& page, IMAGEINDEX index) {
  const CImage* image = page.GetImage(index);
  return image ? image->resolution() : Resolution{};
}

}  // namespace zelk
