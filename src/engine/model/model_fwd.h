// Forward declarations of the recognition records and their lists, for headers that only pass them around.
#pragma once

#include "host/base/list.h"

namespace zelk {

class CLASS_CH;
class CLASSIND;
class CLUMP;
class CLUMPGRP;
class FONT_STAT;
class WORDBRK;
class WORDGRP;
class WORD_CH;
struct CLUMP2;
struct VIT_STATE;

// A LIST owns its members, an ILIST only points to them.
using CLASS_CH_LIST = DLIST<CLASS_CH>;
using CLUMP_LIST = DLIST<CLUMP>;
using CLUMP_ILIST = ISLIST<CLUMP>;
using CLUMPGRP_LIST = DLIST<CLUMPGRP>;
using CLUMPGRP_ILIST = ISLIST<CLUMPGRP>;
using FONT_STAT_LIST = DLIST<FONT_STAT>;
using VIT_STATE_LIST = DLIST<VIT_STATE>;
using WORDBRK_LIST = DLIST<WORDBRK>;
using WORDGRP_LIST = DLIST<WORDGRP>;
using WORDGRP_ILIST = ISLIST<WORDGRP>;
using WORD_CH_LIST = DLIST<WORD_CH>;

using CLASS_CH_IT = DLIST_ITERATOR<CLASS_CH>;
using CLUMP_IT = DLIST_ITERATOR<CLUMP>;
using WORDBRK_IT = DLIST_ITERATOR<WORDBRK>;

}  // namespace zelk
