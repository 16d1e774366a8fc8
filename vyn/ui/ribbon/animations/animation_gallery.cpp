// The effects of the selected shapes in the ribbon, and below a button what can be set of them.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/text_table.h"
#include "core/runtime/typed_number.h"
#include "core/text/fonts.h"
#include "vyn/animation/presets/recently_used.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/media/playback.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/show/player/part_painter.h"
#include "vyn/ui/formatting/extra_colors.h"
#include "vyn/ui/panes/animation/effect_property.h"
#include "vyn/ui/panes/animation/effect_signs.h"
#include "vyn/ui/ribbon/animations/dynamic_digit_tips.h"
#include "vyn/ui/ribbon/colors/color_commands.h"
#include "vyn/ui/ribbon/colors/color_models.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"
#include "vyn/ui/usage/animated_objects.h"

#include <QCoreApplication>
#include <QLocale>
#include <QPainter>
#include <QPointer>
#include <QStyle>
#include <QTimer>
#include <QToolTip>

#include <algorithm>
#include <functional>

namespace {

/// Motion paths that people draw.
constexpr std::pair<PathDrawing::Tool, const char *> drawnPaths[] = { { PathDrawing::CreateLineTool, "Line" }, { PathDrawing::CreateCurveTool, "Curve" },
    { PathDrawing::CreateFreeformTool, "Freeform" }, { PathDrawing::CreateScribbleTool, "Scribble" }, { PathDrawing::CreateFromShapeTool, "Convert Object to Path" } };

// One cell of the gallery: an effect, a way to draw a path, or nothing at all. At most one of
// preset and tool is given, and with both left out it's "None", or "Multiple" after the model has
// renamed it.
class KxVynAnimGalleryItem : public KGalleryModelAbstractItem {
public:
    /// preset: null for none, and for paths that are drawn.
    KxVynAnimGalleryItem(KGalleryAbstractModel *model, const EffectCatalogueEntry *preset, PathDrawing::Tool tool = PathDrawing::None)
        : KGalleryModelAbstractItem(model)
        , preset(preset)
        , tool(tool)
    {
        // Needs the table in the order of the tools' numbers, beginning at 1: CreateLineTool takes
        // entry 0, "Line". With a preset this name is looked up too, but not used.
        const char *const name = tool == PathDrawing::None ? "None" : drawnPaths[tool - 1].second;
        setText(preset ? preset->name : QCoreApplication::translate("EffectCatalogueEntry", name));
        setDetail(text());
        setHSpace(px(2));
        setVSpace(px(2));
    }
    // The picture begins 3 below the top and is 30 high, so 21 of the 54 remain for the name.
    QSize sizeHint(ViewType type) const override { return { px(type.number == ViewType::Inline ? 76 : 104), px(54) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QSize size(px(48), px(30));
        // The picture is made in device pixels to stay sharp: with a ratio of 2 and an unscaled
        // px(), 48 x 30 becomes 96 x 60.
        const double ratio = painter->device()->devicePixelRatioF();
        // Painting happens often and effectPicture() has work to do, so the picture is kept until
        // the skin changes between light and dark.
        if (m_picture.isNull() || m_isDark != KAppSkin::instance()->isDarkSkin()) {
            m_isDark = KAppSkin::instance()->isDarkSkin();
            // The plain QImage isn't cleared by its constructor. It goes to drawWay() or
            // drawSign(), and both wipe it before they draw. Media effects get a picture here as
            // well, which drawMediaSign() wipes and replaces.
            m_picture = preset && !preset->isRandom ? effectPicture(*preset, size * ratio, colorOfEffectKind(preset->kind)) : QImage(size * ratio, QImage::Format_ARGB32);
            if (tool != PathDrawing::None)
                drawWay(&m_picture);
            else if (preset && preset->kind == KEzuEffect::Media)
                drawMediaSign(&m_picture);
            else if (!preset || preset->isRandom)
                drawSign(&m_picture);
            // Set after drawing, because the draw functions reckon with width() and height() in
            // device pixels. Set earlier, the ratio would scale their painters and push the
            // drawing out of the picture.
            m_picture.setDevicePixelRatio(ratio);
        }
        const KSkinColors &colors = KAppSkin::instance()->colors();
        QRect place(rect.topLeft() + QPoint(0, px(3)), size);
        place.moveLeft(rect.center().x() - size.width() / 2);
        const QRect name(rect.left(), place.bottom(), rect.width(), rect.bottom() - place.bottom());
        painter->save();
        // Faint when either the whole gallery or this effect alone can't be used.
        painter->setOpacity(model()->isEnable() && isEnabled() ? 1 : 0.4);
        painter->drawImage(place.topLeft(), m_picture);
        QFont font = QApplication::font();
        font.setPixelSize(px(11));
        // Two steps for long names: first a smaller font, and what is still too wide in that one
        // is elided below.
        if (QFontMetrics(font).horizontalAdvance(text()) > name.width())
            font.setPixelSize(px(9)); // long names are read in whole
        painter->setFont(font);
        painter->setPen(colors.text);
        painter->drawText(name, Qt::AlignCenter, painter->fontMetrics().elidedText(text(), Qt::ElideRight, name.width()));
        painter->restore();
        // Remembered for isPinHit(), which needs a widget to map the pointer into. When the
        // painter works on an image or pixmap the cast gives null, and the pin can't be hit. The
        // same holds for items without canPin.
        m_view = canPin ? dynamic_cast<QWidget *>(painter->device()) : nullptr;
        m_rect = rect;
        // A pinned effect shows its pin all the time, others while the mouse is over them.
        if (canPin && (isHovered() || isPinned))
            drawPin(painter);
    }
    // The hint depends on where the pointer is at the moment of asking: over the pin it tells what
    // a click there would do, elsewhere it is the usual text of the item.
    QString detail() const override
    {
        if (!isPinHit())
            return KGalleryModelAbstractItem::detail();
        // At the limit a further pin is refused by clickIndex(), so the hint says so beforehand.
        // Taking a pin away works at the limit too, which is why isPinned is looked at first.
        const bool isFull = RecentlyUsedStore::instance().fixedEffects().size() >= RecentlyUsedStore::MostEffects;
        return isPinned ? QCoreApplication::translate("EffectCatalogueEntry", "Cancel Fixed") : isFull ? tooManyPinned() : QCoreApplication::translate("EffectCatalogueEntry", "Fixed to Recent used");
    }
    // Shared by the hint over the pin and the tooltip that clickIndex() shows when it refuses.
    static QString tooManyPinned()
    {
        return QCoreApplication::translate("EffectCatalogueEntry", "6 animations have been fixed. Please cancel some unnecessary animations and do it again.");
    }
    /// Keeps the effect among those used last.
    bool isPinHit() const { return m_view && pinRect().contains(m_view->mapFromGlobal(QCursor::pos())); }
    // canPin is set for effects in the form with sections. isPinned is brought up to date by
    // KxVynAnimGalleryModel::showRecent().
    bool canPin = false, isPinned = false;

    // Points to the catalogue's own entry. The model finds equal effects by comparing these
    // addresses, so a copy of an entry would match nothing.
    const EffectCatalogueEntry *const preset;
    const PathDrawing::Tool tool;

private:
    // Used for painting as well as for hits, so both agree. In an item that covers x from 0 to 103
    // it takes 88 to 101 (unscaled), near the upper right corner.
    QRect pinRect() const { return { m_rect.right() - px(15), m_rect.top() + px(1), px(14), px(14) }; }
    void drawPin(QPainter *painter) const
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        // From here on the middle of the pin is the origin: the head lies above it, the bar goes
        // through it and the needle hangs below.
        painter->translate(pinRect().center());
        // Upright and filled means it holds; leaning and hollow means that it can be stuck in.
        painter->rotate(isPinned ? 0 : 45);
        painter->setPen(QPen(isPinned ? colors.accent : colors.secondary, px(1.2)));
        painter->setBrush(isPinned ? QBrush(colors.accent) : QBrush(Qt::NoBrush));
        painter->drawRect(QRectF(-px(2), -px(5), px(4), px(5)));
        painter->drawLine(QPointF(-px(4), 0), QPointF(px(4), 0));
        painter->drawLine(QPointF(0, 0), QPointF(0, px(5)));
        painter->restore();
    }
    /// As that tool draws.
    void drawWay(QImage *picture) const
    {
        // Fractions of the picture's width and height, y downwards, in the order of the tools as
        // in drawnPaths. A new tool needs a row in both. The last row repeats its first point to
        // close the square.
        static const QVector<QPointF> points[] = { { { 0.15, 0.8 }, { 0.85, 0.2 } }, { { 0.1, 0.8 }, { 0.35, 0.2 }, { 0.65, 0.8 }, { 0.9, 0.2 } },
            { { 0.1, 0.8 }, { 0.3, 0.25 }, { 0.55, 0.7 }, { 0.9, 0.2 } },
            { { 0.1, 0.7 }, { 0.2, 0.3 }, { 0.3, 0.6 }, { 0.4, 0.2 }, { 0.55, 0.8 }, { 0.65, 0.35 }, { 0.75, 0.6 }, { 0.9, 0.25 } },
            { { 0.25, 0.25 }, { 0.75, 0.25 }, { 0.75, 0.75 }, { 0.25, 0.75 }, { 0.25, 0.25 } } };
        picture->fill(0);
        QPainter painter(picture);
        painter.setRenderHint(QPainter::Antialiasing);
        // The stroke grows with the picture: 2.5 for a height of 30, 5 for 60.
        painter.setPen(QPen(colorOfEffectKind(KEzuEffect::MotionPath), picture->height() / 12.0));
        const QTransform size = QTransform::fromScale(picture->width(), picture->height());
        const QPolygonF own = size.map(QPolygonF(points[tool - 1]));
        QPainterPath way(own.first());
        // Curve and scribble are smoothed through their points, the other tools get straight lines
        // between them.
        if (tool == PathDrawing::CreateCurveTool || tool == PathDrawing::CreateScribbleTool) {
            const QVector<QPointF> curve = zpt::convert2Beziers(own);
            // The result holds the start at index 0 and then three points for each piece: two
            // handles and an end. So i goes 1, 4, 7, and the condition keeps an incomplete piece
            // from being read.
            for (int i = 1; i + 2 < curve.size(); i += 3)
                way.cubicTo(curve[i], curve[i + 1], curve[i + 2]);
        } else {
            // The first point is where the path already stands, so that step adds nothing to see.
            for (const QPointF &point : own)
                way.lineTo(point);
        }
        painter.drawPath(way);
    }
    void drawMediaSign(QImage *picture) const
    {
        constexpr int Play = 83;
        static constexpr QStyle::StandardPixmap signs[] = { QStyle::SP_MediaPlay, QStyle::SP_MediaPause, QStyle::SP_MediaStop };
        picture->fill(0);
        QPainter painter(picture);
        // The numbers go up from Play: 83 gives the sign for playing, 84 for pausing, 85 for
        // stopping. Others are pulled to the nearer end rather than read outside the array.
        QApplication::style()->standardIcon(signs[qBound(0, preset->number - Play, 2)]).paint(&painter, picture->rect());
    }
    /// A star of its own colour for nothing, a question for whatever comes.
    void drawSign(QImage *picture) const
    {
        picture->fill(0);
        QPainter painter(picture);
        painter.setPen(KAppSkin::instance()->colors().text); // its strokes are thin
        QFont font = QApplication::font();
        font.setPixelSize(picture->height() * 3 / 4);
        painter.setFont(font);
        // With a preset it can be only a random one here, as drawContent() sends no other; without
        // one it is "None" or "Multiple".
        painter.drawText(picture->rect(), Qt::AlignCenter, preset ? QStringLiteral("?") : QStringLiteral("\u2606"));
    }
    QImage m_picture;
    bool m_isDark = false; ///< what the picture was made for
    QPointer<QWidget> m_view; ///< that painted it
    QRect m_rect; ///< there
};

/// The heading of a group, smaller than that of its kind.
class KxVynAnimGalleryTitleItem : public KGalleryModelTitleItem {
public:
    using KGalleryModelTitleItem::KGalleryModelTitleItem;
    // Starts from the font that the painter brings and changes its size alone, so family and
    // weight stay as the gallery has set them.
    void drawItem(QPainter *painter, const QRect &rect, ViewType) override
    {
        QFont font = painter->font();
        font.setPixelSize(px(11));
        painter->save();
        painter->setFont(font);
        painter->setPen(KAppSkin::instance()->colors().secondary);
        painter->drawText(rect.adjusted(px(6), 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, text());
        painter->restore();
    }
};

/// Shows the rest of its section.
class MoreItem : public KGalleryModelButtonItem {
public:
    // Starts without anything to show. addKind() fills rest and then calls showRest(false), which
    // decides whether the button is seen.
    explicit MoreItem(KGalleryAbstractModel *model)
        : KGalleryModelButtonItem(QCoreApplication::translate("EffectCatalogueEntry", "More Options"), model)
    {
    }
    // Button and rest take turns: on shows the rest and hides the button, off does the reverse.
    // With an empty rest the button stays hidden either way.
    void showRest(bool on)
    {
        for (KGalleryModelAbstractItem *item : rest)
            item->setVisible(on);
        setVisible(!on && !rest.empty());
    }
    // The same items that stand in the model, not copies. Whoever removes one of them from the
    // model has to take it out here too.
    std::vector<KGalleryModelAbstractItem *> rest;
};

// Order matters, as places are reckoned from the front: "Multiple" (strip only), "None", those
// used last, then media, the four kinds and the drawn paths. The owner calls showRecent() before
// offer() and mark(), because it makes new items that have to be enabled and found.
class KxVynAnimGalleryModel : public KGalleryAbstractModel {
public:
    /// What opens below a button has sections, the ribbon's strip all in one row.
    enum Form { Strip, Sections };
    KxVynAnimGalleryModel(KGalleryCommand *command, Form form)
        : KGalleryAbstractModel(KxApplication::coreApplication(), command)
        , m_command(command)
        , m_form(form)
    {
        if (form == Strip) {
            // Must be element 0: mark() sets the current index to 0 for it, and firstRecent()
            // counts it and "None" as two.
            m_mixed = new KxVynAnimGalleryItem(this, nullptr);
            m_mixed->setText(QCoreApplication::translate("EffectCatalogueEntry", "Multiple"));
            m_mixed->setDetail(m_mixed->text());
            m_mixed->setVisible(false);
            addElement(m_mixed);
        }
        addElement(new KxVynAnimGalleryItem(this, nullptr));
        addMediaCommands();
        for (const int kind : { KEzuEffect::Entrance, KEzuEffect::Emphasis, KEzuEffect::Exit, KEzuEffect::MotionPath })
            addKind(kind);
        addHeader(QCoreApplication::translate("EffectCatalogueEntry", "Draw Custom Path"));
        for (const auto &path : drawnPaths)
            addElement(new KxVynAnimGalleryItem(this, nullptr, path.first));
        setDirty(false);
        m_wait.setSingleShot(true);
        constexpr int Patience = 350;
        m_wait.setInterval(Patience);
        // Looks up the item when the time is over, not when it began. Headings, buttons, "None"
        // and the drawn paths have no preset and play nothing.
        QObject::connect(&m_wait, &QTimer::timeout, this, [this] {
            const auto *item = dynamic_cast<KxVynAnimGalleryItem *>(element(hoveredIndex()));
            if (item && item->preset)
                playPreset(*item->preset);
        });
    }
    // May be called again and again: once "None" is gone, the front element is a heading, the cast
    // gives null and nothing more is removed.
    void leaveOutNone()
    {
        const auto *first = dynamic_cast<KxVynAnimGalleryItem *>(element(0));
        if (first && !first->preset)
            removeElement(0);
    }
    /// In front; the strip has no heading for them, and each effect only once.
    void showRecent()
    {
        const int first = firstRecent();
        const QVector<const EffectCatalogueEntry *> fixed = RecentlyUsedStore::instance().fixedEffects();
        QVector<const EffectCatalogueEntry *> presets = RecentlyUsedStore::instance().shownEffects();
        // In the ribbon numbers that count come first once they are pinned.
        const auto numbers = std::find_if(fixed.begin(), fixed.end(), [](const EffectCatalogueEntry *own) { return own->number == DynamicNumberEffect; });
        // keepsOthers marks the command of the pane, where the order stays as the store has it.
        // The move relies on shownEffects() holding the pinned effects too; otherwise indexOf()
        // gives -1, which is no place to move from.
        if (numbers != fixed.end() && !m_command->property("keepsOthers").toBool())
            presets.move(presets.indexOf(*numbers), 0);
        // What follows moves up after each removal, so the same index is right every time. The
        // count ends at 0 and is built up again below.
        for (; m_recent > 0; --m_recent)
            removeElement(first);
        // Goes over the catalogue's items before the new ones are inserted, so that those aren't
        // hidden as their own duplicates. An effect that has dropped out of the recent ones
        // becomes visible again at its usual place.
        for (int i = 0; i < count(); ++i) {
            if (auto *item = dynamic_cast<KxVynAnimGalleryItem *>(element(i))) {
                item->isPinned = fixed.contains(item->preset);
                // Media effects are left alone, since offer() decides by the selection whether
                // they are seen.
                if (m_form == Strip && item->preset && item->preset->kind != KEzuEffect::Media)
                    item->setVisible(!presets.contains(item->preset));
            }
        }
        if (presets.isEmpty())
            return;
        if (m_form == Sections) {
            addHeader(QCoreApplication::translate("EffectCatalogueEntry", "Recently Used"));
            KGalleryModelAbstractItem *header = element(count() - 1);
            // addHeader() can only append, so the heading is taken from the end and put in front.
            // The false keeps it from being deleted on the way.
            removeElement(count() - 1, false);
            // The heading counts as recent too, so that the next call removes it with the effects.
            // Behind "None", with three effects, it takes index 1, they take 2 to 4, and m_recent
            // ends at 4.
            insertElement(first + m_recent++, header);
        }
        for (const EffectCatalogueEntry *preset : presets) {
            auto *item = new KxVynAnimGalleryItem(this, preset);
            item->canPin = m_form == Sections;
            item->isPinned = fixed.contains(preset);
            insertElement(first + m_recent++, item);
        }
    }
    // Makes the list short again for the next opening, whatever was unfolded in the last one.
    void collapse()
    {
        for (int i = 0; i < count(); ++i) {
            if (auto *more = dynamic_cast<MoreItem *>(element(i)))
                more->showRest(false);
        }
    }
    // In the strip with three recent effects these are the indexes 2, 3 and 4. With sections the
    // heading is among them.
    bool isRecent(int index) const { return index >= firstRecent() && index < firstRecent() + m_recent; }
    // Returns false for clicks that choose no effect: on "More Options", on "Multiple" and on a
    // pin. Everything else goes on to the base class.
    bool clickIndex(int index) override
    {
        m_wait.stop(); // what is chosen plays by itself
        if (auto *more = dynamic_cast<MoreItem *>(element(index))) {
            more->showRest(true);
            return false;
        }
        const auto *item = dynamic_cast<KxVynAnimGalleryItem *>(element(index));
        // "Multiple" tells a state and can't be applied. With sections m_mixed is null, as is item
        // for a heading, hence the check of item first.
        if (item && item == m_mixed)
            return false;
        if (!item || !item->isPinHit())
            return KGalleryAbstractModel::clickIndex(index);
        RecentlyUsedStore &store = RecentlyUsedStore::instance();
        const EffectCatalogueEntry *preset = item->preset;
        // What the effect is to become, the reverse of what it is now.
        const bool isFixed = !item->isPinned;
        if (!isFixed) {
            store.removeFixedEffect(preset);
        } else if (store.fixedEffects().size() < RecentlyUsedStore::MostEffects) {
            store.addFixedEffect(preset);
        } else {
            QToolTip::showText(QCursor::pos(), KxVynAnimGalleryItem::tooManyPinned());
            // Nothing has changed, so the refresh below is left out.
            return false;
        }
        // Not before the click is over: the item may go.
        QTimer::singleShot(0, this, [this] {
            // Builds the recent items anew, so the command has to enable and mark them again. The
            // timer belongs to the model and doesn't fire once that is gone.
            showRecent();
            m_command->instantUpdate();
        });
        return false;
    }
    static QString nameOfKind(int kind)
    {
        // In the order of the kinds' numbers, which isn't the order of the sections: kind 3 gives
        // index 2, "Emphasis". Numbers outside 1 to 4 are pulled to the nearer end.
        static constexpr const char *names[] = { "Entrance", "Exit", "Emphasis", "Motion Paths" };
        return QCoreApplication::translate("EffectCatalogueEntry", names[qBound(1, kind, 4) - 1]);
    }
    bool isEnable() const override { return m_enabled; }
    void setEnabled(bool enabled)
    {
        // The command calls this with every update, so changed() is sent for a real change alone.
        if (std::exchange(m_enabled, enabled) != enabled)
            changed();
    }
    /// classes: EffectClass bits.
    void offer(unsigned classes)
    {
        const bool areMedia = !media::selected().isEmpty();
        for (KGalleryModelAbstractItem *item : m_media) {
            // Compared first, because this runs with every update and mostly finds things as they
            // should be.
            if (item->isVisible() != areMedia)
                item->setVisible(areMedia);
        }
        for (int i = 0; i < count(); ++i) {
            auto *item = dynamic_cast<KxVynAnimGalleryItem *>(element(i));
            // "None", "Multiple" and the drawn paths don't depend on the classes; for them the
            // state of the whole gallery counts.
            if (!item || !item->preset)
                continue;
            // Among those used last they stay in sight.
            if (item->preset->kind == KEzuEffect::Media) {
                item->setEnabled(areMedia);
                continue;
            }
            bool can = CanApplyEffect(item->preset->number, classes);
            if (item->preset->number == DynamicNumberEffect) {
                // The selection is searched for digits only if the effect suits it at all.
                can = can && animations::haveNumbers();
                item->setDetail(can ? QCoreApplication::translate("EffectCatalogueEntry", "The numbers in the selection are dynamically transformed.")
                                    : QCoreApplication::translate("EffectCatalogueEntry", "There are no numbers in the selection and you can't see the effect."));
            }
            item->setEnabled(can);
        }
    }
    /// The effect under the mouse shows itself on the slide.
    void hoverIndex(int index) override
    {
        // Has to be asked before the base class is called, since that takes over the new index.
        const bool isNew = index != hoveredIndex();
        KGalleryAbstractModel::hoverIndex(index);
        if (index < 0 || !m_enabled)
            m_wait.stop();
        else if (isNew || m_wait.isActive())
            m_wait.start(); // until the mouse rests, and then only once
    }
    /// isKnown: the gallery has it, or there is none.
    void mark(const EffectCatalogueEntry *preset, bool isMixed, bool isKnown)
    {
        // Before the search, and in the strip alone, as there is no such item with sections.
        if (m_mixed)
            m_mixed->setVisible(isMixed);
        int found = isMixed && m_mixed ? 0 : -1;
        for (int i = 0; i < count(); ++i) {
            const auto *item = dynamic_cast<KxVynAnimGalleryItem *>(element(i));
            // "None", "Multiple" and the drawn paths all have a null preset. The two extra
            // conditions let a null preset match "None" and nothing else.
            const bool isIt = !isMixed && isKnown && item && item != m_mixed && item->preset == preset && item->tool == PathDrawing::None;
            // An effect can be there twice. The strip takes the first, since showRecent() hides
            // the later one; with sections the last one wins, which is the one in the section of
            // its kind.
            if (isIt && (m_form == Sections || found < 0))
                found = i;
        }
        if (found != currentIndex())
            setCurrentIndex(found);
    }

private:
    /// Behind "None", where that is.
    int firstRecent() const
    {
        const auto *first = dynamic_cast<const KxVynAnimGalleryItem *>(element(0));
        // With sections the bool becomes the index: 1 behind "None", 0 after leaveOutNone().
        return m_form == Strip ? 2 : first && !first->preset;
    }

