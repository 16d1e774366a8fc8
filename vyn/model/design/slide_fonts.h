#pragma once
#include "core/base/types.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/theme.h"
#include "vyn/model/shapes/fit_text.h"

#include <QString>

#include <utility>
#include <vector>

struct IPresentation;
struct ISlide;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

/// The font that texts have on a page.
QString bodyFont(ISlideBase *page);
/// Words in diagrams are as large as their boxes allow, texts shrink and boxes grow: all of a shape that came from that font.
void followFont(drawing::AbstractShape *shape, const QString &before, const QString &now);
/// Charts that brought a theme along from elsewhere get that of their page: this one, or those in it.
void takePageTheme(drawing::AbstractShape *shape);

/// What texts and diagrams of a page were made for.
struct ThemeLook {
    QString font;
    drawing::ThemeColorScheme colors;
    int titleSize; ///< of its letters where they have none of their own, twips
};
ThemeLook themeLook(ISlideBase *page);

/// What lies in a frame and has texts of its own, such as the cells of a table. Found by dynamic_cast of the content.
class ILetteredContent {
public:
    /// Letters or their room have changed.
    virtual void fitLetters() = 0;

protected:
    ~ILetteredContent() = default;
};

/// When placeholders may have got another place or size: their texts fit, and connectors reach them.
void fitPlaceholders(ISlideBase *slide);
/// Before another design says how texts fit: those that are longer than their places, but not than the page, don't shrink for it, and
/// keep the room between their lines until a design has the same.
void keepTextFit(ISlideBase *slide);
/// Both, for a slide that has got another design.
void followDesign(ISlideBase *slide, const ThemeLook &before);

/// Another font may break words into more lines. They shrink before they leave a box that held them, or before a box that grows
/// with them covers something or leaves the page.
class TextRooms {
public:
    /// Remembers how much room the texts have.
    explicit TextRooms(ISlideBase *slide);
    /// After the change, in its step.
    void keep() const;

private:
    struct Room {
        drawing::AbstractShape *shape;
        double height; ///< EMU, for texts whose box doesn't grow; some were longer than theirs already
        drawing::Transform2D place;
        std::vector<const drawing::AbstractShape *> touched; ///< null for what lies beside the page
        bool hasOwnFit;
    };
    ISlideBase *m_slide;
    std::vector<Room> m_rooms;
};

/// While it lives, people only try other themes: no slides but those that they see follow these, and have a moment for it.
class TriedTheme {
public:
    explicit TriedTheme(std::vector<ISlide *> seen);
    ~TriedTheme();
    TriedTheme(const TriedTheme &) = delete;

private:
    friend class SlideLooks;
    const std::vector<ISlide *> m_seen;
    double m_timeToFit = MomentToFit::Seconds;
    const MomentToFit m_moment { &m_timeToFit };
};

/// Slides whose fonts and colours a change of the theme of a page may exchange.
class SlideLooks {
public:
    /// Remembers those that the slides have now. Null: of none.
    explicit SlideLooks(ISlideBase *page);
    /// After the change, in its step. E_ABORT: people stopped it. See Budget::rest().
    HRESULT follow() const;

private:
    std::vector<std::pair<ISlide *, ThemeLook>> m_before;
};
