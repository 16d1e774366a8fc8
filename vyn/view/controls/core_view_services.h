#pragma once
// What lies above the controls, visuals and page layouts of a document, as far as they work with it: the pane of a
// window, and the tools that people use in it.
#include "core/layer/input.h"

#include <QRectF>

#include <memory>
#include <vector>


class AbstractLayerControl;
class LayerUilControl;
class QMimeData;
class SlideVisual;
class VynAbstractDocumentControl;
class VynSlideControl;
struct IKCoreObject;
struct IKMsgHandler;
struct IKSectionsStateInfo;
struct IKView;
struct IKVynWindow;
struct IMaster;
struct IPresentation;
struct IPrintService;
struct ISlideBase;
struct PrintJob;

namespace drawing {
class AbstractShape;
class KEquidistancePasteHelper;
}
namespace zpt {
class PainterExt;
}

/// The pane that shows a document. It makes control, visual and page layout for its kind of view, and outlives them.
class IPaneHost {
public:
    /// Application, document, caret, cursor, scroll bars: what every view offers.
    virtual IKView *view() = 0;
    /// Null: all sections are open.
    virtual IKSectionsStateInfo *sections() { return nullptr; }

    /// Whether the window shows more than this document alone, such as a show in a part of it.
    enum Mode { Window = 0, Embedded = 1 };
    virtual Mode mode() const { return Window; }
    /// Keys that belong to the window, before the document sees them.
    virtual HRESULT onWindowKey(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) { return NotHandled; }
    /// What the pane itself does with a message of its document: caret, input method, surroundings.
    virtual HRESULT onPaneNotify(ULONG code, ZVALUE w, ZVALUE l) { return NotHandled; }
    /// Told once, when the pane's interaction control is made; the document control owns it.
    virtual void setUilControl(LayerUilControl *) { }
    /// How far copies are put apart in this window; null: always the same.
    virtual drawing::KEquidistancePasteHelper *pasteSteps() { return nullptr; }
    /// Control, visual and context are gone.
    virtual void forgetDocumentControl() { }
    /// A point of the view, in device pixels, that stays where it is while the zoom changes. False: none.
    virtual bool zoomPoint(double *x, double *y) { return false; }

protected:
    ~IPaneHost() = default;
};

/// Lies over the slide of a pane, and is asked before all that lies below it. Answers NotHandled to let something pass.
class ISlideOverlay {
public:
    virtual ~ISlideOverlay() = default;
    /// point: twips of the pane.
    virtual HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point) = 0;
    virtual HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) = 0;
    virtual void paint(zpt::PainterExt *painter) = 0;
    /// Something on the slide is about to be painted anew. What followed it to another place goes on from there.
    virtual void followSlide() = 0;
};

/// The tools of panes, registered when the program starts. A maker that is null leaves its tool out; handlers come with
/// a reference.
struct ViewTools {
    /// The interaction control of a kind of pane, with its handlers; the caller owns it.
    LayerUilControl *(*paneControl)(int kind, VynAbstractDocumentControl *control) = nullptr;
    /// A press in an empty document makes the first slide.
    HRESULT (*installSlideCreator)(LayerUilControl *control) = nullptr;
    /// Work on the shapes of a slide before all others, in this order.
    std::vector<IKMsgHandler *(*)(AbstractLayerControl *shapes)> shapeFilters;
    /// The automation object of a slide, master or layout; out with a reference.
    HRESULT (*slideObject)(VynSlideControl *control, IKCoreObject **out) = nullptr;

    /// The marks of animations on a slide that is edited.
    std::unique_ptr<ISlideOverlay> (*animationMarks)(VynAbstractDocumentControl *control) = nullptr;
    /// What they cover, in twips of the slide: people must be able to scroll there.
    QRectF (*marksBounds)(const SlideVisual *slide) = nullptr;
    /// The pages as the presentation's printer prints them, with a reference; null: nobody knows it.
    IPrintService *(*printedPages)(IPresentation *presentation, const PrintJob &job) = nullptr;
    /// Plays how the slide in front comes and moves.
    void (*playShownSlide)() = nullptr;
    /// Behind others, by a key; or the first one, by a click.
    void (*slideAdded)() = nullptr;
    /// Sections count from 1. One step of its own.
    HRESULT (*moveSection)(IKVynWindow *window, int from, int to) = nullptr;

    /// For other windows.
    std::unique_ptr<QMimeData> (*copyShapes)(const QList<drawing::AbstractShape *> &shapes) = nullptr;
    bool (*holdsShapes)(const QMimeData *data) = nullptr;

    // Pages on their way from one window to another: all slides, all layouts or all masters.
    enum PageKind { NoPages, Slides, Layouts, Masters };
    std::unique_ptr<QMimeData> (*copyPages)(const std::vector<ISlideBase *> &pages) = nullptr;
    PageKind (*pagesIn)(const QMimeData *data) = nullptr;
    // Behind so many of their kind, within the caller's step.
    HRESULT (*pasteSlidesFromPackage)(const QMimeData *data, IPresentation *presentation, int position, int *count) = nullptr;
    HRESULT (*pasteLayoutsFromPackage)(const QMimeData *data, IMaster *master, int position, int *count) = nullptr;
    HRESULT (*pasteMastersFromPackage)(const QMimeData *data, IPresentation *presentation, int position, int *count) = nullptr;

    static ViewTools &get();
};
