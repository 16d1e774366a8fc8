#pragma once
#include "core/base/types.h"

#include <vector>

class GlobalFilterMgr;
class KVynUilControl;
struct IKMsgHandler;
struct IKTransactionTool;
struct ISlideBase;

// The look of a slide, master or layout, carried to others of its kind in its presentation: slides take design and
// background, masters colours, fonts, effects and background.

void copySlideFormat(ISlideBase *page);
/// As one step. S_FALSE when nothing was copied, or the page that it came from is gone.
HRESULT pasteSlideFormat(const std::vector<ISlideBase *> &pages, IKTransactionTool *tool);

/// Switches the painter on with the format of a page.
void startSlideFormatPainter(GlobalFilterMgr *tools, ISlideBase *page, bool untilCancelled);
/// For lists of slides, or of masters and layouts: while the painter is on, clicks on pages give them the format. With
/// a reference.
IKMsgHandler *createSlideFormatPainter(KVynUilControl *control);
