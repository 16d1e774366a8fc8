#pragma once
#include "core/base/types.h"

#include <vector>

class GlobalFilterMgr;
class KVynUilControl;
struct IKMsgHandler;
struct IKTransactionTool;
struct ISlide;

// A slide's design and background, carried to other slides of its presentation.

void copySlideFormat(ISlide *slide);
/// As one step. S_FALSE when nothing was copied, or the slide that it came from is gone.
HRESULT pasteSlideFormat(const std::vector<ISlide *> &slides, IKTransactionTool *tool);

/// Switches the painter on with the format of a slide.
void startSlideFormatPainter(GlobalFilterMgr *tools, ISlide *slide, bool untilCancelled);
/// For lists of slides: while the painter is on, clicks on slides give them the format. With a reference.
IKMsgHandler *createSlideFormatPainter(KVynUilControl *control);
/// In a list of slides.
std::vector<ISlide *> selectedSlides(KVynUilControl *control);
