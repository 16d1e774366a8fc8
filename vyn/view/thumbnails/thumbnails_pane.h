#pragma once
// What all panes share that show many slides as small pictures.
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/scroll_handler.h"
#include "vyn/view/thumbnails/rect_array.h"

#include <QLine>
#include <QTimer>

#include <set>

/// Room for the numbers beside thumbnails, when they go so far; device pixels.
int numberColumnWidth(int lastNumber);

/// Paints nothing but pictures that exist already: a slide without one is a white page until the window has time to
/// make it. Slides that nobody sees get none.
class KThumbnailsPaneBase : public KScrollHandler {
public:
    KThumbnailsPaneBase();
    void SetDocumentControl(VynAbstractDocumentControl *control) override;
    HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) override;
    HRESULT UpdateScrollBars(const QSize &client, KCoordService *coord, int message, int request, int position) override;
    HRESULT SetViewRect(KCoordService *coord, const QRectF &client) override;
    HRESULT HitTest(int x, int y, KCoordService *coord, ZavHitTest *out) override;
    HRESULT Paint(zpt::PainterExt *painter, const QSize &client) override;
    bool IsItemPane() override { return true; }
    HRESULT LoadPendingPreviews(QRect *dirty, bool *loaded, bool *more) override;
    bool WantsNotification(PaneChange kind, unsigned flags) override;
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;
    int GetColumnCount() override { return m_array.columns; }
    bool HasSectionsShown() override { return !m_array.sections.empty(); }

    HRESULT GetItemRect(int index, QRectF *out) override;
    HRESULT GetCellRect(int index, QRectF *out) override;
    // An index of sections counts from 0, their number from 1, as in hits and for scripts; number 0 is above all of them.
    HRESULT GetSectionRect(int index, QRectF *out) override;
    HRESULT GetCurrentIndex(int *out) override;
    HRESULT GetVisibleRange(int *first, int *last) override;

    HRESULT PaintHoverFrame(zpt::PainterExt *painter, const QRectF &rect) override;
    HRESULT PaintDropFeedback(zpt::PainterExt *painter, const QRectF &rect) override;
    HRESULT PaintInsertionMark(zpt::PainterExt *painter, int slidesBefore, int sectionNumber) override;
    HRESULT GetToolTipText(int index, BSTR *out) override;
    HRESULT GetSectionToolTip(int number, bool arrow, BSTR *out) override;

protected:
    /// Sizes, gaps and columns for a view of that many pixels. The number of items and the sections are set already.
    virtual void LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const = 0;
    /// Slides follow each other in rows, otherwise in one column.
    virtual bool RunsAcross() const { return false; }
    // Around a thumbnail; device pixels. Null where there is no room.
    virtual QRect NumberRect(const QRect &thumbnail) const = 0;
    enum MarkPlace { FirstMark, SecondMark };
    virtual QRect MarkRect(const QRect &thumbnail, MarkPlace place) const = 0;
    virtual void PaintDecorations(zpt::PainterExt *painter, int index, const QRect &thumbnail, bool selected);
    /// How strongly selected slides are marked.
    virtual bool looksFocused() const { return m_focused; }

    QSizeF GetContentExtent() const override { return m_array.totalSize(); }
    HRESULT GetEnsurePosition(const QRectF &visible, QPointF *position) const override;
    double SnapVertical(double position) const override;
    void GetVerticalSteps(const QRectF &visible, int *line, int *page) const override;
    bool FitsWithoutVerticalBar(const QSize &client, const KCoordService *coord, int thickness) const override;

    /// Where a new slide would go, while none is selected.
    virtual bool IsCaretShown() const;
    int LastNumber() const;
    int NumberColumnWidth() const { return numberColumnWidth(LastNumber()); }

    KRectArray m_array;

private:
    void RefreshSectionTable(KRectArray *array) const;
    QRect deviceRect(int index) const;
    QRect headerRect(int sectionIndex) const;
    static QRect arrowRect(const QRect &header);
    int missingPicture() const;
    void loadSoon();
    void paintItem(zpt::PainterExt *painter, int index, bool selected);
    void paintSections(zpt::PainterExt *painter);
    QLine insertionMark(int slidesBefore, int sectionNumber) const;
    QLine GetCaretLine() const;
    void hitItem(const RectHitResult &hit, const QPoint &device);
    void hitHeader(RectHitResult hit, const QPoint &device);
    void hitBelowSections();

    const KCoordService *m_coord = nullptr; ///< the agent's, since the first layout
    KRectArray::Range m_visible;
    QSize m_client; ///< of the last update; device pixels
    QSizeF m_form; ///< of the slides, when they were painted last
    int m_shown = -1; ///< the place of the slide that people work on
    double m_pixelRatio = 1; ///< of the screen
    QTimer m_loader;
    /// Slides whose photos are being decoded, by id. Shared so that decoders can tell whether the pane still lives.
    std::shared_ptr<std::set<int>> m_waiting = std::make_shared<std::set<int>>();
};