    /// Its groups, each by name. All but the first effects wait until somebody asks for them.
    void addKind(int kind)
    {
        constexpr int Shown = 12;
        addHeader(nameOfKind(kind));
        std::vector<const EffectCatalogueEntry *> presets;
        std::vector<QString> groups;
        for (const EffectCatalogueEntry &preset : effectCatalogue()) {
            // Entries without a group aren't offered in the gallery.
            if (preset.kind != kind || preset.group.isEmpty())
                continue;
            presets.push_back(&preset);
            // Compares with the last group alone, so the catalogue must keep the effects of a
            // group together. A group that came back later within a kind would be listed twice,
            // each time with all its effects.
            if (groups.empty() || groups.back() != preset.group)
                groups.push_back(preset.group);
        }
        std::vector<KGalleryModelAbstractItem *> rest;
        // Counts through all groups of the kind, not anew for each one.
        int number = 0;
        for (const QString &group : groups) {
            std::vector<const EffectCatalogueEntry *> own;
            std::copy_if(presets.begin(), presets.end(), std::back_inserter(own), [&group](const auto *preset) { return preset->group == group; });
            // Numbers that count lead in every language.
            std::stable_sort(own.begin(), own.end(), [](const auto *a, const auto *b) {
                const bool isFirst = a->number == DynamicNumberEffect;
                // If exactly one of the two is the number effect, that one goes first; otherwise
                // the names decide. Comparing both sides keeps the order consistent, as sorting
                // demands.
                return isFirst != (b->number == DynamicNumberEffect) ? isFirst : a->name.localeAwareCompare(b->name) < 0;
            });
            if (m_form == Sections) {
                // Headings of groups always wait with the rest, so the short list shows effects
                // without them. With 20 effects in 4 groups, 12 are seen at once, while 8 effects
                // and 4 headings wait.
                rest.push_back(new KxVynAnimGalleryTitleItem(group, this));
                addElement(rest.back());
            }
            for (const EffectCatalogueEntry *preset : own) {
                auto *item = new KxVynAnimGalleryItem(this, preset);
                item->canPin = m_form == Sections;
                addElement(item);
                if (++number > Shown)
                    rest.push_back(item);
            }
        }
        // The strip scrolls through everything, so rest isn't used there and nothing is hidden.
        if (m_form == Strip)
            return;
        auto *more = new MoreItem(this);
        more->rest = std::move(rest);
        addElement(more);
        // Only now, with rest handed over: hides it and shows the button, if there is anything to
        // hide.
        more->showRest(false);
    }

