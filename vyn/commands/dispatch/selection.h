#pragma once
// What the user works on, as commands ask for it.
#include "core/base/ptr.h"

#include <QList>

#include <functional>
#include <vector>

class VynDocumentLayer; // vyn/model/document/document_layer.h
struct IKSelectionInfo; // vyn/api/interfaces/selection.h
struct IKTextTransactionTool;
struct IKVynView; // vyn/api/interfaces/faces.h
struct IPresentation; // vyn/model/document/presentation_operations.h
struct ISlide; // vyn/model/slides/slide.h
struct ISlideBase;
struct NamedText;
namespace drawing {
class AbstractShape; // core/drawing/shape.h
class TextFrameControl; // core/text/text_frame_control.h
}
struct TxBeanGCPRange;
struct TxPart; // core/text/text_stream_face.h

namespace selection {
/// Groups count as one shape. Of the active view.
QList<drawing::AbstractShape *> shapes();
/// The only selected one, else null.
drawing::AbstractShape *singleShape();
/// The text that has the caret; null when none is edited.
drawing::TextFrameControl *editedText();
/// What is selected of it; empty at a caret.
TxBeanGCPRange rangeIn(const drawing::TextFrameControl *text);
/// The same in the texts that store it: several where an outline shows them as one. Empty when none is edited.
std::vector<TxPart> editedParts();
/// The first of them; without a text when none is edited.
TxPart editedPart();
/// A shape inside a diagram.
bool isDiagramElement(const drawing::AbstractShape *shape);
/// A whole diagram or shapes inside of one.
bool selectionHasSmartArt();
IKVynView *view();
/// What the active view shows, a ViewKind; -1 without one.
int activePaneKind();
/// The active view shows a master or layout.
bool isAmongMasters();
/// The slide, layout or master that the active view shows. That of another window, or the one that a running show is at, tells
/// IKSelectionInfo::GetDisplayedSlide (vyn/api/interfaces/selection.h).
zbase::tv_stdptr<ISlideBase> slide();
/// Where new objects belong: the same, but in the view of notes pages the notes page.
zbase::tv_stdptr<ISlideBase> page();
/// The slides selected in the active window, in the order of the document. Borrowed.
std::vector<ISlide *> slides();
zbase::tv_stdptr<IKSelectionInfo> info();
/// The active presentation; null without one. Borrowed.
IPresentation *presentation();
VynDocumentLayer *document();
IKTextTransactionTool *transactionTool();
/// People may change the active presentation; false without one.
bool mayChange();
/// One undo step of the active presentation, or part of the open one. A failure or S_FALSE leaves neither a change nor a
/// step, and nothing is tried where people may change nothing. For what commands, panes and dialogs share.
HRESULT change(const NamedText &name, const std::function<HRESULT()> &edit);
}
