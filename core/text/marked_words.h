#pragma once
#include "core/drawing/color.h"
#include "core/text/text_stream.h"

/// how: as for SetTextProp.
void setInk(KTextStreamBase *text, const TxBeanGCPRange &run, const drawing::Color &ink, int how);
/// Words that came from elsewhere, or into another style, have the colour of their new place, but lie on their highlight still:
/// white would be gone on yellow. Who hid them behind black or their own colour finds them hidden.
void txKeepMarkedSeen(KTextStreamBase *text, const TxBeanGCPRange &range);