    /// Only videos and sounds can play, wait and stop.
    void addMediaCommands()
    {
        addHeader(QCoreApplication::translate("EffectCatalogueEntry", "Media"));
        // addHeader() returns nothing that is used here, so the heading is fetched from the end.
        // It comes and goes together with the commands.
        m_media.push_back(element(count() - 1));
        for (const EffectCatalogueEntry &preset : effectCatalogue()) {
            if (preset.kind != KEzuEffect::Media)
                continue;
            m_media.push_back(new KxVynAnimGalleryItem(this, &preset));
            addElement(m_media.back());
        }
        // Hidden until offer() finds videos or sounds selected.
        for (KGalleryModelAbstractItem *item : m_media)
            item->setVisible(false);
    }

    // The heading and the commands of the media section. Copies among the recent effects aren't in
    // here, so they get disabled but not hidden.
    std::vector<KGalleryModelAbstractItem *> m_media;
    KGalleryCommand *m_command;
    const Form m_form;
    KxVynAnimGalleryItem *m_mixed = nullptr; ///< stands for effects that differ
    int m_recent = 0; ///< items near the begin that tell what was used last
    QTimer m_wait;
    bool m_enabled = false;
};

// Either shapes to give an effect to, or effects already selected that can be exchanged for
// another.
bool hasTarget()
{
    return animations::canChange() && (!animations::targets().shapes.empty() || !animations::selected().empty());
}

// Runs in two roles: as the strip in the ribbon, and as the list with sections that opens below
// the strip or below the pane's button. update() brings the model in line with the selection,
// onIndexClicked() applies what was chosen, and the store reports when the recent effects change.
class KxVynAnimaCommand : public KGalleryCommand, IRecentlyUsedEffectsRegister {
public:
    KxVynAnimaCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new KxVynAnimGalleryModel(this, KxVynAnimGalleryModel::Strip))
    {
        setDataSource(m_model);
        RecentlyUsedStore::instance().addListener(this);
    }
    // The store is shared and lives on, so it mustn't keep a pointer to a command that is gone.
    ~KxVynAnimaCommand() override { RecentlyUsedStore::instance().removeListener(this); }
    // Only notes it. The strip is rebuilt in the next update(), a list with sections each time it
    // opens.
    void effectsChanged() override { m_areRecentOld = true; }
    /// What opens below the ribbon's strip, or below a button.
    void showSections()
    {
        // Further calls of offer() and mark() go to this new model, so m_model and the data source
        // have to change together.
        m_model = new KxVynAnimGalleryModel(this, KxVynAnimGalleryModel::Sections);
        setDataSource(m_model);
        m_hasSections = true;
    }
    void beforePopup() override
    {
        const bool isOfPane = property("keepsOthers").toBool();
        if (isOfPane && !m_hasSections)
            showSections();
        // What the pane adds is something: it has a button for removing.
        if (isOfPane)
            m_model->leaveOutNone();
        // Done at each opening, since the store may have changed since the last one. The strip
        // itself is left to update().
        if (m_hasSections) {
            m_model->collapse();
            m_model->showRecent();
        }
        KGalleryCommand::beforePopup();
    }
    /// What opens below the strip in the ribbon has more in it.
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        if (m_hasSections)
            return KGalleryCommand::createExtendedWidget(parent);
        // A second command of the same class, made at the first opening and kept as a child. It
        // has sections from the start, so its own createExtendedWidget() goes straight to the base
        // class and doesn't come back here.
        if (!m_opened) {
            m_opened = new KxVynAnimaCommand(host(), this);
            m_opened->showSections();
        }
        // Called by hand, so that its list is folded up and its recent effects are fresh before
        // the widget is made.
        m_opened->beforePopup();
        return m_opened->createExtendedWidget(parent);
    }
    /// While it is seen in the ribbon, so are the ways that shapes go.
    QWidget *createInlineWidget(QWidget *parent) override
    {
        QWidget *gallery = KGalleryCommand::createInlineWidget(parent);
        // Lets eventFilter() learn when the ribbon shows or hides the strip, for instance with a
        // change of tab.
        gallery->installEventFilter(this);
        m_strip = gallery;
        return gallery;
    }
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::Show || event->type() == QEvent::Hide) {
            // Show turns the paths on, Hide turns them off, and the slide is painted again at once
            // to match. The event itself still goes on to the base class.
            KEzuDocService::get().arePathsShown = event->type() == QEvent::Show;
            KEzuDocService::get().repaint();
        }
        return KGalleryCommand::eventFilter(receiver, event);
    }
    void update() override
    {
        // Zero classes mean that nothing can be applied, be it for want of a target or of a
        // suitable effect; a single test then covers both.
        const unsigned classes = hasTarget() ? animations::suitableEffects() : 0;
        const bool can = classes;
        m_model->setEnabled(can);
        // Before offer() and mark(), so that the new items are enabled and marked in the same
        // update. The exchange clears the flag, which makes this a single rebuild for any number
        // of changes.
        if (!m_hasSections && std::exchange(m_areRecentOld, false))
            m_model->showRecent();
        if (can)
            m_model->offer(classes);
        setEnabled(can);
        const std::vector<int> ids = animations::selected();
        const auto *preset = animations::common<const EffectCatalogueEntry *>(nullptr, [](const KEzuEffect &effect) { return presetOf(effect); });
        const bool areUnknown = animations::common(false, [](const KEzuEffect &effect) { return !presetOf(effect); });
        // Four cases. All selected effects alike: that one is marked. None selected: preset is
        // null but known, so "None". Different ones: preset is null though not all are unknown, so
        // "Multiple". All without an entry in the catalogue: areUnknown is true and nothing is
        // marked.
        m_model->mark(preset, animations::areMovedInPart() || (!ids.empty() && !preset && !areUnknown), !areUnknown);
        // Undoing and selecting something else change what the slide shows of them.
        const auto slide = animations::slide();
        const auto timing = slide ? timingOf(slide.get()) : nullptr;
        // Both are compared with the last update, and the slide is painted only if one differs.
        if (std::exchange(m_timing, timing) != timing || std::exchange(m_selected, ids) != ids)
            KEzuDocService::get().repaint();
        // Needed although the line above exchanges it too: when the timing differs, the second
        // half of that condition isn't run. Without this the next update would see an old
        // selection and paint once more for nothing.
        m_selected = ids;
        if (can && m_strip && m_strip->isVisible())
            tellOfNumbers();
    }

