/*
 * Offers the colours, fonts and effects of a theme as galleries with one row for each set, applied
 * to the selected masters or handed on as a chosen set. A common base marks the row that the first
 * selected master uses and refreshes the list before it pops up. Effects are a fixed list made
 * once, so a row's index is also its index in ThemeEffects::all(). Colours and fonts are listed
 * anew at each popup, as they depend on the slide or on files, and there the row itself carries
 * its set.
 */
#include "vyn/ui/galleries/design/theme_parts.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/design/theme_commands.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/design/default_themes.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/ui/galleries/design/entry_menu.h"
#include "vyn/view/images/draw_util.h"

#include <QFile>
#include <QPainter>

using drawing::Color;

namespace {

const KCommandRegistration<KxVynThemeColorsCommand, KxMainWindow> colors(u"KxVynThemeColorsCommand");
const KCommandRegistration<KxVynThemeEffectsCommand, KxMainWindow> effects(u"KxVynThemeEffectsCommand");
const KCommandRegistration<KxVynThemeFontsCommand, KxMainWindow> fonts(u"KxVynThemeFontsCommand");

/// One line: what the set looks like, and its name.
class SetItem : public KGalleryModelAbstractItem {
public:
    SetItem(KGalleryAbstractModel *model, const ThemeSet &set, int position)
        : KGalleryModelAbstractItem(model)
        , set(set)
    {
        setText(set.name);
        setDetail(set.name);
        // Colour sets always get a menu with the ways to apply them, and their position is shifted
        // to leave the low 16 bits free: row 3 passes 196608. Font sets get one only if they come
        // from a file, and it starts out empty, just to hold "Delete".
        KListCommand *menu = set.colors ? addEntryMenu(this, position << 16,
                                 { { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &Master"), "SchemesApplyMaster" },
                                     { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &All Slides"), "SchemesApplyAll" },
                                     { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &Selected Slides"), "SchemesApplySelect" },
                                     { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &All Masters"), "SchemesApplyAllMaster" },
                                     { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &Selected Masters"), "SchemesApplySelectMaster" } })
            : !set.file.isEmpty()       ? addEntryMenu(this, position, {})
                                        : nullptr;
        // Only sets kept in a file can be deleted. Past this line there is a menu in either case,
        // as a file alone is enough for one above.
        if (set.file.isEmpty())
            return;
        auto *removal = new KTriggerCommand(menu->host(), menu);
        removal->setText(QCoreApplication::translate("GalleryEntry", "&Delete"));
        QObject::connect(removal, &KCommand::triggered, this, [this] {
            // Reads the member through this, since the plain name would mean the constructor's
            // parameter, which is gone by the time of a click.
            QFile::remove(this->set.file);
            // The row is hidden and not taken out, so the positions given to the menus of the
            // other rows hold until the next refill.
            setVisible(false);
            this->model()->changed();
        });
        menu->addSubCommand(removal);
    }
    QSize sizeHint(ViewType) const override { return { px(set.colors ? 260 : 230), px(set.colors ? 44 : 40) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const int left = rect.left() + px(8);
        painter->save();
        if (set.colors) {
            const drawing::SchemeColorInterpreter theme(set.colors.get(), nullptr);
            const QRect slide(left, rect.center().y() - px(18), px(49), px(36));
            KVYN_DrawUtil::DrawThemePreview(painter, slide, theme);
            KDrawHelper::drawBorder(painter, slide, KAppSkin::instance()->colors().line);
            // Begins 8 pixels right of the slide, 49 + 8 = 57, and just below the middle. The name
            // goes above it, at the same left edge: 8 + 57 = 65.
            const QRect strip(left + px(57), rect.center().y() + px(2), px(12 * 8), px(12));
            // Eight scheme colours in a row, from Dark2 on; the sum relies on their order in the
            // enumeration.
            for (int i = 0; i < 8; ++i)
                painter->fillRect(strip.left() + i * px(12), strip.top(), px(12), strip.height(), theme.toRgb(set.colors->getColor(Color::SchemeColor(i + Color::Dark2))));
            KDrawHelper::drawBorder(painter, strip, KAppSkin::instance()->colors().line);
        } else {
            painter->setPen(KAppSkin::instance()->colors().text);
            // A set without colours must have fonts, as they are used here unchecked. The heading
            // font is shown larger than the body font, the second sample 36 pixels after the
            // first.
            const auto sample = [&](const drawing::FontCollection &fonts, double size, int at) {
                QFont font(fonts.latinFont().typeface);
                font.setPixelSize(px(size));
                painter->setFont(font);
                painter->drawText(QRect(left + px(at), rect.top(), px(40), rect.height()), Qt::AlignLeft | Qt::AlignVCenter, QStringLiteral("Aa"));
            };
            sample(set.fonts->majorFont(), 22, 0);
            sample(set.fonts->minorFont(), 15, 36);
        }
        painter->restore();
        QRect names = rect.adjusted(px(set.colors ? 65 : 72), 0, 0, 0);
        if (set.colors)
            names.setBottom(rect.center().y());
        if (set.fonts) {
            // People look for a font by its name.
            const QString heading = set.fonts->majorFont().latinFont().typeface, body = set.fonts->minorFont().latinFont().typeface;
            // Splits the row in half: in one 40 high, the set's name sits on the line at 20 and
            // the fonts hang below it. A font used for both heading and body is named once.
            const QRect below = names.adjusted(0, rect.height() / 2, 0, 0);
            names.setBottom(below.top());
            KDrawHelpFunc::drawColorText(painter, below, Qt::AlignLeft | Qt::AlignTop, heading == body ? body : heading + QStringLiteral(", ") + body,
                KAppSkin::instance()->colors().secondary);
        }
        KDrawHelpFunc::drawColorText(painter, names, Qt::AlignLeft | Qt::AlignBottom, text(), KAppSkin::instance()->colors().text);
    }

    // A copy, because refill builds the rows from a list that ends with the call.
    const ThemeSet set;
};

/// The three strengths of a set of effects, and its name.
class EffectsItem : public KGalleryModelAbstractItem {
public:
    EffectsItem(KGalleryAbstractModel *model, const ThemeEffects &effects)
        : KGalleryModelAbstractItem(model)
    {
        setText(QCoreApplication::translate("ThemeEffects", effects.name));
        setDetail(text());
        // Needed only while the samples are taken. The strengths count from 1, the samples from 0.
        const std::unique_ptr<drawing::ThemeFormatScheme> scheme(effects.makeScheme(Color::Accent1));
        for (int i = 0; i < 3; ++i) {
            m_samples[i].fill = scheme->fillAt(i + 1);
            m_samples[i].line = scheme->lineAt(i + 1);
            m_samples[i].effects = scheme->effectAt(i + 1);
        }
        // Flat shapes show their lines.
        m_samples[0].fill = drawing::Fill::No;
    }
    QSize sizeHint(ViewType) const override { return { px(230), px(40) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // The samples start at 10, 44 and 78 and are 24 wide, so the last ends at 102, clear of
        // the name at 122.
        for (int i = 0; i < 3; ++i)
            m_samples[i].paint(painter, QRectF(rect.left() + px(10 + 34 * i), rect.center().y() - px(10), px(24), px(20)), KQIVStyle::dpi());
        const int names = rect.left() + px(122);
        KDrawHelpFunc::drawColorText(painter, QRect(names, rect.top(), rect.right() - names, rect.height()),
            Qt::AlignLeft | Qt::AlignVCenter, text(), KAppSkin::instance()->colors().text);
    }

private:
    KShapeSample m_samples[3];
};

}

KxVynThemePartCommand::KxVynThemePartCommand(QObject *host, QObject *parent)
    : KPreviewGalleryCommand(host, parent)
{
    auto *model = new KGalleryAbstractModel(KxApplication::coreApplication(), this);
    model->setColumns(1);
    // The rows are added by the subclasses, not prepared by the model, so it counts as up to date
    // from the start.
    model->setDirty(false);
    setPreviewedSource(model);
}

void KxVynThemePartCommand::update()
{
    setEnabled(selection::mayChange());
    // During a preview the masters wear the set being tried, and looking it up would move the mark
    // away from the one really in use.
    if (isInPreview())
        return;
    const std::vector<ISlideBase *> masters = selectedMasters();
    int marked = -1;
    // The first row that fits wins, and of several selected masters only the first is asked.
    // Without a master or a match the index stays -1, and no row is marked.
    for (int i = 0; !masters.empty() && i < dataSource()->count() && marked < 0; ++i) {
        if (isIn(masters.front(), i))
            marked = i;
    }
    dataSource()->setCurrentIndex(marked);
}

void KxVynThemePartCommand::beforePopup()
{
    // The rows have to be there before update looks for the one to mark.
    refill();
    update();
    KPreviewGalleryCommand::beforePopup();
}

// ---- Effects

KxVynThemeEffectsCommand::KxVynThemeEffectsCommand(QObject *host, QObject *parent)
    : KxVynThemePartCommand(host, parent)
{
    // No headers here: apply and isIn use the row's index directly in ThemeEffects::all().
    for (const ThemeEffects &effects : ThemeEffects::all())
        dataSource()->addElement(new EffectsItem(dataSource(), effects));
}

void KxVynThemeEffectsCommand::apply(int index)
{
    const std::unique_ptr<drawing::ThemeFormatScheme> scheme(ThemeEffects::all()[size_t(index)].makeScheme());
    // All selected masters get the same scheme, which lives until the loop is done. The null
    // pointers stand for the parts that this gallery doesn't offer.
    for (ISlideBase *master : selectedMasters())
        setThemeParts(master, { nullptr, nullptr, scheme.get() });
}

bool KxVynThemeEffectsCommand::isIn(ISlideBase *page, int index) const
{
    const drawing::ThemeFormatScheme *scheme = page->getThemeAgent()->formatScheme();
    // Told by the untranslated name alone, so a scheme of the same name is marked even if its
    // contents differ.
    return scheme && scheme->nameText() == QLatin1String(ThemeEffects::all()[size_t(index)].name);
}

// ---- Colours and fonts

KxVynThemeSetCommand::KxVynThemeSetCommand(QObject *host, QObject *parent, bool forColors)
    : KxVynThemePartCommand(host, parent)
    , m_forColors(forColors)
{
}

void KxVynThemeSetCommand::refill()
{
    dataSource()->clear();
    // Colour sets depend on the selected slide, font sets don't.
    const std::vector<ThemeSet> sets = m_forColors ? colorSets(selection::slide().get()) : fontSets();
    for (size_t i = 0; i < sets.size(); ++i) {
        // Puts the header before each run of the theme's own sets: with flags no, yes, yes it
        // comes once, before the second. Testing i first keeps the look back from leaving the list
        // at the first set.
        if (sets[i].isOfTheme && (!i || !sets[i - 1].isOfTheme))
            dataSource()->addHeader(QCoreApplication::translate("ThemeSet", "Made for This Design"));
        dataSource()->addElement(new SetItem(dataSource(), sets[i], int(i)));
    }
    dataSource()->setDirty(false);
}

void KxVynThemeSetCommand::apply(int index)
{
    // Takes the set from the row, since headers can shift the index against the list of sets; a
    // header itself fails the cast and does nothing. The copy keeps the set valid even if the rows
    // are made anew during the call.
    if (const auto *item = dynamic_cast<SetItem *>(dataSource()->element(index)))
        chooseThemeSet(ThemeSet(item->set));
}

bool KxVynThemeSetCommand::isIn(ISlideBase *page, int index) const
{
    const auto *item = dynamic_cast<SetItem *>(dataSource()->element(index));
    // A header is never in use, so the search for the mark passes over it.
    return item && item->set.isIn(page);
}

KxVynThemeColorsCommand::KxVynThemeColorsCommand(QObject *host, QObject *parent)
    : KxVynThemeSetCommand(host, parent, true)
{
}

KxVynThemeFontsCommand::KxVynThemeFontsCommand(QObject *host, QObject *parent)
    : KxVynThemeSetCommand(host, parent, false)
{
}
