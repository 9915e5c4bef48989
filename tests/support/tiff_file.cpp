/*
 * Writes a chain of little-endian pages, each as its pixels followed by its directory, and states
 * the given width and height without comparing them with the number of pixels.
 */
#include "tests/support/tiff_file.h"

#include <utility>

namespace zelk::test {

std::string tiff_bytes(const std::vector<TiffPage>& pages) {
  std::string bytes("II*\0", 4);
  const auto put = [&](std::size_t value, int length) {
    // The lowest byte goes first: 300 in two bytes becomes 44, 1.
    for (int i = 0; i < length; ++i) bytes += static_cast<char>(value >> 8 * i);
  };
  for (const TiffPage& page : pages) {
    const std::size_t pixels = bytes.size() + 4;
    // The pixels start right after this 4-byte offset and the directory right after them. With 6
    // pixels on the first page, these are at 8 and 14.
    put(pixels + page.pixels.size(), 4);
    bytes.append(page.pixels.begin(), page.pixels.end());
    const std::pair<int, std::size_t> fields[] = {{256, page.width}, {257, page.height}, {258, 8},
                                                  {262, 1},          {273, pixels},      {279, page.pixels.size()}};
    put(std::size(fields), 2);
    for (const auto& [tag, value] : fields) put(tag, 2), put(4, 2), put(1, 4), put(value, 4);
  }
  // A zero offset ends the chain.
  put(0, 4);
  return bytes;
}

}  // namespace zelk::test