protected:
    void onIndexClicked(int index) override
    {
        const auto *item = dynamic_cast<KxVynAnimGalleryItem *>(m_model->element(index));
        // Headings and the button for more have nothing to apply.
        if (!item)
            return;
        if (item->preset) {
            // What is clicked in the strip stays under the pointer: the next shape often gets the same.
            const bool wereOld = m_areRecentOld;
            RecentlyUsedStore::instance().addRecentEffect(item->preset);
            // addRecentEffect() can report back through effectsChanged() and set the flag. Putting
            // the old value back leaves the strip's order as it is until something else changes
            // it.
            m_areRecentOld = wereOld;
        }
        // The list of effects adds one more, the ribbon gives a shape another one.
        const auto others = property("keepsOthers").toBool() ? animations::Others::Stay : animations::Others::Go;
        if (others == animations::Others::Go) {
            constexpr int DrawnPaths[] = { 0, 65521, 65522, 65523, 65524, 65520 }; // by tool
            // Sent before anything is applied, while the targets and the place in the list are
            // still those of the click. DrawnPaths is read by the tool's number, so "None",
            // without preset or tool, gives 0.
            postEffectChosen(item->preset ? item->preset->number : DrawnPaths[item->tool], animations::targets(), m_model->isRecent(index));
        }
        // Who draws a path goes on with it in the list.
        KxTaskPaneContainer *panes = item->tool != PathDrawing::None && others == animations::Others::Go ? mainWindow()->taskpaneContainer() : nullptr;
        if (panes)
            panes->activateItem(PaneCustomAnimation);
        // Drawing goes on after this call, so playing is handed over to be done at its end.
        // Effects are applied at once and play if that succeeded; "None" goes to apply() as null
        // and has nothing to play.
        if (item->tool != PathDrawing::None)
            animations::drawPath(item->tool, others, playChangedAnimations);
        else if (SUCCEEDED(animations::apply(item->preset, others)) && item->preset)
            playChangedAnimations();
    }

