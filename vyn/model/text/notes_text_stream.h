#pragma once
#include "vyn/model/text/text_stream_proxy.h"

/// The text of a notes page in the look of the window, for the pane below the slide.
class NotespageTextStreamProxy : public KTextStreamProxy {
public:
    /// Light letters, as beside a running show.
    void setOnDark(bool isOnDark) { m_isOnDark = isOnDark; }

protected:
    KTextFontBase *createFont(int position) const override;
    KTextParaBase *createPara(int position) const override;

private:
    bool m_isOnDark = false;
};
