// The engine's exported interface.
//
// A host calls InitTarvo and InitRecognition once. Then, for each page: LocateTarvoZones, TarvoRecognize,
// TarvoPostProcess, TarvoPCON1 if it wants letter styles, and FreeTarvoData. At the end it calls ShutdownRecognition
// and QuitTarvo. The results are left in the page. The reader (zelk/reader.h) mends their text further: whether a bare
// stroke is an I, an l or a 1 is settled there, and many spaces and points are.
//
// Small capitals and check boxes are found only where `runSetSmallcaps` and "Kernel.Decomp.FindCheckboxes" are on. Both
// are off by default; the reader turns them on.
//
// One step runs at a time in a process, on the caller's thread. A step that another thread asks for meanwhile waits its
// turn; CancelProcess does not wait, and ends whichever step is running. A callback may cancel and query; the steps
// answer RECERR::busy there, and in the child of a fork() during a step. No entry throws. The polygon and rectangle
// utilities of polygon_rects.h belong to the interface too.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/run/mrc_layers.h"
#include "engine/run/parse_flags.h"
#include "engine/run/progress.h"
#include "host/base/list.h"
#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

class PIXELS;
struct objcolor;

using FrameCallback = int (*)(CELL_INFO* frame, void* context);
// Answers 0 to hear of no further components.
using ComponentCallback = int (*)(tagRECT* box, int, int, int, void* context);