private:
    /// Once, when somebody could use it.
    void tellOfNumbers()
    {
        static const QString told = QStringLiteral("dynamicdigit_tips_shown");
        // The cheap flag comes first, because this is reached with every update in which the strip
        // is seen. Shapes whose effects are selected have some already and don't need the hint.
        if (m_knowsOfNumbers || !animations::haveNumbers() || !animations::selected().empty())
            return;
        // Set before the stored state is read, so that this is looked up once for each command and
        // not with every update.
        m_knowsOfNumbers = true;
        if (mainWindow()->lastState(told))
            return;
        // Stored before the tip appears, so it counts as shown even if nobody reacts to it.
        mainWindow()->setLastState(told, 1);
        auto *tips = new KxVynDynamicDigitAniTips(m_strip, mainWindow());
        QObject::connect(tips, &KxVynDynamicDigitAniTips::applyEffect, this, [] {
            constexpr int DynamicDigits = 153;
            // The same way as a click in the ribbon: it replaces what the shapes have, and plays
            // if that worked.
            if (SUCCEEDED(animations::apply(findEffectCatalogueEntry(KEzuEffect::Entrance, DynamicDigits), animations::Others::Go)))
                playChangedAnimations();
        });
        tips->updatePosition();
        tips->show();
    }

    // Guarded, as the ribbon may delete the widget while the command lives on.
    QPointer<QWidget> m_strip; ///< in the ribbon
    bool m_knowsOfNumbers = false;
    KxVynAnimGalleryModel *m_model;
    // Null until something is opened below the strip; stays null in commands that have sections
    // themselves.
    KxVynAnimaCommand *m_opened = nullptr;
    // m_areRecentOld begins as true, so the first update fills in the recent effects of the strip.
    bool m_hasSections = false, m_areRecentOld = true;
    // Held, not just compared: as long as it lives, a new timing can't get the same address and be
    // taken for the old one.
    std::shared_ptr<const KEzuOperation> m_timing; ///< that the marks were painted from
    std::vector<int> m_selected;
};

