#pragma once
#include "vyn/model/text/text_stream_proxy.h"

/// The text of a notes page in the look of the window, for the pane below the slide.
class NotespageTextStreamProxy : public KTextStreamProxy {
protected:
    KTextFontBase *createFont(int position) const override;
    KTextParaBase *createPara(int position) const override;
};