extern "C" {

RECERR InitTarvo();
RECERR InitRecognition();
RECERR ShutdownRecognition();
RECERR QuitTarvo();
// Makes the running step end with RECERR::cancelled. Safe in a signal handler. A step that starts later is not
// affected.
RECERR CancelProcess();

// Finds the page's zones and lines. `descriptor` and `parse_flags` are the bits of a PageDescriptor and of ParseFlags.
// A callback that answers anything but 0 ends the step with that answer.
//
// What may be asked for here and is not done:
// - A form is refused with RECERR::not_supported: this host has no form services.
// - A zone for another module, and text that is turned or set in columns, is located but not read. So is Arabic.
// - A zone's own languages and filling method do not change how it is read; those of the page hold.
// - ParseFlag::around_existing_zones finds no tables, and leaves the text of the existing zones to the caller.
// - ParseFlag::prepared_tree serves the MRC layers. A caller has no way to hand over the tree that it stands for.
RECERR LocateTarvoZones(RECPAGESTRUCT* page, unsigned descriptor, unsigned parse_flags, ProgressCallback callback,
                        void* context);
// Appends the text of the located zones to `letters`, normally the page's own container. `zpx_letters` is another
// reading of the page, or null, and `trade_off` only goes into the log. Of a page whose zones were not located only the
// user zones are read. After a cancelled step, or a second time, it first locates the zones anew as they were last
// asked for.
RECERR TarvoRecognize(RECPAGESTRUCT* page, ProgressCallback callback, void* context, CLetterCont* zpx_letters,
                      CLetterCont* letters, int trade_off);
// Settles the final zones, tables, frames, lines and letter order, and releases the page's engine data. With the top
// bit of its low byte set, `zone_coordinate_mode` lets zones overlap. This host has one session, so `session` may be
// any number, here and below.
RECERR TarvoPostProcess(int session, RECPAGESTRUCT* page, bool text_only, bool colour_only, bool no_bullets,
                        int zone_coordinate_mode);
// Measures which letters are bold, italic and so on.
RECERR TarvoPCON1(int session, RECPAGESTRUCT* page);
RECERR FreeTarvoData(RECPAGESTRUCT* page, bool unlock);

// Queries; they need the engine data that zone location left in the page, and refuse a null pointer for a result.
RECERR GetMargins(RECPAGESTRUCT* page, tagRECT* margins);
RECERR GetFrames(RECPAGESTRUCT* page, FrameCallback callback, void* context);
// The number of text lines in a zone, or -1.
int GetLineNumber(RECPAGESTRUCT* page, int zone);
RECERR GetCountSignatureArea(RECPAGESTRUCT* page, int* count);
// The caller owns the new page and the new container; both are null after a failure.
RECERR GetSignatureImage(RECPAGESTRUCT* page, int index, RECPAGESTRUCT** signature, tagRECT* area);
RECERR GetPPClumps(RECPAGESTRUCT* page, CLetterCont** letters);

// Services on images and pages. A null area is the whole image.
RECERR TarvoLineRemoval(CImage* image, const tagRECT* area, std::vector<RLINE>* found, unsigned mode, int min_length,
                        const RLINE* known, int known_count);
RECERR TarvoSegmentation(CImage* image, const tagRECT* area, ComponentCallback callback, void* context);
// Erases the objects that touch the border of the area, with their holes of any size.
RECERR RemoveIncompleteObjects(CImage* image, const tagRECT* area, int hole_limit);
RECERR ParseTable(RECPAGESTRUCT* page);
// Settles the page's lines from those the host found and those of the regions. All but the page may be null.
RECERR VoteLines(RECPAGESTRUCT* page, DLIST<POLY_BASE>* tree, ISLIST<POLY_BASE>* other_regions, const Palette* palette);
// The boxes of the horizontal rules among the page's outlines; answers their number.
int CreateHorLineRects(RECPAGESTRUCT* page, std::vector<tagRECT>* rects);
// Whether the characters look rendered rather than scanned.
bool GeneratedChars(CImage* image);
RECERR SegmentText(RECPAGESTRUCT* page);
// `letters` is an Asian reader's reading of the page, and the page holds a Latin one (`SetLatinLetters`). Where the two
// show Latin text, it is read again and replaces the look-alikes in `letters`. A failure leaves them as they were.
RECERR GetLatinAreas(RECPAGESTRUCT* page, CLetterCont* letters);
// Keeps of the text regions one for each zone and then, unless `sync_only`, draws the zones' ink into the recognition
// image, which must be blank. Call it after recognition: it drops all but the first cell of each table.
RECERR RenderOCRImage(RECPAGESTRUCT* page, int sync_only);

// The page as mixed raster content; `flags` are the bits of MrcRequests. A page with a recognition image must have its
// zones, or gives RECERR::no_ocr_zones; one without is parsed for the purpose. The page's engine data are released,
// unless the settings keep them for the layers. The list is null after a failure.
RECERR GetMrcLayersNew(RECPAGESTRUCT* page, unsigned flags, const tagRECT* area, MrcLayerList** layers);
RECERR DeleteMrcLayers(MrcLayerList* layers);
// Makes no layers: it only gives the page its MRC state, and answers RECERR::no_engine_data.
RECERR GetMrcMemLayers(RECPAGESTRUCT* page, MrcMemLayerList** layers);
// The caller owns the new page, which is null after a failure. An empty list leaves `page` alone.
RECERR LoadMrcMemLayers(const MrcMemLayerList* layers, RECPAGESTRUCT** page);
RECERR DeleteMrcMemLayers(MrcMemLayerList* layers);
// For a state that was taken out of its page.
RECERR DeleteMrcInfo(EngineData* state);
// Flattens the paper of a picture into a new image, which the caller owns. `mode` is as Kernel.MRC.BgConsolidation;
// the page is not used.
RECERR ConsolidateBG(RECPAGESTRUCT* page, int mode, const CImage* picture, unsigned merge_limit, CImage** result);
// Both merge like colours, and answer the number of palette entries in use.
int ColorConsImage(PIXELS* image, unsigned mode, PIXELS* indices, Palette* palette, unsigned merge_limit,
                   std::vector<std::uint32_t>* counts);
int ColorConsPalette(objcolor* colours, unsigned count, Palette* palette, unsigned merge_limit);

// Hooks for a host's debug display. They draw nothing.
void show_page_iterface();
void show_mor_iterface();
void show_page_close();

}  // extern "C"

}  // namespace zelk