// ---- Effect options ----

/// One thing to choose below the button.
class OptionItem : public KGalleryModelAbstractItem {
public:
    using Set = std::function<void(KEzuEffect *)>;
    /// set: null asks for a value.
    OptionItem(KGalleryAbstractModel *model, const QString &name, bool isChosen, Set set, const QImage &picture = {})
        : KGalleryModelAbstractItem(model)
        , set(std::move(set))
        , m_picture(picture)
    {
        setText(name);
        // The name carries an ampersand for its access key. It's drawn with it, but the hint and
        // the spoken name do without.
        setDetail(withoutAccessKey(name));
        setChecked(isChosen);
    }
    QString spokenName() const override { return detail(); }
    QSize sizeHint(ViewType) const override { return { px(200), px(28) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        // 32 wide and, in a row of 28, 20 high: just the size of the pictures that fill() asks
        // for.
        const QRect sign(rect.left() + px(6), rect.top() + px(4), px(32), rect.height() - px(8));
        painter->save();
        if (!m_picture.isNull())
            painter->drawImage(sign, m_picture);
        if (isChecked() && m_picture.isNull()) {
            KDrawHelper::drawIcon(painter, sign, KApplication::loadIcon(QStringLiteral("check")));
        } else if (isChecked()) {
            painter->setPen(colors.accent);
            // Starts one up and left, and drawRect() reaches one past the size of its rectangle,
            // so the frame goes round the picture without covering it.
            painter->drawRect(sign.adjusted(-1, -1, 0, 0));
        }
        painter->setPen(colors.text);
        // 46 is the sign's margin of 6, its width of 32 and a gap of 8. Rows without a picture
        // keep that space too, so all names line up.
        painter->drawText(rect.adjusted(px(46), 0, -px(4), 0), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextShowMnemonic, text());
        painter->restore();
    }
    const Set set;

private:
    const QImage m_picture;
};

/// Colours for effects, with those that were used last. What takes the colour away elsewhere asks for another one.
class KVynColorModel : public kxVynColorModel {
public:
    KVynColorModel()
        : kxVynColorModel(Font, false, QCoreApplication::translate("EffectCatalogueEntry", "More Colors..."))
    {
    }
};

// The menu of colours, with the choice handed to a function instead of the selected shapes or
// texts.
class KVynAnimColorCommand : public KxVynColorCommand {
public:
    using Choose = std::function<void(const drawing::Color &)>;
    KVynAnimColorCommand(QObject *host, QObject *parent, Choose choose)
        : KxVynColorCommand(host, parent, new KVynColorModel)
        , m_choose(std::move(choose))
    {
    }
    // KxVynAnimationPropertyCommand decides whether the button can be used; once its menu is open,
    // the colours can be chosen.
    void update() override { setEnabled(true); }
    // Not those of texts.
    KThemeColorItem lastColor() const override { return KxColorCommand::lastColor(); }
    // Without a colour to show, the last one stays and remains the start for the colour dialog.
    void setLastColor(const KThemeColorItem &color) override
    {
        if (!color.isEmpty())
            KxColorCommand::setLastColor(color);
    }
    void putColor(KxColorModel *, const KThemeColorItem &color, bool asks) override
    {
        QColor other = lastColor().toQColor();
        // A colour from the menu is complete and goes on directly. Only "More Colors..." needs the
        // dialog.
        if (!asks)
            return m_choose(color);
        // Cancelled: neither the effects nor the list of extra colours change.
        if (!KxApplication::getColor(&other, QString(), false))
            return;
        KxVynExtraColors::of(KxVynExtraColors::Presentation)->Add(other); // from then on the menu offers it
        m_choose(KThemeColorItem(other));
    }

private:
    const Choose m_choose;
};

// One button for effects of many sorts. At each opening it reads what the selected effects have in
// common and shows either the colours or a list made for their option. Both ends meet in apply(),
// which changes all selected effects alike.
class KxVynAnimationPropertyCommand : public KGalleryCommand {
public:
    KxVynAnimationPropertyCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new OptionModel(this))
        , m_colors(new KVynAnimColorCommand(host, this, [this](const drawing::Color &color) { apply([color](KEzuEffect *effect) { setEffectColor(effect, color); }); }))
    {
        m_model->setColumns(1);
        setDataSource(m_model);
    }
    // Disabled as well when the selected effects offer nothing to set.
    void update() override { setEnabled(animations::canChange() && readEffectPropertyValue()); }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        const EffectPropertyValue property = readEffectPropertyValue();
        if (property.preset && property.preset->option == EffectCatalogueEntry::Color) {
            m_colors->setLastColor(property.color);
            QWidget *colors = m_colors->createExtendedWidget(parent);
            static_cast<KxColorModel *>(m_colors->dataSource())->checkColor(property.color);
            return colors;
        }
        // Clears the list first, so the lock of a path has to be added afterwards. A path without
        // a preset gets an empty list here and then just the two choices of the lock.
        fill(property.preset);
        if (property.isOfPath)
            addPathLock();
        return KGalleryCommand::createExtendedWidget(parent);
    }

