#include "vyn/ui/galleries/design/design_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/ui/galleries/design/background_styles.h"
#include "vyn/ui/galleries/design/designs.h"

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

class OfferedDesignItem : public DesignItem {
public:
    OfferedDesignItem(KGalleryAbstractModel *model, const KOfferedDesign &design)
        : DesignItem(model, KxVynDesignCommand::tr(design.name))
        , design(design)
    {
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        enum { Dark1, Light1, Dark2, Accent1 = 4 };
        const QRect page = rect.adjusted(px(4), px(4), -px(4), -px(4));
        painter->save();
        painter->fillRect(page, design.color(design.dark ? Dark1 : Light1));
        QFont font(QString::fromLatin1(design.headings));
        font.setPixelSize(px(19));
        painter->setFont(font);
        painter->setPen(design.color(design.dark ? Light1 : Dark2));
        painter->drawText(page.adjusted(px(7), px(1), 0, -px(12)), Qt::AlignLeft | Qt::AlignVCenter, QStringLiteral("Aa"));
        const int width = (page.width() - px(14)) / 6;
        for (int i = 0; i < 6; ++i)
            painter->fillRect(page.left() + px(7) + i * width, page.bottom() - px(10), width, px(5), design.color(Accent1 + i));
        painter->restore();
        KDrawHelper::drawBorder(painter, page, KAppSkin::instance()->colors().line);
    }
    const KOfferedDesign &design;
};

/// A plain click means what people see: a single slide stands for all of its design, several for themselves.
void useMaster(IMaster *master)
{
    const std::vector<ISlide *> slides = selection::slides();
    auto *presentation = dynamic_cast<KPresentation *>(master->getPresentation());
    const bool hasOne = KxVynDesignModel::masters().size() == 1;
    applyDesign(presentation, master,
        slides.empty() || (slides.size() == 1 && hasOne) ? kDesignForAll : slides.size() == 1 ? kDesignForMasters : kDesignForSelection,
        { slides.begin(), slides.end() });
}

void useDesign(const KOfferedDesign &design)
{
    for (ISlideBase *target : selectedMasters()) {
        auto *master = dynamic_cast<IMasterBase *>(target);
        tv_stdptr<ITheme> now, changed;
        if (!master || FAILED(master->getTheme(now.put())) || !now || FAILED(now->Clone(changed.put())))
            continue;
        design.applyTo(changed.get());
        master->setTheme(changed.get());
        KxVynBackGroundStylesGalleryCommand::setMode(target, design.dark ? 2 : 0);
    }
}

}

KxVynDesignModel::KxVynDesignModel(QObject *parent)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
{
    setColumns(5);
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
    addHeader(KxVynDesignCommand::tr("Designs"));
    for (const KOfferedDesign &design : KOfferedDesign::all())
        addElement(new OfferedDesignItem(this, design));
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

void KxVynDesignCommand::apply(int index)
{
    KGalleryModelAbstractItem *item = dataSource()->element(index);
    if (const auto *used = dynamic_cast<UsedDesignItem *>(item))
        useMaster(used->master);
    else if (const auto *offered = dynamic_cast<OfferedDesignItem *>(item))
        useDesign(offered->design);
}
