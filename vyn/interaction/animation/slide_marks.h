#pragma once
#include "vyn/animation/model/effect_times.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/interaction/animation/path_points.h"
#include "vyn/view/controls/core_view_services.h"

#include <QRectF>
#include <QTransform>

class SlideVisual;

/// Numbers beside what moves, and the ways of motion paths, while somebody looks at the list of effects. Paths are moved,
/// resized, turned and edited right there.
class SlideMarks : public ISlideOverlay {
public:
    explicit SlideMarks(VynAbstractDocumentControl *control);
    ~SlideMarks() override;

    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point) override;
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    void paint(zpt::PainterExt *painter) override;

    void repaint() const;
    static const std::vector<SlideMarks *> &all();

    void run(EffectMarks::PointCommand command);
    bool can(EffectMarks::PointCommand command) const;
    bool isOn(EffectMarks::PointCommand command) const;

private:
    /// Effects of one target that begin with the same click share one.
    struct Tag {
        std::vector<int> ids {};
        int number = 0; ///< -1: a click on a shape begins it
        bool hasMore = false; ///< there is no room for those that follow
        QRectF place {}; ///< device pixels
        QString tip {};
        QString text() const { return number < 0 ? QString() : QString::number(number) + (hasMore ? QStringLiteral("\u2026") : QString()); }
    };
    struct Way {
        int id = 0;
        QPainterPath path {}; ///< twips of the slide
        QPointF origin {}; ///< where the shape is
    };
    enum Grip { None, Outline, Turn, TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left, LineStart, LineEnd, Vertex };

    SlideVisual *slide() const;
    ISlideBase *page() const;
    QTransform toDevice() const;
    double pixel() const; ///< twips of an unscaled one
    void layOut();
    void layOutTags(const SlideTiming &timing);
    QRectF placeOf(const AnimationEffect &effect, bool ofParagraph) const;

    /// Of the slide, in the pane's window.
    SlideSelection *selection() const;
    /// Only effects are chosen, so keys are theirs.
    bool haveKeys() const;
    void readSelection();
    bool isSelected(int id) const;
    const Way *selectedWay() const;
    const Tag *tagAt(const QPointF &pixels) const;
    const Way *wayAt(const QPointF &point) const;
    static QPointF gripAt(const QRectF &box, Grip grip, double pixel);
    Grip gripOf(const Way &way, const QPointF &point) const;
    bool isLine(const Way &way) const;

    HRESULT press(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);
    HRESULT hover(const QPointF &point);
    HRESULT showMenu(const QPointF &pane);
    void choose(const std::vector<int> &ids, bool add);
    QTransform dragged(ZAV_ShiftState shift) const;
    QPainterPath changed(const Way &way) const;
    void drop();
    QPainterPath outlineAt(const QPointF &point) const;
    HRESULT draw(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);

    const Way *editedWay() const;
    HRESULT editPoints(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);
    /// One undo step.
    void store(const std::vector<std::pair<int, QPainterPath>> &paths);

    void paintTags(QPainter *painter) const;
    void paintWay(QPainter *painter, const Way &way) const;
    void paintPoints(QPainter *painter, const QTransform &transform) const;
    void paintTarget(QPainter *painter, const QTransform &transform) const;

    VynAbstractDocumentControl *const m_control;
    std::shared_ptr<const SlideTiming> m_timing; ///< that the times are of
    std::vector<std::vector<EffectTime>> m_times; ///< of each sequence
    std::vector<Tag> m_tags;
    std::vector<Way> m_ways;
    std::vector<int> m_selected; ///< effects

    Grip m_grip = None; ///< what is dragged
    QPointF m_from, m_to; ///< of the drag, twips of the slide
    ZAV_ShiftState m_keys = 0;
    bool m_swallows = false; ///< the rest of a double-click that ended a drawing

    std::unique_ptr<PathPoints> m_points; ///< while a point is dragged, and for the commands of its menu
    int m_point = -1, m_segment = -1;
    PathPoints::Part m_part = PathPoints::Itself;
    int m_active = -1; ///< the point whose handles show
};
