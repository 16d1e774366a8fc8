/*
 * Shows the layouts of a presentation as pictures, in one gallery together with presets and
 * people's own slides, and applies a layout or inserts a slide on a click. The commands own a
 * model that lists the entries, and the entries paint their pictures when they are drawn. Each
 * update of a command lets the model compare the document with what it listed, so that an open
 * gallery keeps up. An entry has a layout, or a template with a name, or neither and is then a
 * preset; drawing and clicking both rely on this.
 */
#include "vyn/ui/galleries/design/layout_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/layer/input.h"
#include "core/runtime/downloads.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/application.h"
#include "vyn/application/services/options.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/layout_thumbnails.h"
#include "vyn/model/layouts/preset_layouts.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/layout_commands.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/ui/galleries/design/entry_menu.h"
#include "vyn/ui/galleries/design/preset_pictures.h"
#include "vyn/ui/galleries/design/slide_pictures.h"

#include <QPainter>

/// Files name their designs and layouts in the language that they were made in.
static QString inOwnLanguage(const QString &name)
{
    // The name itself is the key: without a translation Qt returns it unchanged, so names that
    // people made up appear as they are.
    return QCoreApplication::translate("Designs", name.toUtf8().constData());
}

namespace {

const KCommandRegistration<KxGallerySlideLayoutCommand, KxMainWindow> layouts(u"KxGallerySlideLayoutCommand");
const KCommandRegistration<KxGallerySlideLayoutCommandEx, KxMainWindow> layoutsEx(u"KxGallerySlideLayoutCommandEx");
const KCommandRegistration<KxVynNewSlidesGalleryCommandOversea, KxMainWindow> newSlidesOversea(
    u"KxVynNewSlidesGalleryCommandOversea");

/// Whether the pane of layouts opens beside a new slide.
class KxLayoutsWhenInsertingCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        // Stays 0 when there are no options, so the box is then unchecked as well as disabled.
        BOOL shows = 0;
        setEnabled(options());
        if (options())
            options()->get_ShowLayoutTaskpaneWhenInsertSlide(&shows);
        setCheckState(shows ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        BOOL shows = 0;
        // The stored option is read again and reversed, whatever the box shows. If it can't be
        // read, nothing is written.
        if (options() && SUCCEEDED(options()->get_ShowLayoutTaskpaneWhenInsertSlide(&shows)))
            options()->put_ShowLayoutTaskpaneWhenInsertSlide(!shows);
    }

private:
    static KVOptions *options()
    {
        const KVApplication *program = KVApplication::getInstance();
        return program ? program->options() : nullptr;
    }
};
const KCommandRegistration<KxLayoutsWhenInsertingCommand, KxMainWindow> whenInserting(u"KxLayoutsWhenInsertingCommand");

/// In the menu of new slides, as long as there is a service.
class KxMatchingSlidesCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        // An empty address for the service hides the command; a missing selection or a document
        // that may not be changed only disables it.
        setVisible(!KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("slides")).isEmpty());
        setEnabled(!selection::slides().empty() && selection::mayChange());
    }
    void onTriggered() override
    {
        if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation())
            KTemplateStore::instance()->askForMatches(presentation);
    }
};
const KCommandRegistration<KxMatchingSlidesCommand, KxMainWindow> matchingSlides(u"KxMatchingSlidesCommand");

}

// Without a view or a page the answer is no. The gallery and the command for masters use opposite
// answers, so one of them is visible at a time.
static bool showsMasters()
{
    IKVynView *view = selection::view();
    IKVynViewPage *page = view ? view->GetViewPage() : nullptr;
    return page && page->GetViewType() == ViewType::SlideMaster;
}

namespace {

/// In the place of the gallery while masters are shown.
class KxSlideLayoutCommand : public KxLegacyTriggerCommand {
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    void update() override
    {
        KxLegacyTriggerCommand::update();
        // Comes after the inherited update, so that this decides last about visibility.
        setVisible(showsMasters());
    }
};
const KCommandRegistration<KxSlideLayoutCommand, KxMainWindow> ofMasters(u"KxSlideLayoutCommand");

}

