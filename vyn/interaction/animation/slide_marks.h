#pragma once
#include "vyn/animation/model/effect_times.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/interaction/animation/effect_places.h"
#include "vyn/interaction/animation/outline_finder.h"
#include "vyn/interaction/animation/path_drag.h"
#include "vyn/interaction/animation/path_points.h"
#include "vyn/view/controls/core_view_services.h"

#include <QRectF>
#include <QTransform>

namespace drawing {
class Snapper;
}
class SlideVisual;

/// Numbers beside what moves, and the ways of motion paths, while somebody looks at the list of effects. Paths are moved,
/// resized, turned and edited right there.
class KEzuUilogic : public ISlideOverlay {
public:
    explicit KEzuUilogic(VynAbstractDocumentControl *control);
    ~KEzuUilogic() override;

    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point) override;
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    void paint(zpt::PainterExt *painter) override;
    void followSlide() override;

    void repaint() const;
    static const std::vector<KEzuUilogic *> &all();

    bool run(KEzuDocService::PointCommand command, int value);
    bool can(KEzuDocService::PointCommand command) const;
    int valueOf(KEzuDocService::PointCommand command) const;
    int chosenPoint() const { return m_point >= 0 ? m_point : m_segment >= 0 ? m_segment : m_active; }
    void forgetPoints();

private:
    /// Effects of one target that begin with the same click share one.
    struct EffectTagItem {
        std::vector<int> ids {};
        int number = 0; ///< -1: a click on a shape begins it
        QString trigger {}; ///< its name
        std::vector<int> hidden {}; ///< later ones, for which there is no room
        QRectF place {}; ///< device pixels
        QString tip {};
        QString text() const { return number < 0 ? QString() : QString::number(number) + (hidden.empty() ? QString() : QStringLiteral("\u2026")); }
        std::vector<int> all() const;
    };

    using KEzuEffectTagList = std::vector<EffectTagItem>;
    SlideVisual *slide() const;
    ISlideBase *page() const;
    QTransform toDevice() const;
    double pixel() const; ///< twips of an unscaled one
    void layOut();
    void layoutTags(const KEzuOperation &timing);

    /// Of the slide, in the pane's window.
    SlideSelection *selection() const;
    /// Only effects are chosen, so keys are theirs.
    bool haveKeys() const;
    void readSelection();
    bool isSelected(int id) const;
    const EffectTagItem *hitTestEffectTag(const QPointF &pixels) const;
    const KMotionPathObject *hitTestPathOutlines(const QPointF &point) const;
    /// Of all selected ways; null beside their handles.
    const KMotionPathObject *hitTestPathHandles(const QPointF &point, KEzuObjectUilHelper::Grip *grip) const;
    const KMotionPathObject *wayOf(int id) const;
    /// Null where no path is edited point by point.
    const KMotionPathObject *editedWay() const;

    HRESULT press(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);
    HRESULT hover(const QPointF &point);
    HRESULT showMenu(const QPointF &pane);
    HRESULT onOwnKey(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift);
    void choose(const std::vector<int> &ids, bool add);
    void removeSelected();

    void startDrag(const KMotionPathObject &way, KEzuObjectUilHelper::Grip grip, const QPointF &point);
    void drag(const QPointF &point, ZAV_ShiftState shift);
    void drop(bool changes);
    TurnedPath changed(const KMotionPathObject &way) const;
    bool nudgePaths(ULONG key, ZAV_ShiftState shift, bool changes);
    HRESULT draw(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);
    /// Drawing and editing end where another tool begins.
    bool isOtherToolActive() const;

    HRESULT editPoints(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);
    HRESULT pressPoints(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point, const KMotionPathObject &way);
    void commitPath(const KMotionPathObject &way);
    /// One undo step.
    void store(const std::vector<std::pair<int, TurnedPath>> &paths);

    void paintTags(QPainter *painter) const;
    void paintWay(QPainter *painter, const KMotionPathObject &way) const;
    void paintHandles(QPainter *painter, const TurnedPath &path) const;
    void paintPoints(QPainter *painter, const QTransform &transform) const;
    void paintTarget(QPainter *painter, const QTransform &transform) const;

    VynAbstractDocumentControl *const m_control;
    std::shared_ptr<const KEzuOperation> m_timing; ///< that the times are of
    std::vector<std::vector<EffectTime>> m_times; ///< of each sequence
    KEzuEffectTagList m_tags;
    KEzuPathObjectList m_ways;
    int m_mostPoints = 0; ///< that are seen of each way: files may have millions on a slide
    std::vector<int> m_selected; ///< effects

    KEzuObjectUilHelper m_drag; ///< without a grip when nothing is dragged
    int m_dragged = 0; ///< the effect whose handle it is
    bool m_deselects = false; ///< when it was a click and no drag
    std::unique_ptr<drawing::Snapper> m_snapper;
    bool m_swallows = false; ///< the rest of a double-click that ended a drawing
    KEzuPicParser m_outlines;

    // Of the path that is edited.
    std::unique_ptr<KEzuObjectEditPoint> m_points; ///< while a point is dragged, and for the commands of its menu
    int m_point = -1, m_segment = -1; ///< what was pressed last
    KEzuObjectEditPoint::Part m_part = KEzuObjectEditPoint::Itself;
    int m_active = -1; ///< the point whose handles show
    bool m_isPointHeld = false;
    QPointF m_from, m_to; ///< of the drag, and where an outline is looked for; twips of the slide
};
