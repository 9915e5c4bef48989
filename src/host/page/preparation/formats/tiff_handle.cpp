/*
 * Lets libtiff read a file that is already in memory. The constructor hands it a set of callbacks
 * together with `this`, and every callback finds its way back to the object through `handle_at`.
 * Reading and seeking share `position_`, while the two message handlers share `faults_`, which
 * callers compare before and after a step to learn whether it went wrong.
 */
#include "host/page/preparation/formats/tiff_handle.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>
#include <new>
#include <string_view>

#include "host/page/preparation/image_file.h"

namespace zelk {
namespace {

// From a message handler, a value other than 0 keeps libtiff from calling its global handler,
// which prints. From `map` it means that the mapping succeeded.
constexpr int handled = 1;
constexpr tmsize_t max_tiff_allocation = tmsize_t{1} << 30;

TiffHandle& handle_at(void* self) { return *static_cast<TiffHandle*>(self); }

}  // namespace

TiffHandle::TiffHandle(FileBytes bytes) : bytes_(bytes) {
  const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(),
                                                                             TIFFOpenOptionsFree);
  if (!options) throw std::bad_alloc();
  TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), max_tiff_allocation);
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), on_error, this);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), on_warning, this);
  const auto write = [](thandle_t, void*, tmsize_t) { return tmsize_t{0}; };
  const auto close = [](thandle_t) { return 0; };
  const auto size = [](thandle_t self) { return toff_t{handle_at(self).bytes_.size()}; };
  const auto unmap = [](thandle_t, void*, toff_t) {};
  // The mode "h" leaves the first directory unread until a page is asked for. libtiff keeps `this`
  // and may already call back during the opening, so the members used by the callbacks must be
  // initialised by now.
  tiff_ = TIFFClientOpenExt("", "rh", this, read, write, seek, close, size, map, unmap, options.get());
  if (!tiff_) throw ImageFileError(damaged_image);
}

tmsize_t TiffHandle::read(thandle_t self, void* out, tmsize_t count) {
  TiffHandle& file = handle_at(self);
  // `seek` accepts positions beyond the end. Without this test the unsigned subtraction below
  // would wrap round to a huge count.
  if (file.position_ >= file.bytes_.size()) return 0;
  count = std::min<toff_t>(count, file.bytes_.size() - file.position_);
  std::memcpy(out, file.bytes_.data() + file.position_, count);
  file.position_ += count;
  return count;
}

toff_t TiffHandle::seek(thandle_t self, toff_t offset, int origin) {
  TiffHandle& file = handle_at(self);
  // Offsets are unsigned, but a negative one still works because the sum wraps: -8 from the end of
  // 100 bytes gives 92.
  return file.position_ = offset + (origin == SEEK_SET ? 0 : origin == SEEK_CUR ? file.position_ : file.bytes_.size());
}

// libtiff only reads what is mapped.
int TiffHandle::map(thandle_t self, void** start, toff_t* size) {
  *start = const_cast<std::uint8_t*>(handle_at(self).bytes_.data());
  *size = handle_at(self).bytes_.size();
  return handled;
}

int TiffHandle::on_error(TIFF*, void* self, const char*, const char*, std::va_list) {
  ++handle_at(self).faults_;
  return handled;
}

// These decoders carry on through bad data with a mere warning. The other warnings are of odd but harmless habits.
int TiffHandle::on_warning(TIFF*, void* self, const char* module, const char*, std::va_list) {
  // A string_view must not be built from a null pointer.
  const std::string_view name = module ? module : "";
  if (name.starts_with("Fax") || name == "JPEGLib" || name == "PackBitsDecode") ++handle_at(self).faults_;
  return handled;
}

}  // namespace zelk
