#include "vyn/ui/dialogs/insert/places.h"

#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/player/slide_actions.h"

#include <QCoreApplication>
#include <QTreeWidget>

#include <algorithm>

using zbase::tv_stdptr;

enum Role { JumpRole = Qt::UserRole, PlaceRole };

static QString text(const char *source) { return QCoreApplication::translate("KHyperlinkWidget", source); }

QString nameOfSlide(IPresentation *presentation, int index)
{
    ISlide *slide = presentation->slides()->item(index);
    const QString title = slide ? slideTitleText(slide).simplified() : QString();
    const QString form = slide && slide->isHidden() ? QStringLiteral("(%1) %2") : QStringLiteral("%1. %2");
    return form.arg(index + 1).arg(title.isEmpty() ? text("Slide %1").arg(index + 1) : title);
}

static tv_stdptr<INamedSlideShows> showsOf(IPresentation *presentation)
{
    tv_stdptr<ISlideShowSettings> settings;
    tv_stdptr<INamedSlideShows> shows;
    if (SUCCEEDED(presentation->getSlideShowSettings(settings.put())) && settings)
        settings->GetNamedSlideShows(shows.put());
    return shows;
}

QStringList customShows(IPresentation *presentation)
{
    QStringList names;
    const auto shows = showsOf(presentation);
    int count = 0;
    if (shows)
        shows->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        tv_stdptr<INamedSlideShow> show;
        const WCHAR *name = nullptr;
        if (SUCCEEDED(shows->GetItem(i, show.put())) && SUCCEEDED(show->GetName(&name)))
            names.append(toQString(name));
    }
    return names;
}

ISlide *slideOfPlace(IPresentation *presentation, const LinkValue &value)
{
    ISlide *from = dynamic_cast<ISlide *>(selection::slide().get());
    if (!from)
        from = presentation->slides()->item(0);
    if (!from || !value.address.isEmpty())
        return nullptr;
    int count = 0, now = 0;
    presentation->slides()->getCount(&count);
    presentation->slides()->indexOf(from, &now);
    switch (value.jump) {
    case LinkValue::ToAddress: return slideOfAction(from, value.place);
    case LinkValue::ToFirstSlide: return presentation->slides()->item(0);
    case LinkValue::ToLastSlide: return presentation->slides()->item(count - 1);
    case LinkValue::ToNextSlide: return presentation->slides()->item(std::min(now + 1, count - 1));
    case LinkValue::ToPreviousSlide: return presentation->slides()->item(std::max(now - 1, 0));
    default: break;
    }
    tv_stdptr<INamedSlideShow> show;
    tv_stdptr<ISlide> first;
    int id = 0;
    const auto shows = value.jump == LinkValue::ToShow ? showsOf(presentation) : nullptr;
    if (shows && SUCCEEDED(shows->FindByName(wstr(value.show), show.put())) && show && SUCCEEDED(show->GetSlideId(0, &id)))
        presentation->slides()->getById(id, first.put());
    return first.get(); // the presentation keeps it
}

static QTreeWidgetItem *addPlace(QTreeWidgetItem *parent, const QString &name, int jump, const QString &place, bool isCurrent)
{
    auto *item = new QTreeWidgetItem(parent, { name });
    item->setData(0, JumpRole, jump);
    item->setData(0, PlaceRole, place);
    if (isCurrent)
        parent->treeWidget()->setCurrentItem(item);
    return item;
}

void fillWithPlaces(QTreeWidget *tree, IPresentation *presentation, const LinkValue &link)
{
    static const struct {
        const char *name;
        int jump;
    } jumps[] = { { QT_TRANSLATE_NOOP("KHyperlinkWidget", "First Slide"), LinkValue::ToFirstSlide },
        { QT_TRANSLATE_NOOP("KHyperlinkWidget", "Last Slide"), LinkValue::ToLastSlide },
        { QT_TRANSLATE_NOOP("KHyperlinkWidget", "Next Slide"), LinkValue::ToNextSlide },
        { QT_TRANSLATE_NOOP("KHyperlinkWidget", "Previous Slide"), LinkValue::ToPreviousSlide } };
    tree->clear();
    if (!presentation)
        return;
    QTreeWidgetItem *root = tree->invisibleRootItem();
    for (const auto &jump : jumps)
        addPlace(root, text(jump.name), jump.jump, {}, link.jump == jump.jump);
    auto *slides = new QTreeWidgetItem(root, { text("Slide Titles") });
    slides->setFlags(Qt::ItemIsEnabled);
    const int linked = link.address.isEmpty() && link.jump == LinkValue::ToAddress ? link.place.section(',', 0, 0).toInt() : 0;
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        int id = 0;
        slide->getSlideId(&id);
        addPlace(slides, nameOfSlide(presentation, i), LinkValue::ToAddress, placeOfSlide(presentation, i),
            linked && linked == (id & int(SlideNumberMask)));
    }
    slides->setExpanded(true);
    const QStringList shows = customShows(presentation);
    if (shows.isEmpty())
        return;
    auto *custom = new QTreeWidgetItem(root, { text("Custom Shows") });
    custom->setFlags(Qt::ItemIsEnabled);
    for (const QString &show : shows)
        addPlace(custom, show, LinkValue::ToShow, show, link.jump == LinkValue::ToShow && link.show == show);
    custom->setExpanded(true);
}

bool placeIn(const QTreeWidget *tree, LinkValue *value)
{
    const QTreeWidgetItem *item = tree->currentItem();
    const int jump = item ? item->data(0, JumpRole).toInt() : 0;
    if (!jump)
        return false;
    value->jump = jump;
    value->address.clear();
    value->place = jump == LinkValue::ToAddress ? item->data(0, PlaceRole).toString() : QString();
    value->show = jump == LinkValue::ToShow ? item->data(0, PlaceRole).toString() : QString();
    return true;
}
