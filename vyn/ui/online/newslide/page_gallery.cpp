#include "vyn/ui/online/newslide/page_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/runtime/services.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/layout_thumbnails.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/ui/online/newslide/template_store.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QLabel>
#include <QStackedLayout>

static const QString Service = QStringLiteral("slidesPage");

static ISlide *shownSlide()
{
    const std::vector<ISlide *> slides = selection::slides();
    return slides.empty() ? nullptr : slides.back();
}

static QJsonValue layoutThumbnails(const QJsonObject &arguments)
{
    IPresentation *presentation = selection::presentation();
    int total = 0;
    QJsonArray masters;
    if (presentation) {
        presentation->designs()->getCount(&total);
        KSlideLayoutHelp layouts(presentation, [](ISlideBase *page, const QSize &size) { return paintSlide(page, size); });
        if (SUCCEEDED(layouts.loadMasterLayoutByDesignRange(arguments["begin"].toInt(1), arguments["end"].toInt(1))))
            masters = QJsonArray::fromVariantList(layouts.getSlideLayoutThumbnailsInfo());
    }
    return QJsonObject { { "total", total }, { "masters", masters } };
}

static QJsonValue insertLocalSlide(const QJsonObject &arguments)
{
    const int id = arguments["templateInfo"].toObject()["layoutId"].toInt(-1);
    SlideLayer *layout = selection::document() ? selection::document()->getSlideById(id) : nullptr;
    return layout ? SUCCEEDED(insertNewSlide(layout->getSlide())) : false;
}

SlideTemplate offeredSlide(const QJsonObject &data)
{
    const QJsonObject file = data["lists"].toArray().first().toObject();
    const QUrl address(file["storage_url"].toString());
    return { address.fileName(), {}, address, {}, file["md5"].toString().toLatin1() };
}

QJsonValue KxNewSlideWebGalleryView::insertOnlineSlide(const QJsonObject &arguments)
{
    const SlideTemplate slide = offeredSlide(arguments["data"].toObject());
    if (localTemplateName(slide.address).isEmpty())
        return false;
    const auto design = arguments["useSourceFormat"].toBool() ? KTemplateStore::OwnDesign : KTemplateStore::DesignOfNeighbour;
    KTemplateStore::instance()->insert(slide, design, [page = QPointer<KxNewSlideWebGalleryView>(this)](HRESULT hr) {
        if (page)
            page->notify(SUCCEEDED(hr) ? QStringLiteral("onInsertSuccess") : QStringLiteral("onInsertFailed"));
    });
    return true;
}

QHash<QString, KxWebViewContainer::Method> KxNewSlideWebGalleryView::methods()
{
    return {
        { "getAllUsedTemplateCatIdx", [](const QJsonObject &) { return templateIdsMap(selection::presentation(), shownSlide()); } },
        { "getMasterLayoutThumbnails", layoutThumbnails },
        { "getPresThemeInfo", [](const QJsonObject &) { return themeInfoJson(selection::presentation(), shownSlide()); } },
        { "getSelectedSlideBgStyleMode", [](const QJsonObject &) { return QJsonObject { { "mode", backgroundMode(shownSlide()) } }; } },
        { "insertLocalSlide", insertLocalSlide },
        { "insertOnlineSlide", [this](const QJsonObject &arguments) { return insertOnlineSlide(arguments); } },
        { "uploadTimeInfo",
            [this](const QJsonObject &) {
                ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tessal_newslide_upload"), { { "show_time", QString::number(m_shown.elapsed()) } });
                return QJsonValue();
            } },
    };
}

bool KxNewSlideWebGalleryView::isAvailable()
{
    return KxWebViewContainer::isAvailable() && !KDomainMgr::getInstance()->getDomainUrl(Service).isEmpty();
}

void KxNewSlideWebGalleryView::open(QWidget *parent)
{
    static QPointer<KxNewSlideWebGalleryView> gallery;
    if (!gallery)
        gallery = new KxNewSlideWebGalleryView(parent);
    gallery->show();
    gallery->raise();
}

KxNewSlideWebGalleryView::KxNewSlideWebGalleryView(QWidget *parent)
    : QDialog(parent)
    , m_page(KxWebViewContainer::create(this))
{
    setWindowTitle(tr("More Slides"));
    resize(998, 600);
    auto *waiting = new QLabel(m_page ? tr("Loading…") : tr("Web pages can't be shown here."));
    waiting->setAlignment(Qt::AlignCenter);
    auto *layout = new QStackedLayout(this);
    layout->addWidget(waiting);
    if (!m_page)
        return;
    layout->addWidget(m_page->getWebView());
    m_page->setMethods(NetworkPermit::forService(Service), methods());
    connect(m_page, &KxWebViewContainer::loadFinished, this, [this, layout, waiting](bool ok) {
        layout->setCurrentIndex(ok);
        waiting->setText(tr("The page can't be loaded."));
        if (ok)
            m_page->executeJavaScript(presentationInfoScript(selection::presentation(), shownSlide()));
    });
    m_page->loadURL(KDomainMgr::getInstance()->getDomainUrl(Service));
}

void KxNewSlideWebGalleryView::notify(const QString &function, const QJsonValue &argument)
{
    // As an array, since a value alone is no document.
    const QString json = QString::fromUtf8(QJsonDocument(QJsonArray { argument }).toJson(QJsonDocument::Compact));
    if (m_page)
        m_page->executeJavaScript(QStringLiteral("window.%1 && window.%1(...%2)").arg(function, json));
}

void KxNewSlideWebGalleryView::showEvent(QShowEvent *event)
{
    QDialog::showEvent(event);
    m_shown.start();
    if (m_page) {
        m_page->executeJavaScript(presentationInfoScript(selection::presentation(), shownSlide()));
        notify(QStringLiteral("notifyLayoutEdited"), true);
    }
}

void KxNewSlideWebGalleryView::hideEvent(QHideEvent *event)
{
    notify(QStringLiteral("notifyHidden"));
    QDialog::hideEvent(event);
}

namespace {

/// In the menu of new slides.
class KxNewSlideWebGalleryCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        setVisible(KxNewSlideWebGalleryView::isAvailable());
        setEnabled(selection::presentation() && !isActiveDocumentReadOnly());
    }
    void onTriggered() override { KxNewSlideWebGalleryView::open(mainWindow()); }
};
const KCommandRegistration<KxNewSlideWebGalleryCommand, KxMainWindow> registered(u"KxNewSlideWebGalleryCommand");

}
