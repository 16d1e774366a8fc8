// The transitions of the selected slides: kinds in the ribbon, and the variants of the kind below a button.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/runtime/services.h"
#include "vyn/animation/timing/transition_choices.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include <QCoreApplication>
#include <QPainter>
#include <QPainterPath>

namespace {

/// A slide of one colour with lines of text, as small as it is.
QImage sample(const QSize &size, const QColor &paper, const QColor &ink)
{
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(paper);
    QPainter painter(&image);
    // Distances are eighths of the height, and at least one pixel so that lines don't vanish in
    // tiny pictures. At 48 x 30 the unit is 3: a title of 24 x 3 at (6, 6), then lines of 33 and
    // 27 pixels, one pixel high, at 12 and 16.
    const int unit = qMax(1, size.height() / 8);
    painter.fillRect(2 * unit, 2 * unit, size.width() / 2, unit, ink);
    painter.fillRect(2 * unit, 4 * unit, size.width() - 5 * unit, qMax(1, unit / 2), ink);
    painter.fillRect(2 * unit, 5 * unit + unit / 2, size.width() - 7 * unit, qMax(1, unit / 2), ink);
    return image;
}

/// Transitions whose middle tells nothing have a sign. False: it has none.
bool paintSign(QPainter *painter, int effect, const QSize &size)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    const double w = size.width(), h = size.height();
    QPainterPath path;
    if (effect == TransitionEffect::Cut) { // both slides, parted by a cut
        // The new slide is clipped to the part right of a slanted line, which runs from 60% of the
        // width at the top to 40% at the bottom. The old slide, painted before it, stays visible
        // on the left.
        path.addPolygon(QPolygonF({ { w * 0.6, 0 }, { w, 0 }, { w, h }, { w * 0.4, h } }));
        painter->drawImage(0, 0, sample(size, c.field, c.secondary));
        painter->setClipPath(path);
        painter->drawImage(0, 0, sample(size, c.accent, c.field));
        // The caller draws a frame with the same painter afterwards; with the clip still set its
        // left part would be missing.
        painter->setClipping(false);
        return true;
    }
    // Nothing has been painted yet at this point, so the caller can paint the transition itself
    // when it gets false.
    if (effect != TransitionEffect::Random && effect != TransitionEffect::Morph)
        return false;
    painter->fillRect(QRect({}, size), c.field);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(c.accent);
    if (effect == TransitionEffect::Morph) { // a small circle becomes a large square
        constexpr int Steps = 3;
        for (int i = 0; i < Steps; ++i) {
            // The corners shrink while the side grows. For a height of 100 the sides are 26, 42
            // and 58 and the radii 13, 10.5 and 0: half the side makes a circle, 0 a plain square.
            // Opacity rises along with them from 0.3 over 0.65 to 1.
            const double side = h * (0.26 + 0.16 * i), round = side / 2 * (Steps - 1 - i) / (Steps - 1);
            painter->setOpacity(0.3 + 0.35 * i);
            painter->drawRoundedRect(QRectF(w * (0.2 + 0.27 * i) - side / 2, (h - side) / 2, side, side), round, round);
        }
    } else { // the five of a die
        const double dot = h * 0.2;
        // The points are directions from the middle, stretched to 0.27 of the height. At a height
        // of 30 the dots are 6 wide, and the outer ones lie 8.1 to the side and 8.1 up or down.
        for (const QPointF &at : { QPointF(-1, -1), QPointF(1, -1), QPointF(0, 0), QPointF(-1, 1), QPointF(1, 1) })
            painter->drawEllipse(QPointF(w / 2, h / 2) + at * h * 0.27, dot / 2, dot / 2);
    }
    // Opacity and smoothing go back to their defaults, because the caller's frame is drawn with
    // this painter next and should be solid and sharp.
    painter->setOpacity(1);
    painter->setRenderHint(QPainter::Antialiasing, false);
    return true;
}

