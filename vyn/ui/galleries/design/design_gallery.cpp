#include "vyn/ui/galleries/design/design_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/preview.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"

#include <QPainter>

using zbase::tv_stdptr;

namespace {

const KCommandRegistration<KxVynDesignCommand, KxMainWindow> designs(u"KxVynDesignCommand");

class DesignItem : public KGalleryModelAbstractItem {
public:
    DesignItem(KGalleryAbstractModel *model, const QString &name)
        : KGalleryModelAbstractItem(model)
    {
        setText(name);
        setDetail(name);
        setHSpace(px(4));
        setVSpace(px(4));
    }
    QSize sizeHint(ViewType) const override { return { px(92), px(56) }; }
};

class UsedDesignItem : public DesignItem {
public:
    UsedDesignItem(KxVynDesignModel *model, IMaster *master, const QString &name)
        : DesignItem(model, name)
        , master(master)
    {
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QSize size = KSlidePictures::sizeFor(px(84)).boundedTo(QSize(px(84), px(48)));
        QRect place(QPoint(), size);
        place.moveCenter(rect.center());
        ISlideBase *shown = master->followLayoutCount() ? static_cast<ISlideBase *>(master->followLayout(0)) : master;
        painter->drawPixmap(place, static_cast<KxVynDesignModel *>(model())->pictures()->picture(shown, size * painter->device()->devicePixelRatioF()));
        KDrawHelper::drawBorder(painter, place, KAppSkin::instance()->colors().line);
    }
    IMaster *const master;
};

/// The template's own first layout; a plain page until it was read.
class TemplateItem : public DesignItem {
public:
    TemplateItem(KGalleryAbstractModel *model, KVDesignTemplate *source)
        : DesignItem(model, source->name())
        , source(source)
    {
    }
    bool isPainted() const { return pictures().contains(source->path()); }
    void paintPicture()
    {
        IMaster *design = source->design();
        ISlideBase *shown = design && design->followLayoutCount() ? static_cast<ISlideBase *>(design->followLayout(0)) : design;
        const double ratio = qApp->devicePixelRatio();
        const QSize size = KSlidePictures::sizeFor(px(84)).boundedTo(QSize(px(84), px(48)));
        pictures().insert(source->path(), shown ? KSlidePictures::paint(shown, size * ratio) : QPixmap());
        source->release();
        statusChanged();
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        QRect place(QPoint(), KSlidePictures::sizeFor(px(84)).boundedTo(QSize(px(84), px(48))));
        place.moveCenter(rect.center());
        const QPixmap picture = pictures().value(source->path());
        if (picture.isNull())
            painter->fillRect(place, Qt::white);
        else
            painter->drawPixmap(place, picture);
        KDrawHelper::drawBorder(painter, place, KAppSkin::instance()->colors().line);
    }
    KVDesignTemplate *const source;

private:
    /// For all windows: the files hardly ever change.
    static QHash<QString, QPixmap> &pictures()
    {
        static QHash<QString, QPixmap> all;
        return all;
    }
};

}

KxVynDesignModel::KxVynDesignModel(QObject *parent)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
{
    setColumns(5);
    m_painting.setSingleShot(true);
    connect(&m_painting, &QTimer::timeout, this, &KxVynDesignModel::paintNext);
}

void KxVynDesignModel::paintNext()
{
    for (int i = 0; i < count(); ++i) {
        auto *item = dynamic_cast<TemplateItem *>(element(i));
        if (item && !item->isPainted()) {
            item->paintPicture();
            return m_painting.start(0);
        }
    }
}

QVector<IMaster *> KxVynDesignModel::masters()
{
    QVector<IMaster *> all;
    IPresentation *presentation = selection::presentation();
    int count = 0;
    if (presentation)
        presentation->designs()->getCount(&count);
    for (int i = 0; i < count; ++i)
        all.append(presentation->designs()->masterItem(i));
    return all;
}

bool KxVynDesignModel::prepareItems()
{
    clear();
    m_pictures.clear();
    const QVector<IMaster *> used = masters();
    if (used.isEmpty())
        return false;
    addHeader(KxVynDesignCommand::tr("In This Presentation"));
    for (IMaster *master : used) {
        const WCHAR *name = nullptr;
        addElement(new UsedDesignItem(this, master, SUCCEEDED(master->getName(&name)) && name ? QString::fromUtf16(name) : KxVynDesignCommand::tr("Design")));
    }
    KVDesignTemplatePool &pool = KVDesignTemplatePool::instance();
    const auto add = [this](const QString &title, const std::vector<KVDesignTemplate *> &templates) {
        if (!templates.empty())
            addHeader(title);
        for (KVDesignTemplate *source : templates)
            addElement(new TemplateItem(this, source));
    };
    add(KxVynDesignCommand::tr("Recently Used"), pool.recent());
    add(KxVynDesignCommand::tr("Designs"), pool.available());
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
    setEnabled(!masters.isEmpty() && !isActiveDocumentReadOnly());
    if (isInPreview())
        return;
    if (masters != m_masters) {
        // Another presentation, or masters came and went.
        m_masters = masters;
        dataSource()->setDirty();
        dataSource()->fetchItems();
        dataSource()->changed();
    }
    const std::vector<ISlideBase *> current = selectedMasters();
    int marked = -1;
    for (int i = 0; i < dataSource()->count() && current.size() == 1; ++i) {
        const auto *item = dynamic_cast<UsedDesignItem *>(dataSource()->element(i));
        if (item && static_cast<ISlideBase *>(item->master) == current.front())
            marked = i;
    }
    dataSource()->setCurrentIndex(marked);
}

bool KxVynDesignCommand::prepare(int index)
{
    const auto *offered = dynamic_cast<TemplateItem *>(dataSource()->element(index));
    return !offered || offered->source->design();
}

void KxVynDesignCommand::apply(int index)
{
    KGalleryModelAbstractItem *item = dataSource()->element(index);
    if (const auto *used = dynamic_cast<UsedDesignItem *>(item))
        chooseDesign(used->master);
    else if (const auto *offered = dynamic_cast<TemplateItem *>(item))
        chooseDesign(offered->source->design());
    // Texts hear of other colours at the end of the step, but a preview shows them before.
    if (const auto shown = selection::slide(); shown && KTransPreview::isApplying())
        shown->getSlideLayer()->onThemeChanged();
}

void KxVynDesignCommand::onIndexClicked(int index)
{
    const auto *offered = dynamic_cast<TemplateItem *>(dataSource()->element(index));
    KVDesignTemplate *source = offered ? offered->source : nullptr; // the items may be made anew meanwhile
    KPreviewGalleryCommand::onIndexClicked(index);
    if (source) {
        KVDesignTemplatePool::instance().AddRecent(source);
        source->release();
    }
}
