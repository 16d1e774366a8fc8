#pragma once
// Lines that people lay over their slides to align shapes with.
#include "core/base/com_object.h"
#include "core/layer/snap.h"

#include <QColor>
#include <QPointF>
#include <QSizeF>

#include <vector>

struct IPresentation;

struct KGuideLine {
    bool vertical = false;
    double position = 0.5; ///< part of the slide's width or height, so that guides stay in place when the slide changes
    QColor color = DefaultColor;
    bool locked = false; ///< neither dragged nor deleted with others
    int id = 0; ///< from 1, never used twice; files keep it

    static constexpr QRgb DefaultColor = 0xFFA4A3A4;
    /// Twips.
    double at(const QSizeF &slide) const { return position * (vertical ? slide.width() : slide.height()); }
};

/// Those of a presentation; all its slides show the same. Lengths are twips from the slide's upper left corner.
class KVynGuideLines : public IZavGuideLines {
    Z_MAP_BEGIN(KVynGuideLines)
    Z_ITEM(IZavGuideLines)
    Z_MAP_END
public:
    /// Made on first request; the presentation keeps them.
    static KVynGuideLines *of(IPresentation *presentation);
    virtual ~KVynGuideLines() = default;

    const std::vector<KGuideLine> &guides() const { return m_guides; }
    /// Those that every presentation begins with.
    bool areUsual() const;
    /// Those without a free id get new ones.
    void SetGuides(std::vector<KGuideLine> guides);
    /// -1: none has it.
    int GetGuideById(int id) const;
    /// Answers the one that lies there already, if any.
    int AddGuide(const KGuideLine &guide);
    /// Half a centimetre after the current guide, or after the middle of the slide; the next free place. -1 at the
    /// edge.
    int AddNewGuide(bool vertical);
    /// At the same place, until it is moved.
    int CopyGuide(int index);
    void RemoveGuide(int index);
    /// Another guide lies at the same place.
    bool IsCovered(int index) const;
    void SetGuidePosition(int index, double position) { m_guides[size_t(index)].position = position; }
    void SetGuideLocked(int index, bool locked) { m_guides[size_t(index)].locked = locked; }
    void SetGuideColor(int index, const QColor &color) { m_guides[size_t(index)].color = color; }
    /// The first one near a point; -1 for none.
    int findGuideAt(const QPointF &point, double tolerance) const;

    /// What the menu of guides works on, and where it was opened.
    void SetCurrentGuide(int index, const QPointF &point);
    int GetCurrentGuide() const { return m_current < int(m_guides.size()) ? m_current : -1; }

    // While something is dragged. Hidden guides catch nothing.
    static constexpr int SlideEdge = 0xFFFE; ///< in the place of a guide's index
    HRESULT SetSnapTolerance(int twips) override;
    HRESULT BeginSnap(IKView *view, const QRect *slide) override;
    uint32_t SnapPoint(const POINT &point, POINT *delta) override;
    uint32_t SnapRect(const QRect &rect, POINT *delta) override;
    HRESULT EndSnap(int) override;

protected:
    explicit KVynGuideLines(IPresentation *presentation)
        : m_presentation(presentation)
    {
        SetGuides(std::move(m_guides));
    }

private:
    struct GuideSnapTarget {
        double at;
        int guide;
    };
    uint32_t snapAxis(const std::vector<GuideSnapTarget> &targets, double begin, double length, int *delta) const;

    IPresentation *m_presentation; ///< owns the guides
    std::vector<KGuideLine> m_guides { { false }, { true } }; ///< first of all the middle of the slide
    int m_idCounter = 0;
    int m_current = -1;
    QPointF m_currentPoint;
    int m_tolerance = -1;
    std::vector<GuideSnapTarget> m_across, m_down; ///< what catches in each direction
};