/// The middle of the transition, painted as shows do it.
QPixmap momentOf(int effect, const QSize &size)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    TransitionFrame frame;
    frame.from = sample(size, c.field, c.secondary);
    frame.to = sample(size, c.accent, c.field);
    frame.area = QRect(QPoint(), size);
    frame.effect = effect;
    constexpr double Middle = 0.45;
    frame.progress = effect == TransitionEffect::None ? 0 : Middle;
    QPixmap picture(size);
    QPainter painter(&picture);
    // Without a transition the old slide is shown as it is. For the rest a sign comes first, and
    // the real painter of the show is asked when there is none.
    if (effect == TransitionEffect::None)
        painter.drawImage(0, 0, frame.from);
    else if (!paintSign(&painter, effect, size))
        paintTransition(&painter, frame);
    painter.setPen(c.line);
    painter.setBrush(Qt::NoBrush);
    // A pen one pixel wide reaches one pixel beyond the width and height given. With the full size
    // the right and bottom edges would fall outside the picture.
    painter.drawRect(0, 0, size.width() - 1, size.height() - 1);
    return picture;
}

// An entry of either gallery. A kind has its name centred below the picture, a variant has it to
// the right. The texts are copied from the choice at once, while the picture waits until the entry
// is first drawn.
class KxVynTransItem : public KGalleryModelAbstractItem {
public:
    KxVynTransItem(KGalleryAbstractModel *model, const TransitionChoice &choice, bool isKind)
        : KGalleryModelAbstractItem(model)
        , effect(choice.effect)
        , m_isKind(isKind)
    {
        setText(isKind ? choice.shownKind() : choice.shownName());
        setDetail(isKind ? choice.shownKind() : choice.shownDetail());
        setHSpace(px(2));
        setVSpace(px(2));
    }
    QSize sizeHint(ViewType) const override
    {
        constexpr int NameWidth = 130;
        // A variant is a row of picture and name, 48 + 130 = 178 wide and 36 high before scaling.
        // A kind is a tile of 76 x 54.
        return m_isKind ? QSize(px(76), px(54)) : QSize(px(PictureWidth + NameWidth), px(PictureHeight + 6));
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QSize size(px(PictureWidth), px(PictureHeight));
        // The picture is painted with colours of the skin, so it is made again when the skin turns
        // from light to dark or back. Otherwise it is kept, as painting a transition for each
        // redraw would be wasteful.
        if (m_picture.isNull() || m_isDark != KAppSkin::instance()->isDarkSkin()) {
            m_isDark = KAppSkin::instance()->isDarkSkin();
            // It is made in pixels of the device and later drawn into the unscaled place. On a
            // screen with ratio 2 a place of 48 x 30 gets a picture of 96 x 60 and stays sharp.
            m_picture = momentOf(effect, size * painter->device()->devicePixelRatioF());
        }
        QFont font = QApplication::font();
        font.setPixelSize(px(11));
        const QFontMetrics metrics(font);
        QRect place(rect.topLeft() + QPoint(px(4), px(3)), size);
        // This is the place for the name of a variant: from 8 beyond the picture to the right
        // edge, over the full height. Kinds replace it below.
        QRect name(place.right() + px(8), rect.top(), rect.right() - place.right() - px(8), rect.height());
        // A long name has two lines below a smaller picture.
        const bool isLong = m_isKind && metrics.horizontalAdvance(text()) > rect.width();
        if (m_isKind) {
            // Two thirds of 48 x 30 are 32 x 20, which leaves 10 more in height for the second
            // line. The size must change before the place is centred and the name put below it.
            if (isLong)
                place.setSize(size * 2 / 3);
            place.moveLeft(rect.center().x() - place.width() / 2);
            name = QRect(rect.left(), place.bottom(), rect.width(), rect.bottom() - place.bottom());
        }
        // The model is asked rather than the entry, so switching the model dims its whole gallery.
        const bool isEnabled = model()->isEnable();
        painter->save();
        painter->setOpacity(isEnabled ? 1 : 0.4);
        painter->drawPixmap(place, m_picture);
        painter->setFont(font);
        painter->setPen(KAppSkin::instance()->colors().text);
        // A long name is wrapped and drawn in full. Others keep to one line and end in dots where
        // they don't fit, which in practice concerns the variants, as a kind that is too wide
        // counts as long.
        painter->drawText(name, isLong ? Qt::AlignCenter | Qt::TextWordWrap : m_isKind ? int(Qt::AlignCenter) : Qt::AlignVCenter | Qt::AlignLeft,
            isLong ? text() : metrics.elidedText(text(), Qt::ElideRight, name.width()));
        painter->restore();
    }

