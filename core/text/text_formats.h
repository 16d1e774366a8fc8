#pragma once
// Texts as something that is formatted: their letters, their bullets, and their bodies in space.
#include "core/drawing/dl_values.h"
#include "core/drawing/format_item.h"
#include "core/text/text_target.h"

/// The runs of these texts.
FormatTargetPtr formatTargetOf(const TextTarget &text, AtCaret atCaret = AtCaret::Typing);
/// The bullets before their paragraphs: only their colour can be changed.
FormatTargetPtr formatTargetOfBullets(const TextTarget &text);
/// The texts of the shapes as bodies in space: only their 3-D look can be changed.
FormatTargetPtr formatTargetOfTextBodies(IKShapeRange *range);

/// Says nothing without one of its own.
drawing::TextBulletColor bulletColorOf(KTextParaBase *para);
HRESULT setBulletColor(KTextParaBase *para, const drawing::TextBulletColor &color);

/// Changes how text lies in its shape; what it covered before is painted anew, too. Null: the item has no text box.
drawing::AbstractTextFrameProperty *changeTextBox(FormatItem &item, const std::function<void(drawing::AbstractTextFrameProperty &)> &change);
