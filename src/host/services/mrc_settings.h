// The settings of mixed raster content: the page as selector, foreground and background layers.

#pragma once

#include "host/services/settings.h"

namespace zelk {

// The version that takes the selector from the engine's own page parse, and knows imagettes and the big selector.
inline constexpr int mrc_page_parse_version = 22;
inline CIntSetting sts_nMRCVersion{"Kernel.MRC.Version", mrc_page_parse_version};

// Zone location gathers what the layers need, and post-processing leaves it in the page.
inline CBoolSetting sts_bMRCEnablePageparseExtend{"Kernel.MRC.PageparseExtend", false};
inline CBoolSetting sts_bMRCEnableKeepTarvodata{"Kernel.MRC.KeepTarvodata", false};

// Pictures become layers of their own, at the page's full resolution.
inline CBoolSetting sts_bMRCEnableUseImagette{"Kernel.MRC.UseImagette", false};
// The selector is enlarged two or three times.
inline CBoolSetting sts_bMRCEnableUseBigSelector{"Kernel.MRC.UseBigSelector", false};
// A page without a bilevel image is smoothed before it is thresholded.
inline CBoolSetting sts_bMRCEnableSelectorFastBin{"Kernel.MRC.SelectorFastBin", false};
// The selector holds only what was recognised as letters.
inline CBoolSetting sts_bMRCEnableSelectorfromLetter{"Kernel.MRC.SelectorfromLetter", false};
// 1: a mask for each colour of ink, in place of one selector and a foreground picture.
inline CIntSetting sts_bMRCEnableMultiSelectorLayer{"Kernel.MRC.MultiSelectorLayer", 0};

// These choose the methods that the tunables mrc_selector_new_THR, mrc_fg_new_THR and mrc_bg_new_THR name.
inline CBoolSetting sts_bMRCEnableNewSelectorCreate{"Kernel.MRC.NewSelectorCreate", false};
inline CBoolSetting sts_bMRCEnableNewFGCreate{"Kernel.MRC.NewFGCreate", false};
inline CBoolSetting sts_bMRCEnableNewBGCreate{"Kernel.MRC.NewBGCreate", false};

// The pixels round the selector that are kept out of the background too.
inline CIntSetting sts_bMRCEnableUseBGDilatation{"Kernel.MRC.UseBGDilatation", 0, {0, 100}};
// Smooths the background.
inline CBoolSetting sts_bMRCEnableBgConsolidationGauss{"Kernel.MRC.BgConsolidationGauss", false};
// Flattens the background: 1 a colour that fills nearly all of it, 2 up to three large ones, 3 also any near white.
inline CIntSetting sts_nMRCEnableBgConsolidation{"Kernel.MRC.BgConsolidation", 0};

// A layer's resolution is the page's, at most LimitDPI, divided by SubSample and held between MinDPI and MaxDPI. With
// SubSample 0 the selector keeps the page's resolution, and the request's flags reduce the other two.
inline CIntSetting sts_nMRCSubSampleSelLayer{"Kernel.MRC.Selector.SubSample", 0};
inline CIntSetting sts_nMRCMinDPISelLayer{"Kernel.MRC.Selector.MinDPI", 50};
inline CIntSetting sts_nMRCMaxDPISelLayer{"Kernel.MRC.Selector.MaxDPI", 600};
inline CIntSetting sts_nMRClimitResForSel{"Kernel.MRC.Selector.LimitDPI", 600};
inline CIntSetting sts_nMRCSubSampleFGLayer{"Kernel.MRC.Foreground.SubSample", 0};
inline CIntSetting sts_nMRCMinDPIFGLayer{"Kernel.MRC.Foreground.MinDPI", 50};
inline CIntSetting sts_nMRCMaxDPIFGLayer{"Kernel.MRC.Foreground.MaxDPI", 600};
inline CIntSetting sts_nMRClimitResForFG{"Kernel.MRC.Foreground.LimitDPI", 600};
inline CIntSetting sts_nMRCSubSampleBGLayer{"Kernel.MRC.Background.SubSample", 0};
inline CIntSetting sts_nMRCMinDPIBGLayer{"Kernel.MRC.Background.MinDPI", 50};
inline CIntSetting sts_nMRCMaxDPIBGLayer{"Kernel.MRC.Background.MaxDPI", 600};
inline CIntSetting sts_nMRClimitResForBG{"Kernel.MRC.Background.LimitDPI", 600};

}  // namespace zelk
