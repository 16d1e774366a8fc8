#pragma once
#include "core/app/gallery/font_box.h"

/// Shows fonts and sizes in the active presentation while the pointer rests on them.
class KVynCmdFontPreviewer : public KCmdFontPreviewer {
public:
    bool endPreviewTrans() override;
};
