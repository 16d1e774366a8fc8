// Ready-made animations for slides: a list in the ribbon that can also stay open as a pane.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "vyn/animation/presets/animation_schemes.h"
#include "vyn/animation/presets/recently_used.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/animations/schemes.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>

namespace {

/// The liveliest come last.
constexpr struct {
    const char *name;
    // Both ends belong to the group, and the groups follow one another without a gap: 1 to 13, 14
    // to 22, then 23 to AnimationSchemeCount, which is thus itself a valid scheme number.
    int first, last;
} kGroups[] = {
    { QT_TRANSLATE_NOOP("AnimationScheme", "Subtle"), 1, 13 },
    { QT_TRANSLATE_NOOP("AnimationScheme", "Moderate"), 14, 22 },
    { QT_TRANSLATE_NOOP("AnimationScheme", "Exciting"), 23, AnimationSchemeCount },
};
void playChange()
{
    // The presentation stays null when previews are off, so one test below covers both that case
    // and having nothing open.
    KVPresentation *presentation =
        transitions::isPreviewed() ? KVApplication::getInstance()->activePresentation() : nullptr;
    if (presentation)
        presentation->runSlidePreview();
}

class SchemeItem : public KGalleryModelAbstractItem {
public:
    // The name and the tip are looked up once, when the item is made, so the item never changes
    // scheme afterwards; refill() builds new items instead.
    SchemeItem(KGalleryAbstractModel *model, int scheme)
        : KGalleryModelAbstractItem(model)
        , scheme(scheme)
    {
        setText(animationSchemeName(scheme));
        setDetail(animationSchemeTip(scheme));
    }
    QSize sizeHint(ViewType) const override { return { px(230), px(26) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        KDrawHelpFunc::drawColorText(painter, rect.adjusted(px(12), 0, -px(4), 0), Qt::AlignLeft | Qt::AlignVCenter,
            text(), KAppSkin::instance()->colors().text);
    }

    // The number of the scheme, not its place in the list: headers and recent entries shift the
    // places.
    const int scheme;
};

class KxVynAnimationSchemesCommand : public KxGalleryCommand {
public:
    KxVynAnimationSchemesCommand(QObject *host, QObject *parent)
        : KxGalleryCommand(host, parent)
    {
        auto *model = new KGalleryAbstractModel(KxApplication::coreApplication(), this);
        model->setColumns(1);
        setDataSource(model);
        refill();
    }
    void update() override
    {
        setEnabled(transitions::isTransitionEditable());
        // Recognising is dear, so only after changes.
        const KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // The slide's address is only compared, never followed. Another slide or a new change
        // count makes the pair differ and starts a new search.
        const std::pair<const void *, int> state { selection::slide().get(),
            presentation ? presentation->changeCount() : 0 };
        if (state == m_shown)
            return;
        m_shown = state;
        const int scheme = animations::selectedScheme();
        // Stays -1 when no entry has the scheme, and then no entry is marked. The loop runs to the
        // end on purpose: a recently used scheme is listed twice, and the later entry, the one in
        // its group, wins.
        int marked = -1;
        for (int i = 0; i < dataSource()->count(); ++i) {
            const auto *item = dynamic_cast<SchemeItem *>(dataSource()->element(i));
            if (item && item->scheme == scheme)
                marked = i;
        }
        dataSource()->setCurrentIndex(marked);
    }
    void beforePopup() override
    {
        // Schemes applied since the last opening get into the recent part here, before the base
        // class goes on with the popup.
        refill();
        KxGalleryCommand::beforePopup();
    }

protected:
    void onIndexClicked(int index) override
    {
        // Elements that are no SchemeItem, such as headers, give null here and are ignored.
        const auto *item = dynamic_cast<SchemeItem *>(dataSource()->element(index));
        // Anything but S_OK ends here, so a scheme that was not applied is neither remembered nor
        // played.
        if (!item || animations::applyScheme(item->scheme) != S_OK)
            return;
        RecentlyUsedStore::instance().addRecentScheme(item->scheme);
        playChange();
    }

private:
    // Rebuilds the whole list in a fixed order: scheme 0, the recent ones under their header if
    // there are any, then the groups. update() relies on the groups coming after the recent ones.
    void refill()
    {
        KGalleryAbstractModel *model = dataSource();
        model->clear();
        // Scheme 0 belongs to no group, as those start at 1, so it gets its own entry at the top.
        model->addElement(new SchemeItem(model, 0));
        const QVector<int> recent = RecentlyUsedStore::instance().recentSchemes();
        if (!recent.isEmpty())
            model->addHeader(QCoreApplication::translate("AnimationScheme", "Recently Used"));
        for (const int scheme : recent)
            model->addElement(new SchemeItem(model, scheme));
        for (const auto &group : kGroups) {
            model->addHeader(QCoreApplication::translate("AnimationScheme", group.name));
            // The end is included: the first group yields 13 entries, 1 to 13.
            for (int scheme = group.first; scheme <= group.last; ++scheme)
                model->addElement(new SchemeItem(model, scheme));
        }
        model->setDirty(false);
        // Forgets what was marked, as the old places mean nothing in the new list; the next
        // update() searches again. Only without a slide and with a change count of 0 does the
        // state equal this empty one, and then update() leaves the mark alone.
        m_shown = {};
    }
    std::pair<const void *, int> m_shown {};
};

/// Hands on what the selected slides have.
template <HRESULT (*Apply)(), bool ToMaster> class KxVynSpreadSchemeCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        // Only the ToMaster form depends on the presentation for being visible; the other is shown
        // even without one.
        IPresentation *presentation = selection::presentation();
        setEnabled(transitions::isTransitionEditable());
        // With one design it would be the same as for all slides.
        setVisible(!ToMaster || (presentation && presentation->designs()->masterItem(1)));
    }
    void onTriggered() override
    {
        if (Apply() == S_OK)
            playChange();
    }
};

const KCommandRegistration<KxVynAnimationSchemesCommand, KxMainWindow> schemes(u"KxVynAnimationSchemesCommand");
// Both buttons come from one template and differ in the function they call and in whether they can
// be hidden.
const KCommandRegistration<KxVynSpreadSchemeCommand<animations::applySchemeToMaster, true>, KxMainWindow> toMaster(
    u"KxVynSchemeToMasterCommand");
const KCommandRegistration<KxVynSpreadSchemeCommand<animations::applySchemeToAll, false>, KxMainWindow> toAll(
    u"KxVynSchemeToAllCommand");

}
