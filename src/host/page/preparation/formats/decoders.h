// A decoder for each format of image file. They answer as ImageFile::decode_page does, and throw ImageFileError.
#pragma once

#include "host/page/preparation/formats/picture_builder.h"
#include "host/page/preparation/image_file.h"

namespace zelk {

CImage decode_jpeg(FileBytes bytes, bool keep_colour);
CImage decode_png(FileBytes bytes, bool keep_colour);
CImage decode_pnm(FileBytes bytes, bool keep_colour);

// Where the chain of pages breaks off, the missing page counts too, so that it is reported as damaged.
int count_tiff_pages(FileBytes bytes);
DecodedPage decode_tiff(FileBytes bytes, int index, bool keep_colour);

}  // namespace zelk
