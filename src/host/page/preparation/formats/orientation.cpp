/*
 * Finds the orientation in a block of EXIF data, and undoes it with at most one mirroring and one
 * turn. The 0 that stands for a missing tag can be passed straight on, as it leaves the picture
 * alone.
 */
#include "host/page/preparation/formats/orientation.h"

#include <iterator>

#include "host/image/leptonica.h"

namespace zelk {

int exif_orientation(FileBytes exif) {
  constexpr std::size_t orientation_tag = 0x112;
  constexpr std::size_t entry_length = 12;
  constexpr std::size_t value_in_entry = 8;
  // 0 beyond the end of the block.
  const auto number = [&](std::size_t offset, std::size_t length) {
    std::size_t value = 0;
    if (offset > exif.size() || length > exif.size() - offset) return value;
    const bool big_endian = exif[0] == 'M';
    // Takes the most significant byte first. In a little-endian block, the bytes 12 01 are read
    // from the back and give 0x112.
    for (std::size_t i = 0; i < length; ++i) value = value << 8 | exif[offset + (big_endian ? i : length - 1 - i)];
    return value;
  };
  const std::size_t directory = number(4, 4);
  for (std::size_t i = 0; i < number(directory, 2); ++i) {
    const std::size_t entry = directory + 2 + entry_length * i;
    if (number(entry, 2) == orientation_tag) return static_cast<int>(number(entry + value_in_entry, 2));
  }
  return 0;
}

CImage as_shown(CImage picture, int orientation) {
  using enum IMG_ROTATE;
  constexpr struct {
    bool mirror_first;
    IMG_ROTATE turn;
  } remedies[] = {{false, none}, {true, none},   {false, down}, {true, down},
                  {true, left},  {false, right}, {true, right}, {false, left}};
  if (orientation < 1 || orientation > std::ssize(remedies)) return picture;
  // Orientation 6, say, picks the sixth remedy, a turn to the right without mirroring.
  const auto [mirror_first, turn] = remedies[orientation - 1];
  if (mirror_first) {
    const PixPtr pix = to_pix(picture);
    // Flips in place, so the result is the Pix that `pix` already owns.
    picture = from_pix(*pixFlipLR(pix.get(), pix.get()), picture.resolution());
  }
  if (turn != none) picture.RotateImageArea(picture, nullptr, turn);
  return picture;
}

}  // namespace zelk
