// How the command gets its memory from the system.
#pragma once

namespace zelk::cli {

// A page goes through many image-sized buffers, and faulting each of them in afresh can cost more than reading it.
// Where the system allows, this keeps freed memory for reuse and asks for it in huge pages.
void prepare_heap();

}  // namespace zelk::cli