protected:
    void onIndexClicked(int index) override
    {
        const auto *item = dynamic_cast<OptionItem *>(m_model->element(index));
        // A null function stands for "Custom...", whose value isn't known until somebody types it.
        if (item && item->set)
            apply(item->set);
        else if (item)
            askForAmount();
    }

private:
    struct OptionModel : KGalleryAbstractModel {
        explicit OptionModel(QObject *parent)
            : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
        {
        }
        bool isEnable() const override { return true; }
    };
    struct Amount {
        double value;
        const char *name;
    };

    void apply(const OptionItem::Set &set)
    {
        // Noted before the change and chosen again after it, so the same effects stay selected and
        // can be given the next option. If the change fails, nothing is chosen or played.
        const auto ids = animations::selected();
        if (FAILED(animations::changeSelected([&](KEzuOperation &, KEzuEffect &effect) { set(&effect); })))
            return;
        animations::choose(ids);
        playChangedAnimations();
    }

    template <class Set> void add(const QString &name, bool isChosen, Set &&set, const QImage &picture = {})
    {
        m_model->addElement(new OptionItem(m_model, name, isChosen, std::forward<Set>(set), picture));
    }

    void fill(const EffectCatalogueEntry *preset)
    {
        m_model->clear();
        if (!preset)
            return;
        // Kept for addAmounts() and for askForAmount(), which runs later, when the item is
        // clicked.
        m_option = preset->option;
        const int now = animations::common(0, [](const KEzuEffect &effect) { return variantOf(effect); });
        for (const EffectCatalogueEntry::Variant &variant : preset->variants) {
            // Copied, so the function in the item doesn't depend on the loop's reference.
            const int number = variant.number;
            add(variant.menuText, number == now, [number](KEzuEffect *effect) { setVariant(effect, number); },
                effectPicture(*preset, { px(32), px(20) }, colorOfEffectKind(preset->kind), number));
        }
        // Shared by shapes and texts. Shapes can also grow in one direction alone, so addGrowth()
        // follows for them.
        static const std::vector<Amount> sizes { { 25, "&Tiny" }, { 50, "&Smaller" },
            { 150, "&Larger" }, { 400, "Hug&e" } };
        switch (preset->option) {
        case EffectCatalogueEntry::Font: addFonts(); break;
        case EffectCatalogueEntry::FontStyle: addFontStyles(); break;
        case EffectCatalogueEntry::Size:
            addAmounts(sizes);
            addGrowth();
            break;
        case EffectCatalogueEntry::FontSize: addAmounts(sizes); break;
        case EffectCatalogueEntry::Angle:
            addAmounts({ { 90, "&Quarter Spin" }, { 180, "&Half Spin" },
                { 360, "&Full Spin" }, { 720, "&Two Spins" } });
            addTurns();
            break;
        case EffectCatalogueEntry::Opacity:
            // The menu speaks of transparency, the effect keeps opacity: "25%" stores 75, and
            // "100%" stores 0.
            addAmounts({ { 75, "&25%" }, { 50, "&50%" }, { 25, "&75%" }, { 0, "&100%" } });
            break;
        default: break;
        }
        m_model->setDirty(false);
    }

    /// A locked path stays where it is when its shape is moved.
    void addPathLock()
    {
        // -1 equals neither 0 nor 1, so with effects that differ neither choice is checked.
        const int now = animations::common(-1, [](const KEzuEffect &effect) { return int(effect.isPathLocked()); });
        for (const bool isLocked : { false, true }) {
            add(QCoreApplication::translate("KxVynAnimationOptionsDlg", isLocked ? "Locked" : "Unlocked"), now == int(isLocked),
                [isLocked](KEzuEffect *effect) { effect->setPathLocked(isLocked); });
        }
        m_model->setDirty(false);
    }

    /// What an angle turns by; its way round is a choice of its own.
    static void setAmount(KEzuEffect *effect, EffectCatalogueEntry::Option option, double amount)
    {
        // Keeps the direction: an effect at -90 that is given 180 gets -180. In the same way a
        // typed -180 turns it to 180.
        const bool turnsBack = option == EffectCatalogueEntry::Angle && effectAmount(*effect, option) < 0;
        setEffectAmount(effect, option, turnsBack ? -amount : amount);
    }

    void addAmounts(const std::vector<Amount> &choices)
    {
        const EffectCatalogueEntry::Option option = m_option;
        // Compared without sign, so a quarter turn is checked in both directions. The fallback of
        // -1 is no possible amount and checks nothing.
        const double now = animations::common(-1.0, [option](const KEzuEffect &effect) { return qAbs(effectAmount(effect, option)); });
        for (const Amount &choice : choices) {
            const double amount = choice.value;
            // Amounts may come with small rounding errors, so near enough counts as equal.
            add(QCoreApplication::translate("EffectCatalogueEntry", choice.name), qAbs(amount - now) < 0.01,
                [option, amount](KEzuEffect *effect) { setAmount(effect, option, amount); });
        }
        m_model->addElement(new OptionItem(m_model, QCoreApplication::translate("EffectCatalogueEntry", "C&ustom..."), false, {}));
    }

    void askForAmount()
    {
        const EffectCatalogueEntry::Option option = m_option;
        const bool isAngle = option == EffectCatalogueEntry::Angle, isOpacity = option == EffectCatalogueEntry::Opacity;
        const double now = animations::common(100.0, [option](const KEzuEffect &effect) { return effectAmount(effect, option); });
        const QLocale locale;
        // Shown as people read it in the menu: an opacity of 75 appears as 25, and an angle
        // without its sign.
        QString text = locale.toString(isOpacity ? 100 - now : qAbs(now), 'g', 6);
        constexpr double Most = 9999;
        // Angles may be negative to turn the other way; sizes and opacities may not.
        const double least = isAngle ? -Most : 0, most = isOpacity ? 100 : Most;
        const QString range = QCoreApplication::translate("EffectCatalogueEntry", "A number from %1 to %2:").arg(locale.toString(least), locale.toString(most));
        // Asks again until the number fits or somebody cancels. The text is kept between rounds,
        // so it can be corrected instead of typed anew.
        while (KxInputBoxDlg::getText(mainWindow(), QCoreApplication::translate("EffectCatalogueEntry", "Custom"), range, &text)) {
            bool isNumber = false;
            // People may type the percent or degree sign along. It is removed from a copy, and the
            // text for the next round stays as it was typed.
            const double amount = typedNumber(QString(text).remove(QLatin1Char('%')).remove(QChar(0xB0)), locale, &isNumber);
            if (!isNumber || amount < least || amount > most)
                continue;
            // A negative angle turns the other way round than before.
            apply([=](KEzuEffect *effect) { setAmount(effect, option, isOpacity ? 100 - amount : amount); });
            return;
        }
    }

    void addGrowth()
    {
        m_model->addSpacing();
        const int now = animations::common(0, [](const KEzuEffect &effect) { return int(effectGrowth(effect)); });
        static constexpr std::pair<Growth, const char *> choices[]
            = { { Growth::Width, "&Horizontal" }, { Growth::Height, "&Vertical" }, { Growth::Both, "&Both" } };
        for (const auto &choice : choices) {
            const Growth growth = choice.first;
            add(QCoreApplication::translate("EffectCatalogueEntry", choice.second), int(growth) == now,
                [growth](KEzuEffect *effect) { setEffectGrowth(effect, growth); });
        }
    }

    void addTurns()
    {
        m_model->addSpacing();
        // 0 for effects that differ, which checks neither way. An angle of 0 counts as clockwise.
        const int now = animations::common(0, [](const KEzuEffect &effect) { return effectAmount(effect, EffectCatalogueEntry::Angle) < 0 ? -1 : 1; });
        static constexpr std::pair<int, const char *> choices[] = { { 1, "&Clockwise" }, { -1, "C&ounterclockwise" } };
        for (const auto &choice : choices) {
            const int way = choice.first;
            add(QCoreApplication::translate("EffectCatalogueEntry", choice.second), way == now, [way](KEzuEffect *effect) {
                // Only the sign changes, and each effect keeps its own angle: -90 becomes 90 for
                // clockwise, 90 stays 90.
                setEffectAmount(effect, EffectCatalogueEntry::Angle, way * qAbs(effectAmount(*effect, EffectCatalogueEntry::Angle)));
            });
        }
    }

    void addFonts()
    {
        const QString now = animations::common(QString(), [](const KEzuEffect &effect) { return effectFont(effect); });
        // Each item holds its own copy of the name, as it is used long after this loop.
        for (const QString &family : TxFonts::families())
            add(family, family == now, [family](KEzuEffect *effect) { setEffectFont(effect, family); });
    }

    void addFontStyles()
    {
        static constexpr std::pair<bool EffectFontStyle::*, const char *> choices[] = { { &EffectFontStyle::isBold, "&Bold" },
            { &EffectFontStyle::isItalic, "&Italic" }, { &EffectFontStyle::isUnderlined, "&Underline" } };
        for (const auto &choice : choices) {
            const auto member = choice.first;
            // Effects that differ count as off, so the first click switches the style on for all
            // of them and the next one off.
            const bool isOn = animations::common(false, [member](const KEzuEffect &effect) { return effectFontStyle(effect).*member; });
            add(QCoreApplication::translate("EffectCatalogueEntry", choice.second), isOn, [member, isOn](KEzuEffect *effect) {
                // Read from each effect again, so that its other two styles stay as they are.
                EffectFontStyle style = effectFontStyle(*effect);
                style.*member = !isOn;
                setEffectFontStyle(effect, style);
            });
        }
    }

    OptionModel *m_model;
    KVynAnimColorCommand *m_colors;
    // The option of the list that was filled last.
    EffectCatalogueEntry::Option m_option = EffectCatalogueEntry::NoOption;
};

const KCommandRegistration<KxVynAnimaCommand, KxMainWindow> gallery(u"KxVynAnimaCommand");
const KCommandRegistration<KxVynAnimationPropertyCommand, KxMainWindow> options(u"KxVynAnimationPropertyCommand");
// The value doesn't matter. Initialising it sets playSelected while the program starts, so that
// other code can play the changed effects without knowing this one.
const bool previewsTexts = (animations::playSelected = playChangedAnimations, true);

}