KLayoutoutThumbnailItem::KLayoutoutThumbnailItem(KLayoutThumbnailModel *model, ISlideBase *layout, const KThumbnailInfo &info)
    : KGalleryModelAbstractItem(model)
    , m_layout(layout)
{
    // The untranslated name is kept because the picture and the insertion of a preset are looked
    // up by it, not by the title shown.
    if (info.bPresetLayout)
        m_presetName = info.name;
    const QString name = info.bPresetLayout ? KPresetCustomLayoutHelper::title(info.name) : inOwnLanguage(info.name);
    setText(QString(name).remove(QLatin1Char('\n')));
    setDetail(text());
    constexpr EntryCommand apply { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &Selected Slides"), "ApplySelectSlides" },
        reapply { QT_TRANSLATE_NOOP("GalleryEntry", "Reapply &Layout"), "ReapplyLayout" },
        insert { QT_TRANSLATE_NOOP("GalleryEntry", "Insert &New Slide"), "InsertNewSlide" };
    // Presets are not in the document yet and have no number to give to the commands of a menu.
    if (!layout)
        return;
    // Reapplying is offered only on the marked entry, the layout that the selection already has.
    if (info.bSelect)
        addEntryMenu(this, numberOfLayout(layout), { apply, reapply, insert });
    else
        addEntryMenu(this, numberOfLayout(layout), { apply, insert });
}

// The layout stays null, and the template's name marks the kind of entry: with an empty name it
// would be drawn and inserted as a preset.
KLayoutoutThumbnailItem::KLayoutoutThumbnailItem(KLayoutThumbnailModel *model, const SlideTemplate &slide)
    : KGalleryModelAbstractItem(model)
    , m_layout(nullptr)
    , m_template(slide)
{
    setText(slide.name);
    setDetail(slide.name);
}

/// Wide enough for the names of all usual layouts.
constexpr int NameWidth = 140;

QSize KLayoutoutThumbnailItem::sizeHint(ViewType) const
{
    const QSize picture = pictureSize(px(NameWidth));
    // Leaves 6 on each side of the picture. With a name, the 32 are 6 above, 2 between, 18 for the
    // text and 6 below; drawContent uses the same measures.
    return { picture.width() + px(12), picture.height() + px(isCompact() ? 12 : 32) };
}

void KLayoutoutThumbnailItem::drawContent(QPainter *painter, const QRect &rect, ViewType)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    const QSize size = pictureSize(px(NameWidth));
    const QRect place(rect.left() + (rect.width() - size.width()) / 2, rect.top() + px(6), size.width(), size.height());
    const double ratio = painter->device()->devicePixelRatioF();
    if (m_layout) {
        // The picture is kept in pixels of the device: 200 wide at a ratio of 1.5 makes 300. It is
        // painted again only when that size changes, as on another screen.
        const QSize pixels = size * ratio;
        if (m_picture.size() != pixels)
            m_picture = layoutPicture(m_layout, pixels);
        painter->drawImage(place, m_picture);
    } else {
        const QPixmap slide = m_template.name.isEmpty() ? PresetPictures::instance()->pictureOf(m_presetName)
                                                        : KTemplateStore::instance()->pictureOf(m_template);
        painter->fillRect(place, Qt::white);
        // Keeps the proportions and centres the slide on white: 400 by 300 in a place of 160 by 90
        // becomes 120 by 90, with 20 free on each side.
        QRect picture(QPoint(), slide.size().scaled(size, Qt::KeepAspectRatio));
        picture.moveCenter(place.center());
        if (!slide.isNull()) // it may still be on its way
            painter->drawPixmap(picture, slide.scaled(picture.size() * ratio, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    KDrawHelper::drawBorder(painter, place, c.fieldBorder);
    if (isCompact())
        return;
    const QRect line(rect.left() + px(2), place.bottom() + px(3), rect.width() - px(4), px(18));
    KDrawHelpFunc::drawColorText(painter, line, Qt::AlignCenter, painter->fontMetrics().elidedText(text(), Qt::ElideRight, line.width()), c.text);
}

KLayoutThumbnailModel::KLayoutThumbnailModel(QObject *parent, Kind kind)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    , m_kind(kind)
{
    setColumns(3);
    if (kind == WithPresets) {
        // A change in the store alters the list, so an open gallery is rebuilt at once and a
        // closed one is only marked as out of date.
        connect(KTemplateStore::instance(), &KTemplateStore::changed, this, [this] {
            setDirty();
            if (m_isShown) {
                fetchItems();
                changed();
            }
        });
        // New pictures leave the entries as they are, so announcing a change is enough.
        connect(PresetPictures::instance(), &PresetPictures::painted, this, &KGalleryAbstractModel::changed);
    }
}

/// What the entries and the mark depend on.
static QVector<const void *> subject()
{
    QVector<const void *> all;
    IPresentation *presentation = selection::presentation();
    all.append(commonLayout());
    // Stops at the first missing master. One master with two layouts gives four pointers: the
    // common layout, the master and its layouts. Adding, removing or reordering shows up in the
    // comparison, a new name does not.
    for (int i = 0; IMaster *master = presentation ? presentation->designs()->masterItem(i) : nullptr; ++i) {
        all.append(master);
        for (int j = 0; j < master->followLayoutCount(); ++j)
            all.append(master->followLayout(j));
    }
    return all;
}

void KLayoutThumbnailModel::follow()
{
    // Runs with each update of the command, so it must stop early when nothing changed. A hidden
    // gallery is left alone, since hiding already marked it as out of date.
    if (!m_isShown || subject() == m_subject)
        return;
    setDirty();
    fetchItems();
    changed();
}

bool KLayoutThumbnailModel::prepareItems()
{
    clear();
    // Noted before the early return, so that without a presentation follow() doesn't rebuild the
    // list again and again.
    m_subject = subject();
    IPresentation *presentation = selection::presentation();
    if (!presentation)
        return false;
    // The design of the slide that a new one would follow comes first.
    const int before = getNewSlideInsertPos();
    // Pictures are painted when they are seen: here only the order of the layouts is noted.
    QVector<ISlideBase *> pages;
    // The last argument is the slide before the insertion point: for position 3 it is the slide
    // with index 2, and for position 0 there is none.
    KSlideLayoutHelp layouts(
        presentation,
        [&pages](ISlideBase *page, const QSize &) {
            pages.append(page);
            return QImage();
        },
        before > 0 ? presentation->slides()->item(before - 1) : nullptr);
    layouts.loadMasterLayout();
    if (m_kind == WithPresets)
        layouts.loadPresetCustomLayout(0, 0);
    int marked = -1, page = 0;
    for (const KThumbnailGroup &group : layouts.groups()) {
        // The compact gallery has gaps instead of headings, and none before its first group.
        if (m_kind != Compact)
            addHeader(group.bPresetLayout ? QObject::tr("Preset Layouts") : group.name.isEmpty() ? QObject::tr("Layouts") : inOwnLanguage(group.name));
        else if (count())
            addSpacing();
        for (KThumbnailInfo info : group.items) {
            // Presets don't advance the counter, so the pages must have been noted in the order in
            // which the groups list their layouts. Past the end, value() gives null.
            ISlideBase *layout = info.bPresetLayout ? nullptr : pages.value(page++);
            info.bSelect = layout && layout == commonLayout();
            // Read before the entry is added, so the count is the index that it will get.
            if (info.bSelect)
                marked = count();
            addElement(new KLayoutoutThumbnailItem(this, layout, info));
        }
    }
    const QVector<SlideTemplate> slidesOfPeople =
        m_kind == WithPresets ? KTemplateStore::instance()->slides() : QVector<SlideTemplate>();
    if (!slidesOfPeople.isEmpty())
        addHeader(QObject::tr("My Slides"));
    for (const SlideTemplate &slide : slidesOfPeople)
        addElement(new KLayoutoutThumbnailItem(this, slide));
    // Stays -1, with nothing marked, when no listed layout is common to the selection.
    setCurrentIndex(marked);
    return true;
}

void KLayoutThumbnailModel::on_galleryView_show()
{
    m_isShown = true;
    if (m_kind != WithPresets)
        return;
    // Whatever these two announce later reaches the open gallery through the connections made in
    // the constructor.
    PresetPictures::instance()->followDesign();
    KTemplateStore::instance()->askService();
}

void KLayoutThumbnailModel::on_galleryView_hide()
{
    m_isShown = false;
    // The next showing sees the layouts as they are then.
    setDirty();
}

KxGallerySlideLayoutCommand::KxGallerySlideLayoutCommand(
    QObject *host, QObject *parent, KLayoutThumbnailModel::Kind kind)
    : KxGalleryCommand(host, parent)
{
    setDataSource(new KLayoutThumbnailModel(this, kind));
}

void KxGallerySlideLayoutCommand::update()
{
    IKVynView *view = selection::view();
    setVisible(!showsMasters());
    // Also disabled without a view, on notes pages and when no slide is selected.
    setEnabled(!isDisableByIdMso() && selection::mayChange() && view && view->GetKind() != NotesPageView && !selection::slides().empty());
    // The cast holds because the constructor sets this kind of model as the data source.
    static_cast<KLayoutThumbnailModel *>(dataSource())->follow();
}

QWidget *KxGallerySlideLayoutCommand::createExtendedWidget(QWidget *parent)
{
    // follow() does nothing while the gallery is hidden, so a new widget must not start from an
    // old list.
    dataSource()->setDirty();
    return KxGalleryCommand::createExtendedWidget(parent);
}

void KxGallerySlideLayoutCommand::onIndexClicked(int index)
{
    // Gives null for elements that are not entries of this kind, and the click then does nothing.
    const auto *item = dynamic_cast<KLayoutoutThumbnailItem *>(dataSource()->element(index));
    if (item && numberOfLayout(item->layout()) >= 0) // while the gallery is open, scripts may take layouts away
        applyLayout(item->layout());
}

void KxGallerySlideLayoutCommand::applyLayout(ISlideBase *layout)
{
    applyLayoutToSelection(dynamic_cast<ISlideLayout *>(layout));
}

void KxVynNewSlidesGalleryCommandOversea::applyLayout(ISlideBase *layout)
{
    insertNewSlide(layout);
}

KxVynNewSlidesGalleryCommandOversea::KxVynNewSlidesGalleryCommandOversea(QObject *host, QObject *parent)
    : KxGallerySlideLayoutCommand(host, parent, KLayoutThumbnailModel::WithPresets)
{
}

void KxVynNewSlidesGalleryCommandOversea::onIndexClicked(int index)
{
    const auto *item = dynamic_cast<KLayoutoutThumbnailItem *>(dataSource()->element(index));
    // The name is tested first because templates have no layout either, and would otherwise be
    // inserted as presets with an empty name. Real layouts go on to the inherited check that they
    // still exist.
    if (item && !item->slideTemplate().name.isEmpty())
        KTemplateStore::instance()->insert(item->slideTemplate());
    else if (item && !item->layout())
        insertPresetSlide(item->presetName());
    else
        KxGallerySlideLayoutCommand::onIndexClicked(index);
}
