#pragma once
// What people saw on a slide stays seen when its colours, its ground or its design change.
#include "core/drawing/contrast.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "vyn/model/design/shapes_below.h"

#include <QColor>
#include <QImage>
#include <QRectF>

#include <functional>
#include <set>
#include <vector>

struct IMaster;
struct IPresentation;
struct ISlide;
struct ISlideBase;
class KTextStreamBase;
class VynIndividualShape;
struct TxBeanGCPRange;
namespace drawing {
class AbstractShape;
}

/// White words of a dark design would be gone on white: what was seen on its old page and can't be on the new one looks as the
/// design wants it. Words on something of their own stay as they are. followed: what the source followed then, where that has
/// changed; source and slide may be the same.
void keepWordsSeen(ISlideBase *source, ISlideBase *slide, ISlideBase *followed = nullptr);
/// The same for shapes that came from another page, of this or another presentation: those of the page from the first one on.
void keepPastedSeen(ISlideBase *source, ISlideBase *page, int first);
/// A new placeholder has the design's colour, but may come upon something that people drew there, or a background of the page's own.
/// On masters and layouts, what follows gets the other colour, too.
void keepNewWordsSeen(ISlideBase *page, const VynIndividualShape *placeholder);
/// On no fill, table or chart of their own.
bool hasLentWords(const drawing::AbstractShape *shape);
/// Something else may lie below these shapes of the page: where words can't be seen in the colour that they were lent, they get
/// another one, their own if that can.
void keepLentSeen(ISlideBase *page, const std::vector<drawing::AbstractShape *> &shapes);
/// The same for all shapes of a page that got another background.
void keepLentSeen(ISlideBase *page);
/// People deleted what lay there: lines, fills, tables and charts that were lent colours for it get the usual ones back where these can
/// be seen now. In the same step.
void giveColorsBack(ISlideBase *page, const QRectF &place);
/// The same everywhere, for titles and the like, too, after the design was drawn or written otherwise.
void giveColorsBack(ISlideBase *page);
/// A new chart has the theme's colours, but the page may have a background of its own.
void keepNewChartSeen(drawing::AbstractShape *frame);
/// Its words stand on something that people drew, in a colour chosen for that.
bool isMadeForDrawing(ISlideBase *slide, const VynIndividualShape *placeholder);
using drawing::isGrey;
/// Whether words in that colour can be told from what is behind them, the shape's fill or the page's background; black and greys
/// need more for it than chosen colours.
bool isSeenOn(ISlideBase *page, const QColor &ink, const drawing::AbstractShape *shape = nullptr);

/// Seen before, but no longer. ofLetters: how much of the contrast that letters need is enough.
bool isLost(const QColor &before, const QColor &now, const Ground &ground, double ofLetters = 1);
constexpr double LinesOfLetters = 0.6; ///< lines and areas can be told from their ground sooner than letters can be read
/// Instead of a colour that can't be seen there.
drawing::Color seenColor(const QColor &before, const Ground &ground, const drawing::SchemeColorInterpreter &colors);
/// Letters with a colour of their own, all on the same ground.
void keepInkSeen(KTextStreamBase *text, const Ground &ground, const drawing::SchemeColorInterpreter &before, const drawing::SchemeColorInterpreter &now);

/// Of txKeepMarkedSeen, also for links.
void keepMarkedSeen(KTextStreamBase *text, const TxBeanGCPRange &range);

/// What lies in a frame and has colours of its own, such as the cells of a table. Found by dynamic_cast of the content.
class IColoredContent {
public:
    /// behind: the frame.
    virtual void keepSeen(const drawing::SchemeColorInterpreter &before, const Ground &behind) = 0;

protected:
    ~IColoredContent() = default;
};

/// What words lie on, on slides that may get other colours, themselves or through their masters.
class SlideGrounds {
public:
    /// Remembers them as they are. With the masters, whose levels get other colours for slides to come, too.
    explicit SlideGrounds(IPresentation *presentation);
    explicit SlideGrounds(const std::vector<ISlide *> &slides);
    /// After the change, in its step.
    void keepWordsSeen() const;

private:
    struct Before {
        ISlide *slide;
        const ISlideBase *layout, *master; ///< may be gone by now
        drawing::ThemeColorScheme colors;
        drawing::SchemeColorMapping mapping;
        QImage ground;
    };
    struct MasterBefore {
        IMaster *master;
        drawing::ThemeColorScheme colors;
        drawing::SchemeColorMapping mapping;
        QImage ground;
    };
    std::vector<Before> m_before;
    std::vector<MasterBefore> m_masters;
};
