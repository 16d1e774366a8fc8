/*
 * Fills the lists from which people choose a design, carries out the choice and saves a design as
 * a template. KxVynDesignModel makes the entries from the masters of the active presentation and
 * from the template pool, and the commands learn by a cast what kind of entry an index stands for.
 * Pictures of used designs are made when first drawn and kept in the model; those of template
 * files follow after the list was filled, one for each turn of the event loop. A list can outlive
 * the masters that it shows, so exists() is asked before a kept master is followed.
 */
#include "vyn/ui/galleries/design/design_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/preview.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/base/outside_name.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/dirs.h"
#include "core/runtime/downloads.h"
#include "core/runtime/name_list.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/gallery_reading.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/gate/gate.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/ui/galleries/design/entry_menu.h"
#include "vyn/ui/galleries/design/slide_pictures.h"
#include "vyn/view/images/design_cache.h"

#include <QApplication>
#include <QDateTime>
#include <QDir>
#include <QPainter>
#include <QSet>

using zbase::tv_stdptr;

namespace {

const KCommandRegistration<KxVynDesignCommand, KxMainWindow> designs(u"KxVynDesignCommand");
const KCommandRegistration<KxVynSaveDesignCommand, KxMainWindow> saving(u"KxVynSaveDesignCommand");
const KCommandRegistration<KxNewFromTemplateCommand, KxMainWindow> newFromTemplate(u"KxNewFromTemplateCommand");

// Widths of a picture before px(). Its box is 4/7 as high: 84 gives 48, 170 gives 97.
constexpr int Usual = 84, Large = 170;

/// Of a list that stays open.
class LargePreviewsCommand : public KTriggerCommand {
public:
    LargePreviewsCommand(KxVynDesignModel *model, QObject *host, QObject *parent)
        : KTriggerCommand(host, parent)
        , m_model(model)
    {
        setText(KxVynDesignCommand::tr("Show &Large Previews"));
        // Sets visibility and check mark at once, before anybody sees the entry.
        update();
    }
    void update() override
    {
        // With columns the model says false for large previews whatever was chosen, so a switch
        // there would seem dead.
        setVisible(!m_model->columns());
        setCheckedHint(m_model->showsLargePreviews());
    }
    void onTriggered() override { m_model->showLargePreviews(!m_model->showsLargePreviews()); }

private:
    KxVynDesignModel *const m_model;
};

// Base of all entries: it reckons size and place and draws the frame, while the derived ones bring
// name and picture. It casts its model to KxVynDesignModel unchecked, so no other kind of model
// may hold it.
class KxVynDesignItem : public KGalleryModelAbstractItem {
public:
    /// number: as in KVDesignTemplatePool
    KxVynDesignItem(KGalleryAbstractModel *model, const QString &name, int number)
        : KGalleryModelAbstractItem(model)
    {
        setText(name);
        setDetail(name);
        setHSpace(px(4));
        setVSpace(px(4));
        // A negative number means an entry without a menu: the blank one, the link to more, and
        // templates that begin a new presentation.
        if (number < 0)
            return;
        // The number goes along so that the menu's commands know which design is meant. The texts
        // are only marked for translation here, in the context GalleryEntry.
        KListCommand *menu = addEntryMenu(this, number,
                { { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &Master"), "DesignApplyMaster" },
                    { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &All Slides"), "DesignApplyAll" },
                    { QT_TRANSLATE_NOOP("GalleryEntry", "Apply to &Selected Slides"), "DesignApplySelect" },
                    { QT_TRANSLATE_NOOP("GalleryEntry", "Replace &All Designs"), "DesignReplaceAll" },
                    { QT_TRANSLATE_NOOP("GalleryEntry", "Replace &Selected Designs"), "DesignReplaceSelect" },
                    { QT_TRANSLATE_NOOP("GalleryEntry", "Add &Design"), "AddDesign" } });
        menu->addMark(KAbstractListCommand::Separator);
        menu->addSubCommand(new LargePreviewsCommand(static_cast<KxVynDesignModel *>(model), menu->host(), menu));
    }
    // The 8 is the spacing of 4 on both sides. A usual entry asks for 92 by 56, a large one for
    // 178 by 125, of which 20 are for the name.
    QSize sizeHint(ViewType) const override { return { px(width() + 8), px(width() * 4 / 7 + 8 + nameHeight()) }; }

protected:
    // Asked anew each time, so entries that exist already change their size when people switch.
    bool isLarge() const { return static_cast<KxVynDesignModel *>(model())->showsLargePreviews(); }
    int width() const { return isLarge() ? Large : Usual; }
    /// Small ones tell their names when the pointer rests on them.
    int nameHeight() const { return isLarge() ? 20 : 0; }
    QRect placeIn(const QRect &rect) const
    {
        // Fits the shape of the slides into the box and centres it above the name. Slides of 4:3
        // get 64 by 48 in the usual box of 84 by 48.
        QRect place(QPoint(), pictureSize(px(width())).scaled(px(width()), px(width() * 4 / 7), Qt::KeepAspectRatio));
        place.moveCenter(rect.adjusted(0, 0, 0, -px(nameHeight())).center());
        return place;
    }
    /// Of its title slide.
    void addPicture(KDesignsCache &pictures, IMaster *design, const QString &name, int key) const
    {
        // The first layout stands for the design, or the master itself when it has no layouts. A
        // null design leads to an empty image.
        ISlideBase *shown = design && design->followLayoutCount() ? static_cast<ISlideBase *>(design->followLayout(0)) : design;
        pictures.addPicture(name, key, shown ? designSample(shown, pictureSize(px(width())) * qApp->devicePixelRatio()) : QImage());
    }
    void drawPicture(QPainter *painter, const QRect &rect, const KDesignsCache &pictures, const QString &name, int key) const
    {
        const QRect place = placeIn(rect);
        // White lies below the picture, so an entry whose picture isn't made yet looks like an
        // empty page.
        painter->fillRect(place, Qt::white);
        zpt::PainterExt picture(painter);
        pictures.DrawPicture(&picture, name, key, place, true);
        KDrawHelper::drawBorder(painter, place, KAppSkin::instance()->colors().line);
        if (isLarge())
            KDrawHelpFunc::drawColorText(painter, QRect(place.left(), place.bottom() + px(2), place.width(), px(nameHeight())), Qt::AlignCenter, text(), KAppSkin::instance()->colors().text);
    }
};

class KxVynUsingDesignItem : public KxVynDesignItem {
public:
    // The position goes into the upper bits of the number: the third master has 2 << 16 |
    // UsedHere.
    KxVynUsingDesignItem(KxVynDesignModel *model, IMaster *master, int position)
        : KxVynDesignItem(model, designName(master), position << 16 | KVDesignTemplatePool::UsedHere)
        , master(master)
        , number(position)
    {
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        KDesignsCache &pictures = static_cast<KxVynDesignModel *>(model())->pictures();
        // The width takes the lower eight bits, as 84 and 170 are both below 256: position 1 has
        // the keys 340 and 426. The position keeps designs of the same name apart.
        const int key = number << 8 | width(); // large ones have pictures of their own
        // A picture that was made earlier is still drawn after its master went; a new one is made
        // only while the master exists.
        if (!pictures.hasDesign(text(), key) && exists())
            addPicture(pictures, master, text(), key);
        drawPicture(painter, rect, pictures, text(), key);
    }
    /// A list that stays open learns a little later that a design or its presentation is gone.
    bool exists() const { return KxVynDesignModel::masters().contains(master); }
    // May point to a master that is gone: ask exists() before following it, as usedAt() does.
    IMaster *const master;
    const int number;
};

// Neither usedAt() nor templateAt() gives anything for it, which is how callers of a list with
// used designs and a blank one can tell it.
class BlankItem : public KxVynDesignItem {
public:
    explicit BlankItem(KGalleryAbstractModel *model)
        : KxVynDesignItem(model, KxVynDesignCommand::tr("Use Blank Template"), -1)
    {
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QRect place = placeIn(rect);
        painter->fillRect(place, Qt::white);
        KDrawHelper::drawBorder(painter, place, KAppSkin::instance()->colors().line);
        // A fixed grey, since the page below is white in every skin.
        KDrawHelpFunc::drawColorText(painter, place, Qt::AlignCenter | Qt::TextWordWrap, text(), QColor(0x60, 0x60, 0x60));
    }
};

/// Leads to the pages where people find other ones.
class KxVynMoreDesignItem : public KxVynDesignItem {
public:
    KxVynMoreDesignItem(KGalleryAbstractModel *model, const QUrl &address)
        : KxVynDesignItem(model, KxVynDesignCommand::tr("More"), -1)
        , address(address)
    {
        // Replaces the detail that the base class took from the name.
        setDetail(KxVynDesignCommand::tr("Online Templates"));
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        const QRect place = placeIn(rect);
        KDrawHelper::drawBorder(painter, place, colors.line);
        KDrawHelpFunc::drawColorText(painter, place, Qt::AlignCenter, text(), colors.text);
    }
    const QUrl address;
};

/// The template's own first layout; a plain page until it was read.
class TemplateItem : public KxVynDesignItem {
public:
    // The key holds path and time of the last change, so a replaced file gets a new picture
    // instead of the one kept for the old contents.
    TemplateItem(KGalleryAbstractModel *model, KVDesignTemplate *source, int number)
        : KxVynDesignItem(model, source->name(), number)
        , source(source)
        , m_key(source->path() + QLatin1Char('|') + QString::number(QFileInfo(source->path()).lastModified().toMSecsSinceEpoch()))
    {
    }
    /// False when there is one.
    bool paintPicture()
    {
        if (templatePictures().hasDesign(m_key, width()))
            return false;
        // Here the file is read. The picture is an image of its own, so the design can be released
        // right after it.
        addPicture(templatePictures(), source->design(), m_key, width());
        source->release();
        // It may stand among the last used ones, too.
        for (int i = 0; i < model()->count(); ++i) {
            // Compares paths, not entries, and so reaches this entry as well as its double under
            // another heading.
            auto *other = dynamic_cast<TemplateItem *>(model()->element(i));
            if (other && other->source->path() == source->path())
                other->statusChanged();
        }
        return true;
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // Reads no file: drawing has to be quick, and paintNext() brings the picture later.
        drawPicture(painter, rect, templatePictures(), m_key, width());
    }
    KVDesignTemplate *const source;

private:
    const QString m_key; ///< another one after the file was replaced
};

}

KxVynDesignModel::KxVynDesignModel(QObject *parent, Offer offer)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    , m_offer(offer)
{
    // Five columns make it a drop-down. A pane or page that stays open sets 0, and then the width
    // decides.
    setColumns(5);
    // Each start paints one picture at most; paintNext() starts it again while there is more to
    // do.
    m_painting.setSingleShot(true);
    connect(&m_painting, &QTimer::timeout, this, &KxVynDesignModel::paintNext);
}

void KxVynDesignModel::showLargePreviews(bool large)
{
    m_isLarge = large;
    // The entries stay and only change their size. Templates may have no picture of this width
    // yet, so the timer has to run again.
    changed();
    m_painting.start(0);
}

void KxVynDesignModel::paintNext()
{
    // Begins at the first entry in each turn, because the list may have been made anew since the
    // last one. Entries that have their picture are passed over.
    for (int i = 0; i < count(); ++i) {
        auto *item = dynamic_cast<TemplateItem *>(element(i));
        bool isNew = false;
        // isNew stays false when the callback doesn't run or the picture was there already; then
        // the next entry gets its turn. After one new picture the event loop runs first, so people
        // can go on working between two files. A pass without a new one ends the painting.
        if (item && readForGallery(item->source->path(), [&] { isNew = item->paintPicture(); }) && isNew)
            return m_painting.start(0);
    }
}

QVector<IMaster *> KxVynDesignModel::masters()
{
    QVector<IMaster *> all;
    IPresentation *presentation = selection::presentation();
    int count = 0;
    // Without a presentation the count stays 0 and the list empty.
    if (presentation)
        presentation->designs()->getCount(&count);
    for (int i = 0; i < count; ++i)
        all.append(presentation->designs()->masterItem(i));
    return all;
}

IMaster *KxVynDesignModel::usedAt(int index) const
{
    // Headers and other kinds of entries give null by the cast.
    const auto *item = dynamic_cast<KxVynUsingDesignItem *>(element(index));
    return item && item->exists() ? item->master : nullptr;
}

KVDesignTemplate *KxVynDesignModel::templateAt(int index) const
{
    const auto *item = dynamic_cast<TemplateItem *>(element(index));
    return item ? item->source : nullptr;
}

bool KxVynDesignModel::prepareItems()
{
    clear();
    // The keys are made from positions, which may stand for other masters now, so no old picture
    // may stay.
    m_pictures = {};
    const QVector<IMaster *> used = m_offer == Templates ? QVector<IMaster *>() : masters();
    // With no masters there is nothing to offer beside a presentation; new presentations need
    // none.
    if (used.isEmpty() && m_offer != Templates)
        return false;
    if (m_offer == All)
        addHeader(KxVynDesignCommand::tr("Used in This Presentation"));
    if (m_offer == UsedAndBlank) {
        // The last master comes first, but keeps its own position: of three, the numbers run 2, 1,
        // 0, then comes the blank one.
        for (int i = used.size() - 1; i >= 0; --i)
            addElement(new KxVynUsingDesignItem(this, used[i], i));
        addElement(new BlankItem(this));
        return true;
    }
    for (int i = 0; i < used.size(); ++i)
        addElement(new KxVynUsingDesignItem(this, used[i], i));
    KVDesignTemplatePool &pool = KVDesignTemplatePool::instance();
    QSet<KVDesignTemplate *> offered; // each of them once
    const auto add = [&](const QString &title, KVDesignTemplatePool::Category category, const std::vector<KVDesignTemplate *> &templates) {
        if (!templates.empty())
            addHeader(title);
        for (size_t i = 0; i < templates.size(); ++i) {
            // The number counts places in the pool's own list, so a template that is left out
            // still counts: the one after it mustn't move up.
            if (!offered.contains(templates[i]))
                addElement(new TemplateItem(this, templates[i], m_offer == Templates ? -1 : int(i) << 16 | category));
            offered.insert(templates[i]);
        }
    };
    // Beside a presentation, the last used one is among those that it has.
    if (m_offer == Templates)
        add(KxVynDesignCommand::tr("Recently Used"), KVDesignTemplatePool::Recent, pool.recent());
    add(KxVynDesignCommand::tr("Available for Use"), KVDesignTemplatePool::Available, pool.available());
    const QUrl online = QUrl(KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("templates")));
    // The address comes from settings; anything but a web address gives no entry.
    if (m_offer == All && (online.scheme() == QLatin1String("https") || online.scheme() == QLatin1String("http")))
        addElement(new KxVynMoreDesignItem(this, online));
    // Runs after this method has returned, so the list can be seen before the first file is read.
    m_painting.start(0);
    return true;
}

KxVynDesignCommand::KxVynDesignCommand(QObject *host, QObject *parent)
    : KPreviewGalleryCommand(host, parent)
{
    setPreviewedSource(new KxVynDesignModel(this));
}

void KxVynDesignCommand::update()
{
    const QVector<IMaster *> masters = KxVynDesignModel::masters();
    setEnabled(!masters.isEmpty() && selection::mayChange() && takesDesigns());
    // Filling the list again would delete the entry that people are just trying.
    if (isInPreview())
        return;
    // Another presentation, masters that came and went, that have another theme or size, or that people were editing.
    const auto shown = selection::slide();
    // The first element tells whether a master is being shown: on entering or leaving that view
    // the lists differ, and the pictures are made anew.
    QVector<const void *> subject { shown && shown->isMasterKind() ? this : nullptr };
    for (IMaster *master : masters) {
        // Let go at the end of each turn; what stays in the list is an address to compare.
        tv_stdptr<ITheme> theme;
        master->getTheme(theme.put());
        subject << master << theme.get();
    }
    const QSizeF size = masters.isEmpty() ? QSizeF() : slideSize(masters.front()->getPresentation());
    if (subject != m_subject || size != m_size) {
        m_subject = subject;
        m_size = size;
        refill();
    }
    const std::vector<ISlideBase *> current = selectedMasters();
    int marked = -1;
    // Marks an entry only when the selected slides share one master; otherwise -1 takes the mark
    // away. Comparing addresses needs no exists().
    for (int i = 0; i < dataSource()->count() && current.size() == 1; ++i) {
        const auto *item = dynamic_cast<KxVynUsingDesignItem *>(dataSource()->element(i));
        if (item && static_cast<ISlideBase *>(item->master) == current.front())
            marked = i;
    }
    dataSource()->setCurrentIndex(marked);
}

void KxVynDesignCommand::refill()
{
    // The list is marked as outdated before it is fetched, and the views hear of it last, when the
    // new entries are there.
    dataSource()->setDirty();
    dataSource()->fetchItems();
    dataSource()->changed();
}

void KxVynDesignCommand::beforePopup()
{
    // Template files come and go.
    refill();
    // After refill(), since the mark is an index into the new list.
    update();
    KPreviewGalleryCommand::beforePopup();
}

bool KxVynDesignCommand::prepare(int index)
{
    if (dynamic_cast<KxVynMoreDesignItem *>(dataSource()->element(index)))
        return false;
    const auto *used = dynamic_cast<KxVynUsingDesignItem *>(dataSource()->element(index));
    const auto *offered = dynamic_cast<TemplateItem *>(dataSource()->element(index));
    // Says no for a master that is gone and for a template whose file gives no design. Asking for
    // design() reads the file before anything is changed.
    return used ? used->exists() : !offered || offered->source->design();
}

void KxVynDesignCommand::apply(int index)
{
    KGalleryModelAbstractItem *item = dataSource()->element(index);
    // prepare() has asked whether the master still exists. Entries of other kinds change nothing.
    if (const auto *used = dynamic_cast<KxVynUsingDesignItem *>(item))
        chooseDesign(used->master);
    else if (const auto *offered = dynamic_cast<TemplateItem *>(item))
        chooseDesign(offered->source->design());
    // Texts hear of other colours at the end of the step, but a preview shows them before.
    if (const auto shown = selection::slide(); shown && KTransPreview::isApplying())
        shown->getSlideLayer()->onThemeChanged();
}

void KxVynDesignCommand::onIndexClicked(int index)
{
    if (const auto *more = dynamic_cast<KxVynMoreDesignItem *>(dataSource()->element(index))) {
        // A web page is no change of the presentation, so the click doesn't go on to the base
        // class.
        Gate::openOwn(more->address);
        return;
    }
    const auto *offered = dynamic_cast<TemplateItem *>(dataSource()->element(index));
    KVDesignTemplate *source = offered ? offered->source : nullptr; // the items may be made anew meanwhile
    KPreviewGalleryCommand::onIndexClicked(index);
    // After the click, as apply() still asks the template for its design.
    if (source) {
        KVDesignTemplatePool::instance().AddRecent(source);
        source->release();
    }
}

KxNewFromTemplateCommand::KxNewFromTemplateCommand(QObject *host, QObject *parent)
    : KGalleryCommand(host, parent)
{
    setDataSource(new KxVynDesignModel(this, KxVynDesignModel::Templates));
}

QWidget *KxNewFromTemplateCommand::createExtendedWidget(QWidget *parent)
{
    if (dataSource()->columns()) { // a narrow pane has said already that they go by its width
        // Columns go first: while there are any, showsLargePreviews() stays false and the entries
        // would be laid out small.
        dataSource()->setColumns(0);
        static_cast<KxVynDesignModel *>(dataSource())->showLargePreviews(true);
    }
    return KGalleryCommand::createExtendedWidget(parent);
}

void KxNewFromTemplateCommand::beforePopup()
{
    dataSource()->setDirty();
    dataSource()->fetchItems();
    KGalleryCommand::beforePopup();
}

void KxNewFromTemplateCommand::onIndexClicked(int index)
{
    // Null for headers, so a click there does nothing.
    if (const KVDesignTemplate *chosen = static_cast<KxVynDesignModel *>(dataSource())->templateAt(index)) {
        KVDesignTemplatePool::instance().AddRecent(chosen);
        newFromFile(chosen->path());
    }
}

static IMaster *currentDesign()
{
    const std::vector<ISlideBase *> masters = selectedMasters();
    // Null when the selected slides have several masters, as it would be unclear which to save.
    return masters.size() == 1 ? masterOf(masters.front()) : nullptr;
}

void KxVynSaveDesignCommand::update()
{
    setEnabled(currentDesign());
}

void KxVynSaveDesignCommand::onTriggered()
{
    IMaster *design = currentDesign();
    if (!design)
        return;
    const QString folder = zrt::dirs::templates();
    // The folder may not exist before the first design is saved, and the dialog begins in it.
    QDir().mkpath(folder);
    // A slash would be read as a folder: “Blue/Green” is proposed as “Blue_Green”.
    QString name = nameFromOutside(designName(design).replace(QLatin1Char('/'), QLatin1Char('_')));
    if (name.compare(QLatin1String("blank"), Qt::CaseInsensitive) == 0)
        name += QLatin1String(" 2"); // all new presentations begin with the other: people may choose that, no design's name
    const QString path = askForPlace(QApplication::activeWindow(), tr("Save Design"), QDir(folder).filePath(name + QStringLiteral(".potx")),
        tr("Design") + QStringLiteral(" (*.potx)"));
    // Empty when people cancelled.
    if (path.isEmpty())
        return;
    if (FAILED(saveDesign(design, path)))
        KxApplication::messageBox(withNames(tr("The design can't be saved: “%1” can't be written."), { path }), {}, BoxWarning);
}
