#pragma once
#include "core/base/ptr.h"

#include <QImage>
#include <QPolygonF>
#include <QRectF>
#include <QRegion>
#include <QString>
#include <QTransform>

#include <functional>
#include <vector>

class AbstractContext;
class AbstractVisual;
namespace drawing {
class AbstractShape;
class ShapeVisual;
}
struct IKActionSettingsImpl;
struct IPresentation;
struct ISlide;
struct ISlideBase;

/// Words or a shape of a slide that lead somewhere.
struct SlideLink {
    QRectF rect; ///< twips of the slide
    QString address; ///< empty for places in the presentation
    QString place; ///< such as "257,3,Title" or "-1,-1,NEXT"
    unsigned textOf = 0; ///< the shape that has these words
};

/// Words of a slide that do something when they are clicked, or when the mouse comes.
struct SlideTextActions {
    QRectF rect; ///< twips of the slide
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    unsigned shape = 0; ///< in which they stand
    int paragraph = -1; ///< of its text; -1 in tables
    QString words {};
};

/// From a text to its page, turned in space with the shape that has it.
QTransform turnedTextToPage(const AbstractVisual *text, const drawing::ShapeVisual *shape, const AbstractVisual *page);
/// Makes the visuals of texts with actions in that view, and only those. Placeholders of masters and layouts have none: slides
/// don't show them.
std::vector<SlideTextActions> slideTextActions(ISlideBase *slide, AbstractContext *view);

/// For the forms of all shapes of a page. The rest answer with their frames.
constexpr int64_t MostForms = 500000;
/// Where clicks on the shape count, in twips of its page: its form, so that countries on a map don't answer for their neighbours; the frame of what has
/// nothing inside, such as lines.
QPolygonF clickedPlace(const drawing::AbstractShape *shape);
/// And takes clicks, even where it does nothing.
bool hidesWhatLiesBelow(const drawing::AbstractShape *shape);

/// Where a page leads, for files that others get: readers can click what clicks take in shows, and no more.
class PageLinks {
public:
    /// Twips.
    explicit PageLinks(const QSizeF &page);
    /// What it shows of its master comes first, as that lies below.
    void add(ISlideBase *page, AbstractContext *view);
    /// None that lie beside the page; long notes go on below theirs. One that no rectangle fills has several.
    std::vector<SlideLink> links() const;

private:
    void addClick(IKActionSettingsImpl *actions, const QPolygonF &place, ISlideBase *page, const SlideTextActions *words, bool isUnseen = false);
    void paint(const QPolygonF &place, QRgb link);
    void paintOn(QImage *image, const QPolygonF &place, QRgb link, bool isBelow = false) const;
    void addWords(const QPolygonF &place, QRgb link);
    double shareOfPage(const QPolygonF &place) const;
    /// Where each link is. Who clicks linked words means these, and nothing that lies there unseen; what others put over people's words leads nowhere.
    std::vector<QRegion> regions() const;

    struct Origin {
        bool leadsAway; ///< it leaves the presentation, and is a master's, came from others, or lies on a large shape that nobody sees
        bool isUnseen, isOfGuest;
    };
    const QRectF m_page;
    QImage m_places; ///< which link a click takes there
    struct Words {
        QPolygonF place;
        QRgb link;
    };
    std::vector<Words> m_words; ///< the lowest first, with what hides them; painted only for pages with links that nobody sees
    std::vector<SlideLink> m_links;
    std::vector<Origin> m_origins; ///< of each
    bool m_goesOn = false;
    double m_left = 2000; ///< pages full of shapes that are looked at; files of strangers have any number
};

/// Words that lead there have the colour of followed links from now on, until the document closes.
void markFollowed(ISlideBase *slide, const QString &address, const QString &place);
bool isNotHidden(ISlide *slide);
/// The slide, from 0, that a place means; -1 for none. current: from which it is followed. The first, last, next and previous
/// slide are those that are there.
int slideOfLink(IPresentation *presentation, int current, const QString &place, const std::function<bool(ISlide *)> &isThere = isNotHidden);
