// A decoder for each format of image file. They answer as ImageFile::decode_page does, and throw ImageFileError.
#pragma once

#include "host/page/preparation/formats/picture_builder.h"
#include "host/page/preparation/image_file.h"

namespace zelk {

DecodedPage decode_jpeg(FileBytes bytes, bool keep_colour);
DecodedPage decode_png(FileBytes bytes, bool keep_colour);
DecodedPage decode_pnm(FileBytes bytes, bool keep_colour);

// Where the chain of pages breaks off, the missing page counts too, so that it is reported as damaged.
int count_tiff_pages(FileBytes bytes);
DecodedPage decode_tiff(FileBytes bytes, int index, bool keep_colour);

inline std::string damaged_from_row(int y) {
  return "damaged from pixel row " + std::to_string(y) + " on; text may be missing";
}

}  // namespace zelk
