#pragma once
#include <QSizeF>
#include <QTransform>

#include <vector>

class AbstractModel;
class VynIndividualShape;
struct IMaster;
struct IPresentation;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

enum class ScaleSlideMode {
    EnsureFit = 0, ///< what is there does not grow with the slide
    Maximize = 1, ///< it grows as far as there is room, and does not shrink
    Fit = 2,
};

/// Whether what lies on masters and layouts fills the same part of the page, or keeps its proportions.
enum class MasterShapes { Stretched, Proportional };

/// Of the layout of a slide that came in: designs that came with it get the size of the others after it.
enum class LayoutSize { Old, New };

/// What lies in a frame and has lines of its own, such as a table. Found by dynamic_cast of the content.
class ILinedContent {
public:
    virtual void scaleLines(double factor) = 0;
    /// Answers what was before.
    virtual bool setLaidOutLater(bool isLater) = 0;

protected:
    ~ILinedContent() = default;
};

/// While many of its texts change one by one, or each would lay out all of them.
class LaterLayout {
public:
    explicit LaterLayout(ILinedContent *content) ///< or null
        : m_content(content)
        , m_before(content && content->setLaidOutLater(true))
    {
    }
    ~LaterLayout()
    {
        if (m_content)
            m_content->setLaidOutLater(m_before);
    }
    LaterLayout(const LaterLayout &) = delete;

private:
    ILinedContent *const m_content;
    const bool m_before;
};

/// Moves and resizes what lies on a page whose size changes, text and lines included. Sizes are twips.
class KSlideScale {
public:
    /// Where something was and is.
    using MovedBoxes = std::vector<std::pair<QRectF, QRectF>>;

    KSlideScale() = default;
    KSlideScale(const QSizeF &from, const QSizeF &to, ScaleSlideMode mode)
        : m_old(from)
        , m_new(to)
        , m_mode(mode)
    {
    }

    /// For what comes from larger or smaller pages.
    static KSlideScale toPagesOf(IPresentation *target, const QSizeF &from);

    double getWidthRatio() const;
    double getHeightRatio() const;
    bool changesSize() const { return getWidthRatio() != 1 || getHeightRatio() != 1; }
    /// Where all goes that lies on a slide; EMU.
    QTransform wayOfSlideShapes() const;

    /// Stretches the shapes of a master, layout or handout with the page. Logos and other pictures that don't reach from edge to
    /// edge keep their form, and round things stay round.
    /// logos: those of the master of a layout. Answers them with those of the page.
    MovedBoxes updateMasterShapeState(ISlideBase *page, MovedBoxes logos = {}) const;
    void updateMasterShapeState(drawing::AbstractShape *shape, bool withText) const;
    /// The same without a change of their proportions.
    void updateMasterShapeStateByAspectRatio(ISlideBase *page) const { updateSlideShapeState(page); }
    /// A master with its text styles and all its layouts.
    void updateMasterAndLayoutShapeState(IMaster *master, MasterShapes shapes = MasterShapes::Stretched) const;
    /// Everything keeps its proportions, and its place around the middle. For slides, and for masters with drawings.
    /// placed: what gets its width from a layout of the new size.
    void updateSlideShapeState(ISlideBase *slide, const std::vector<VynIndividualShape *> &placed = {}) const;
    /// The same, but photos behind words, and boxes from edge to edge, cover the new page too. False where another picture did
    /// that and can't lose its edges.
    bool updateWithBackdrops(ISlideBase *slide, const std::vector<VynIndividualShape *> &placed) const;
    /// The same for a slide that came from another presentation. Where a picture or a box hid the layout, that doesn't appear beside it.
    /// Charts and tables that lie in places of a layout of the new size stay there.
    void updateNewSlideShapeState(ISlideBase *slide, LayoutSize layout = LayoutSize::New) const;
    /// Afterwards, when masters have their new sizes, too: rounded letters fill their lines otherwise, so texts shrink anew and
    /// shapes follow theirs.
    void fitTexts(ISlideBase *slide) const;

    /// Stretched with the page, but for the image of the slide.
    void updateNotespageShapeState(ISlideBase *notes) const;
    void updateNotespageShapeState(VynIndividualShape *shape) const;
    /// Gives the image of the slide the proportions of the new size.
    void changeNotespageImageSlidePh(ISlideBase *notes) const;

private:
    void coverBackground(ISlideBase *page) const;
    double getShapeScalingRatio() const;
    double getPlaceholderScalingRatio() const;
    /// isStretched: the shape follows width and height, as on masters.
    void changeShapeTextFont(AbstractModel *shape, bool isStretched) const;
    void changeTableTextFont(AbstractModel *table) const;
    void changeMasterStyleTextFont(IMaster *master) const;

    QSizeF m_old, m_new;
    ScaleSlideMode m_mode = ScaleSlideMode::EnsureFit;
};

/// The same for one new placeholder of a notes or handout master.
void rescaleNotesMasterPlaceholder(ISlideBase *master, VynIndividualShape *shape);