    // The model finds entries by this number and hands it to the commands when one is clicked.
    const int effect;

private:
    static constexpr int PictureWidth = 48, PictureHeight = 30;

    bool m_isKind;
    bool m_isDark = false; ///< what the picture was made for
    QPixmap m_picture;
};

// The list behind both galleries. It keeps no choices itself: the entries carry the effect, and
// the commands turn an index into an effect through effectAt().
class KxVynTransModel : public KGalleryAbstractModel {
public:
    explicit KxVynTransModel(QObject *parent)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    {
    }
    bool isEnable() const override { return m_enabled; }
    void setEnabled(bool enabled)
    {
        // Views hear of it when the state really differs. Commands call this on each update, and
        // most updates change nothing.
        if (std::exchange(m_enabled, enabled) != enabled)
            changed();
    }
    void fill(const std::vector<const TransitionChoice *> &choices, bool areKinds)
    {
        // The old entries go first, so that a second call replaces the list instead of lengthening
        // it. The current entry has to be marked again afterwards.
        clear();
        for (const TransitionChoice *choice : choices)
            addElement(new KxVynTransItem(this, *choice, areKinds));
        setDirty(false);
    }
    void mark(int effect)
    {
        // The index stays -1 when no entry has the effect, for example when the selected slides
        // differ; the mark is then taken away.
        int found = -1;
        for (int i = 0; i < count(); ++i) {
            if (effectAt(i) == effect)
                found = i;
        }
        // Setting the same index again is avoided, since this runs with each update.
        if (found != currentIndex())
            setCurrentIndex(found);
    }
    int effectAt(int index) const
    {
        // The cast holds because fill() adds entries of no other class. No entry gives -1, which
        // choose() ignores.
        const auto *item = static_cast<KxVynTransItem *>(element(index));
        return item ? item->effect : -1;
    }

private:
    bool m_enabled = false;
};

/// For the operation log.
void reportMorph(const char *event, const char *what)
{
    ZDcInfoC::instance()->postGeneralEvent(QLatin1String(event), { { "morph", what }, { "source", "vyn" } });
}

// Gives the effect to the selected slides and then shows it. A negative effect means that no entry
// was hit and does nothing. The preview waits for the change to succeed, as it plays what the
// slides have by then.
void choose(int effect)
{
    if (effect >= 0 && SUCCEEDED(transitions::change([effect](KEzuSlideTransition &own) { setEffect(&own, effect); })))
        playChangedTransition();
}

/// The first effect of the kind that all selected slides have; -1 when they differ or have one that isn't offered.
int currentTransitionKind()
{
    return transitions::common(transitions::selected(), -1, [](const KEzuSlideTransition &transition) {
        const TransitionChoice *kind = kindOfTransition(transition.effect);
        return kind ? kind->effect : -1;
    });
}

// The gallery of kinds. It is filled once, when the command is made; update() then just switches
// it and moves the mark.
class KxVynTransCommand : public KGalleryCommand {
public:
    KxVynTransCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new KxVynTransModel(this))
    {
        m_model->fill(transitionKinds(), true);
        setDataSource(m_model);
    }
    void update() override
    {
        const bool can = transitions::isTransitionEditable();
        m_model->setEnabled(can);
        setEnabled(can);
        // The kind is marked, not the exact effect, so a slide with the third variant of a kind
        // still marks that kind here.
        m_model->mark(currentTransitionKind());
    }

