/*
 * Offers four light and dark looks and gives the chosen one to masters, layouts or a notes page's
 * slide. One table of modes drives it all: mappingOf() and backgroundOf() turn an entry into a
 * colour mapping and a background style. Gallery items paint with the mapping, setMode() writes
 * both to a page, and findDarkLightMode() compares both to find the mode in use. A mode travels as
 * its index in the table, which is also its place in the gallery.
 */
#include "vyn/ui/galleries/design/background_styles.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/base/file_units.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/designs/theme_sets.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layout.h"

#include <QPainter>

#include <algorithm>

using namespace drawing;
using C = drawing::Color;

namespace {

const KCommandRegistration<KxVynBackGroundStylesGalleryCommand, KxMainWindow> styles(u"KxVynBackGroundStylesGalleryCommand");

struct Mode {
    const char *name;
    bool dark;
    C::SchemeColor background; ///< what the theme's background fill is given
};
// The order is that of the gallery, and indexes into it are passed to setMode(). Items keep
// references to the entries, so the table has to stay static.
constexpr Mode modes[] = {
    { QT_TRANSLATE_NOOP("KxVynBackGroundStylesGalleryCommand", "Light Mode 1"), false, C::Background1 },
    { QT_TRANSLATE_NOOP("KxVynBackGroundStylesGalleryCommand", "Light Mode 2"), false, C::Background2 },
    { QT_TRANSLATE_NOOP("KxVynBackGroundStylesGalleryCommand", "Dark Mode 1"), true, C::Background1 },
    { QT_TRANSLATE_NOOP("KxVynBackGroundStylesGalleryCommand", "Dark Mode 2"), true, C::Background2 },
};
constexpr int ModeCount = int(std::size(modes));

// Depends on dark alone, so both light modes share one mapping and both dark modes the other. In a
// dark mode Background1 reads Dark1 and Text1 reads Light1; in a light one it is the other way
// round.
SchemeColorMapping mappingOf(const Mode &mode)
{
    SchemeColorMapping mapping;
    mapping.setMapping(C::Background1, mode.dark ? C::Dark1 : C::Light1);
    mapping.setMapping(C::Text1, mode.dark ? C::Light1 : C::Dark1);
    mapping.setMapping(C::Background2, mode.dark ? C::Dark2 : C::Light2);
    mapping.setMapping(C::Text2, mode.dark ? C::Light2 : C::Dark2);
    return mapping;
}

StyleMatrixReference backgroundOf(const Mode &mode)
{
    // The colour is a role and not a fixed value. Light Mode 1 and Dark Mode 1 therefore have the
    // same reference, and only the mapping makes one light and the other dark.
    return StyleMatrixReference(FirstBackgroundFill, Color(mode.background));
}

/// What the slides in front follow, or what is selected among masters and layouts.
std::vector<ISlideBase *> pagesToChange()
{
    const auto page = selection::page();
    // A notes page passes the change on to the slide that it follows.
    if (page && page->getCategory() == CategoryNotesPage && page->getFollowedSlide())
        return { page->getFollowedSlide() };
    const auto info = selection::info();
    std::vector<ISlideBase *> selected;
    if (page && page->isMasterKind() && info) {
        for (IMasterBase *master : info->GetSelectedMasters())
            selected.push_back(master);
    }
    // Also the way for ordinary slides, for which nothing was collected above: their masters are
    // changed.
    return selected.empty() ? selectedMasters() : selected;
}

/// A slide in the colours of the mode: some text, the accents.
class KxVynBackGroundStylesItem : public KGalleryModelAbstractItem {
public:
    KxVynBackGroundStylesItem(KGalleryAbstractModel *model, const Mode &mode)
        : KGalleryModelAbstractItem(model)
        , m_mode(mode)
    {
        setText(KxVynBackGroundStylesGalleryCommand::tr(mode.name));
        setDetail(text());
    }
    QSize sizeHint(ViewType) const override { return KQIVStyle::dpiScaledSize(QSize(144, 108)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const auto px = [](double size) { return qRound(KQIVStyle::dpiScaled(size)); };
        // Looked up at each painting, so the preview has the colours of the slide that is selected
        // now.
        const auto slide = selection::slide();
        const IThemeAgent *theme = slide ? slide->getThemeAgent() : nullptr;
        const ThemeColorScheme *scheme = theme ? const_cast<IThemeAgent *>(theme)->colorScheme() : nullptr;
        const SchemeColorMapping mapping = mappingOf(m_mode);
        const auto color = [&](C::SchemeColor role) {
            // Without a scheme only black and white are left. In a light mode Text1 gives false ==
            // true and so black, the background false == false and so white; in a dark mode they
            // swap.
            return scheme ? Color(role).toRgb(SchemeColorInterpreter(scheme, &mapping)) : QColor(m_mode.dark == (role == C::Text1) ? Qt::white : Qt::black);
        };
        // A page of 16 to 9 with room for the name below: an unscaled item 144 wide gives 128 by
        // 72.
        const QRect page(rect.left() + px(8), rect.top() + px(6), rect.width() - px(16), (rect.width() - px(16)) * 9 / 16);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->fillRect(page, color(m_mode.background));
        const QColor ink = color(C::Text1);
        const int left = page.left() + px(10);
        QFont font = painter->font();
        font.setPointSize(15);
        painter->setFont(font);
        painter->setPen(ink);
        painter->drawText(QRect(left, page.top() + px(8), page.width() - px(20), px(28)),
            Qt::AlignLeft | Qt::AlignVCenter, QStringLiteral("Aa"));
        // Relies on the six accents following each other in the enum. Steps of 17 with squares 13
        // wide leave gaps of 4.
        for (int i = 0; i < 6; ++i)
            painter->fillRect(left + i * px(17), page.bottom() - px(16), px(13), px(8), color(C::SchemeColor(C::Accent1 + i)));
        // Undoes the font, pen and smoothing before the border and the name are drawn.
        painter->restore();
        KDrawHelper::drawBorder(painter, page, KAppSkin::instance()->colors().fieldBorder);
        KDrawHelpFunc::drawColorText(painter, QRect(rect.left(), page.bottom() + px(3), rect.width(), px(18)), Qt::AlignCenter, text(),
            KAppSkin::instance()->colors().text);
    }

private:
    // A reference, so only entries of the static table may be passed in.
    const Mode &m_mode;
};

}

KxVynBackGroundStylesGalleryCommand::KxVynBackGroundStylesGalleryCommand(QObject *host, QObject *parent)
    : KPreviewGalleryCommand(host, parent)
{
    auto *model = new KGalleryAbstractModel(KxApplication::coreApplication(), this);
    model->setColumns(2);
    // Added in the order of the table, so that the index of an item is the index of its mode.
    for (const Mode &mode : modes)
        model->addElement(new KxVynBackGroundStylesItem(model, mode));
    model->setDirty(false);
    setPreviewedSource(model);
}

void KxVynBackGroundStylesGalleryCommand::update()
{
    setEnabled(selection::mayChange());
}

QWidget *KxVynBackGroundStylesGalleryCommand::createExtendedWidget(QWidget *parent)
{
    // Marks the mode of the current page each time the gallery is built; -1 if none fits.
    dataSource()->setCurrentIndex(findDarkLightMode(selection::page().get()));
    return KxGalleryCommand::createExtendedWidget(parent);
}

// Accepts null. A page without mapping, background or background style ends the loop before the
// first comparison and gives -1, as does a look that is none of the four.
int KxVynBackGroundStylesGalleryCommand::findDarkLightMode(ISlideBase *slide)
{
    const SchemeColorMapping *mapping = slide ? slide->getEffectiveSchemeColorMapping() : nullptr;
    const VynBackground *background = slide ? slide->getEffectiveBackground() : nullptr;
    for (int i = 0; mapping && background && background->hasStyle() && i < ModeCount; ++i) {
        // Both halves are needed: the mapping tells light from dark, the fill tells 1 from 2.
        if (*mapping == mappingOf(modes[i]) && background->style().fillReference() == backgroundOf(modes[i]))
            return i;
    }
    return -1;
}

// Expects a target and a valid index, which applyDarkLightMode() has checked. What is to be known
// about the old state is gathered before the first change.
void KxVynBackGroundStylesGalleryCommand::setMode(ISlideBase *target, int mode)
{
    const std::vector<ThemeSet> sets = colorSets();
    // Searched before the target changes, and used only if that is a master.
    const auto used = std::find_if(sets.begin(), sets.end(), [=](const ThemeSet &set) { return set.isOfTemplate && set.isIn(target); });
    // Made while the old backgrounds are still in place; keepWordsSeen() at the end needs it from
    // then.
    const SlideGrounds grounds(target->getPresentation());
    target->setSchemeColorMapping(new SchemeColorMapping(mappingOf(modes[mode])));
    if (VynBackground *background = target->getBackground(1)) {
        // The page's own fill and effects are taken off so that the new style alone makes the
        // background.
        background->removeFill();
        background->removeEffects();
        ShapeStyle style;
        style.setFillReference(backgroundOf(modes[mode]));
        background->setStyle(style);
    }
    // Layouts and slides fail this cast and are changed by themselves, without touching others.
    if (auto *master = dynamic_cast<IMaster *>(target)) {
        // Layouts look like their master again.
        for (int i = 0; i < master->followLayoutCount(); ++i) {
            master->followLayout(i)->setSchemeColorMapping(nullptr);
            master->followLayout(i)->setFollowMasterBackground(1);
        }
        // Its links are to be read on the new background, too.
        if (used != sets.end())
            used->applyTo(target);
    }
    // Announced only when the mapping, the background and the layouts are all set.
    announceThemeChange(target);
    grounds.keepWordsSeen();
}

bool KxVynBackGroundStylesGalleryCommand::applyDarkLightMode(int mode)
{
    const std::vector<ISlideBase *> changed = pagesToChange();
    // False for no pages or an index such as -1 or 4; no undo step is begun then.
    if (changed.empty() || mode < 0 || mode >= ModeCount)
        return false;
    // One step for all pages, so a single undo takes the whole change back.
    changeInStep(KxApplication::coreApplication(), tr("Change dark light mode"), [&] {
        for (ISlideBase *target : changed)
            setMode(target, mode);
    });
    return true;
}