protected:
    void onIndexClicked(int index) override
    {
        // An entry of this gallery carries the effect of its kind, so a click applies that one.
        // The other variants are reached through the button below.
        if (m_model->effectAt(index) == TransitionEffect::Morph)
            reportMorph("tob_vyn_transition_transitionanima", "morph");
        choose(m_model->effectAt(index));
    }

private:
    KxVynTransModel *m_model;
};

// The button for the variants of the current kind. Its face follows the selection with update(),
// while its list is filled when it is opened.
class KxGallerySlideTransEffectCommand : public KGalleryCommand {
public:
    KxGallerySlideTransEffectCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new KxVynTransModel(this))
    {
        m_model->setColumns(1);
        // The list itself is always enabled; whether it can be opened depends on the command,
        // which update() sets.
        m_model->setEnabled(true);
        m_model->setDirty(false);
        setDataSource(m_model);
    }
    void update() override
    {
        // There must be something to choose between: a kind with a single variant leaves the
        // button disabled.
        setEnabled(transitions::isTransitionEditable() && transitionsLike(currentTransitionKind()).size() > 1);
        const int effect = isEnabled() ? currentTransitionEffect() : -1; // the only one of its kind is marked in the gallery
        // Painting the face costs a picture, so it is done when the effect changes. The start
        // value -2 differs from -1 as well, so the first update sets a face even when there is
        // nothing to show.
        if (std::exchange(m_shown, effect) != effect)
            showOnFace(effect);
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        // The kind may have changed since the list was last open, so it is filled anew. The mark
        // comes after that, because filling clears the entries it points to.
        m_model->fill(transitionsLike(currentTransitionKind()), false);
        m_model->mark(currentTransitionEffect());
        return KGalleryCommand::createExtendedWidget(parent);
    }

protected:
    void onIndexClicked(int index) override
    {
        // The order follows the values of the Morph effects, as the distance from the first one is
        // the index: Morph itself gives "objects", the next value "words", the one after it
        // "characters".
        static constexpr const char *parts[] = { "objects", "words", "characters" };
        const int effect = m_model->effectAt(index);
        if (isMorph(effect))
            reportMorph("tob_vyn_transition_effectoptions", parts[effect - TransitionEffect::Morph]);
        choose(effect);
    }

private:
    static int currentTransitionEffect()
    {
        // The exact effect, unlike currentTransitionKind(), which maps variants to their kind.
        // Slides that differ give -1.
        return transitions::common(transitions::selected(), -1, [](const KEzuSlideTransition &own) { return own.effect; });
    }
    /// The pane has room for the name, too.
    void showOnFace(int effect)
    {
        // An effect of -1 is in no list, so nothing is found and the general icon and name are
        // used.
        const TransitionChoice *shown = nullptr;
        for (const TransitionChoice *choice : transitionsLike(currentTransitionKind())) {
            if (choice->effect == effect)
                shown = choice;
        }
        setIcon(shown ? QIcon(momentOf(effect, { px(64), px(40) }))
                      : KApplication::loadIcon(QStringLiteral("SlideTransition")));
        // Where the property isn't set it reads as false, and the text of the command is left
        // alone.
        if (property("named").toBool())
            setText(shown ? shown->shownName() : QCoreApplication::translate("SlideTransition", "Effect Options"));
    }

    KxVynTransModel *m_model;
    int m_shown = -2; ///< nothing yet
};

const KCommandRegistration<KxVynTransCommand, KxMainWindow> kinds(u"KxVynTransCommand");
const KCommandRegistration<KxGallerySlideTransEffectCommand, KxMainWindow> effects(u"KxGallerySlideTransEffectCommand");

}
