/*
 * Shows a page that offers new slides in a pop-up and keeps it informed about the presentation.
 * The view outlives single pop-ups, so startScript() tells the page the basics when it loads and
 * showEvent() brings it up to date each time it appears. In between, the view listens to the
 * events of one presentation and remembers whether masters or layouts changed while it was hidden.
 * It can also send the design of the current slide to the service, filed under the number of the
 * master that was current when the page last appeared. A command at the end makes the view when it
 * is needed.
 */
#include "vyn/ui/online/newslide/page_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/tab_command.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/units/diagram_units.h"
#include "vyn/ui/online/newslide/master_upload.h"
#include "vyn/ui/online/newslide/template_store.h"
#include "vyn/ui/online/pages/loading_page.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>

using namespace beautify;

static const QString Service = QStringLiteral("slidesPage"), AddOn = QStringLiteral("zaivyn");

/// A page that the add-on for designs brings along; null without it.
static QUrl webPageUrl(const QString &kind, const QString &page)
{
    // For the kind "newslide" and the page "index.html" the file is res/newslide/index.html in the
    // add-on's folder. One that doesn't exist gives a null address, just as a missing add-on does.
    const QString folder = zpluginconfig::getPluginPath(AddOn), file = folder + QLatin1String("/res/") + kind + QLatin1Char('/') + page;
    return folder.isEmpty() || !QFile::exists(file) ? QUrl() : QUrl::fromLocalFile(file);
}

static QUrl pageAddress()
{
    // The setting goes before the add-on's own page. If there is neither, the address is empty,
    // and isAvailable() uses that to hide the command.
    const QString address = KDomainMgr::getInstance()->getDomainUrl(Service);
    return address.isEmpty() ? webPageUrl(QStringLiteral("newslide"), QStringLiteral("index.html")) : QUrl(address);
}

ScreenType screenType()
{
    const QSizeF size = selection::presentation() ? slideSize(selection::presentation()) : QSizeF();
    // Exactly 4:3 is narrow and all else is wide: 720 x 540 gives 2160 on both sides, 960 x 540
    // gives 2880 and 2160. A size of 0 x 0 would compare as equal too, so empty sizes are ruled
    // out first.
    return !size.isEmpty() && qFuzzyCompare(size.width() * 3, size.height() * 4) ? NarrowScreen : WideScreen;
}

bool KxNewSlideWebGalleryView::isAvailable()
{
    return KxWebViewContainer::isAvailable() && !pageAddress().isEmpty();
}

KxNewSlideWebGalleryView::KxNewSlideWebGalleryView(KCommand *owner, QWidget *parent)
    : KxBeautifyCommonWebWidget(parent)
    , m_api(this)
    , m_owner(owner)
{
    auto *waiting = new KSplitTessalResShopLoadingWidget(nullptr);
    connect(waiting, &KSplitTessalResShopLoadingWidget::sigCloseBtnClicked, this, &KxNewSlideWebGalleryView::closePopup);
    // Connected before init(), so the signal can't be missed. Nobody has asked for anything at
    // this point, hence the false.
    connect(this, &KxBeautifyCommonWebWidget::webPageInitialed, this, [this] { uploadFile(false); });
    const QUrl address = pageAddress();
    // A page from the add-on's folder gets the add-on's permit, one from the setting that of the
    // service.
    init(address, address.isLocalFile() ? NetworkPermit::forAddOn(AddOn) : NetworkPermit::forService(Service), waiting);
    onUpdateWidgetSize();
}

KxNewSlideWebGalleryView::~KxNewSlideWebGalleryView()
{
    // The presentation would otherwise go on sending events to an object that is gone.
    listenTo(nullptr);
}

QHash<QString, KxWebViewContainer::Method> KxNewSlideWebGalleryView::methods()
{
    QHash<QString, KxWebViewContainer::Method> all = KxBeautifyCommonWebWidget::methods();
    const auto own = m_api.methods();
    // Entries of the page's own table replace those of the base class under the same name.
    for (auto method = own.begin(); method != own.end(); ++method)
        all[method.key()] = *method;
    all["uploadFile"] = [this](const QJsonObject &) {
        uploadFile(true);
        return QJsonValue();
    };
    all["stopUploadFile"] = [this](const QJsonObject &) {
        stopUploadFile();
        return QJsonValue();
    };
    return all;
}

void KxNewSlideWebGalleryView::onUpdateWidgetSize()
{
    constexpr double Part = 0.85; // of what the window has below its ribbon
    const KxMainWindow *window = KxApplication::currentMainWindow();
    const int room = window ? window->height() - window->headerBar()->height() : 0;
    // With 1000 below the ribbon the height is 850. For little room, or none because there is no
    // window, px(600) is the least.
    setFixedSize(px(998), std::max(int(Part * room), px(600)));
}

// ---- What the page learns

/// Each pop-up may come from another button.
QString KxNewSlideWebGalleryView::entranceScript() const
{
    static const QHash<QString, QString> places { { "homeTab_NewSlide", "start" }, { "insertTab_NewSlide", "insert" }, { "quickNewSlideBtn", "round" },
        { "thumbViewBottom_NewSlide", "square" } };
    QString entrance = m_owner ? m_owner->entrance() : QString();
    // "tabButton" doesn't say which tab it stands on, so the tab that is open decides: Insert
    // gives "insert", any other gives "start".
    if (const KxMainWindow *window = m_owner ? m_owner->mainWindow() : nullptr; window && entrance == QLatin1String("tabButton")) {
        const KRbTabWidget *ribbon = window->headerBar();
        const KCommand *tab = ribbon->tabCommand(ribbon->subTabBar()->currentIndex());
        entrance = tab && tab->commandName() == QLatin1String("CT_Insert") ? QStringLiteral("insertTab_NewSlide") : QStringLiteral("homeTab_NewSlide");
    }
    // An entrance that isn't in the table gives an empty text, so the variable is set in any case
    // and no older value stays behind.
    return QStringLiteral("window.entrance='%1';").arg(places.value(entrance));
}

QString KxNewSlideWebGalleryView::startScript() const
{
    const QString version = ZDcInfoCDetail::getVersion();
    const QJsonObject app { { "name", QCoreApplication::applicationName() }, { "version", version } },
        client { { "X-Client-Type", "pcvyn" }, { "X-Client-Version", version }, { "X-Client-Plugin-Version", version } };
    const auto json = [](const QJsonObject &object) { return QString::fromUtf8(QJsonDocument(object).toJson(QJsonDocument::Compact)); };
    // entranceScript() ends with its own semicolon, so %2 has none after it. All four texts go in
    // with one call of arg(): in a chain of calls, a percent sign with a digit inside the JSON
    // would be taken for the next place.
    return QStringLiteral("window.appInfo=%1;%2window.version=%3;window.clientEntrance='newpage_beautify';%4")
        .arg(json(app), entranceScript(), json(client), presentationInfoScript(selection::presentation(), getCurrentSlide()));
}

/// The number of the slide's master, 0 without one.
static int currentMasterKey()
{
    // Climbs from the slide to its layout and on to the master, the page that follows no other.
    ISlideBase *page = getCurrentSlide();
    while (page && page->getFollowedSlide())
        page = page->getFollowedSlide();
    return page ? page->getSlideLayer()->getSlideId() : 0;
}

/// What the slide is for: "title", "sectionTitle", "text" or what its design says.
static QString currentTabLocate(ISlide *slide, const SlideDiagrams &diagrams)
{
    // A tag on the slide outweighs everything that is worked out below.
    const QString told = SlideTags(slide).value("ZAV_WM_SLIDE_TYPE");
    if (!told.isEmpty())
        return told;
    int type = 0;
    slide->getLayoutType(&type);
    // The parts of all unit types on the slide together, so "a" and "b" may come from different
    // shapes: "a_1" on one and "b" on another make a title. A section header stays one whatever
    // the codes say.
    QStringList codes;
    for (const DiagramRecord &record : diagrams.records()) {
        for (drawing::AbstractShape *shape : record.shapes)
            codes += UnitDescriptor(shape).unitType().split(QLatin1Char('_'));
    }
    return type == vyLayoutSectionHeader ? QStringLiteral("sectionTitle") : type == vyLayoutTitle || (codes.contains(QLatin1String("a")) && codes.contains(QLatin1String("b"))) ? QStringLiteral("title") : QStringLiteral("text");
}

void KxNewSlideWebGalleryView::sendTabChange()
{
    ISlide *slide = getCurrentSlide();
    // Sent as it stands when there is no slide or no diagram with a code, so the page can rely on
    // these three members.
    QJsonObject tab { { "modelType", "" }, { "unitType", "" }, { "diagramNum", 0 } };
    if (slide) {
        SlideDiagrams diagrams(slide);
        diagrams.collect();
        // The first diagram whose front shape has a code speaks for the slide; later ones are not
        // looked at.
        for (const DiagramRecord &record : diagrams.records()) {
            const QString code = diagramElementCode(record.shapes.front());
            if (code.isEmpty())
                continue;
            tab = { { "modelType", firstModelType(record.shapes) }, { "unitType", code }, { "diagramNum", record.diagramNumber() } };
            break;
        }
        // This member is left out when the value isn't there. The call uses the diagrams collected
        // above, so it has to come after collect().
        if (KFpccord::getInstance()->getData(60, QStringLiteral("45593")).isValid())
            tab["tabLocate"] = currentTabLocate(slide, diagrams);
    }
    notifyScript(QStringLiteral("notifyTabChange"), tab);
}

void KxNewSlideWebGalleryView::showEvent(QShowEvent *event)
{
    KxBeautifyCommonWebWidget::showEvent(event);
    // Has to come before the flag is read below: a change of presentation sets it, and the page
    // then learns that its layouts are out of date.
    listenTo(KVApplication::getInstance()->activePresentation());
    m_isSeen = true;
    m_api.setShowTime();
    // The page may have been loaded for an earlier pop-up, so what startScript() told it about the
    // entrance and the presentation is told again.
    run(entranceScript() + presentationInfoScript(selection::presentation(), getCurrentSlide()));
    notifyScript(QStringLiteral("notifyScreenType"), int(screenType()));
    const int master = currentMasterKey();
    // The flag is on the left so that it is reset each time; behind the || it would stay set
    // whenever the master differs as well. On the first showing it is true from the start.
    notifyScript(QStringLiteral("notifyLayoutEdited"), std::exchange(m_layoutsChanged, false) || master != m_lastMaster);
    // uploadFile() and stopUploadFile() file the upload under this number until the page is shown
    // again.
    m_lastMaster = master;
    sendTabChange();
}

void KxNewSlideWebGalleryView::hideEvent(QHideEvent *event)
{
    // Once more when it leaves a pop-up that has closed, while an upload that people agreed to goes on.
    if (!std::exchange(m_isSeen, false))
        return;
    stopUploadFile();
    KxBeautifyCommonWebWidget::hideEvent(event);
}

void KxNewSlideWebGalleryView::listenTo(KVPresentation *presentation)
{
    // Leaves early so that showing the page again for the same presentation doesn't mark its
    // layouts as changed.
    if (presentation == m_presentation)
        return;
    if (m_presentation)
        m_presentation->events().Unadvise(this);
    m_presentation = presentation;
    m_layoutsChanged = true;
    if (m_presentation)
        m_presentation->events().Advise(this, false);
}

HRESULT KxNewSlideWebGalleryView::OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE)
{
    // The event is a set of bits, and several may come at once. After closing, m_presentation is
    // null, which the test for a changed master below relies on.
    if (event & PresentationEvent::Closing)
        listenTo(nullptr);
    else if (event & (PresentationEvent::Master | PresentationEvent::Layout) && !isVisible())
        m_layoutsChanged = true;
    // What was uploaded no longer matches the changed masters, so it is forgotten and the next
    // uploadFile() sends a new copy.
    if (event & PresentationEvent::Master && m_presentation && !isVisible())
        KxUploadMasters::of(m_presentation)->clear();
    return S_OK;
}

// ---- What the service learns

void KxNewSlideWebGalleryView::uploadFile(bool asks)
{
    ISlide *slide = getCurrentSlide();
    if (!m_presentation || !slide || !KTemplateStore::instance()->mayBeSent(m_presentation, asks))
        return;
    // An empty key is kept from the page, which therefore hears of finished uploads and of nothing
    // else.
    const auto tell = [this](const QString &key) {
        if (!key.isEmpty())
            notifyScript(QStringLiteral("notifyUploadFinish"), QJsonObject { { "user_slide_key", key } });
    };
    KxUploadMasters *uploads = KxUploadMasters::of(m_presentation);
    const QString master = QString::number(m_lastMaster);
    const KxUploadMaster *known = uploads->find(master);
    // The service knows this master already; the page gets the key at once and nothing is sent. An
    // entry that has no key yet doesn't count, and a new upload takes its number.
    if (known && !known->uploadKey().isEmpty())
        return tell(known->uploadKey());
    const QByteArray file = makeMasterCopy(slide);
    if (file.isEmpty())
        return;
    auto *upload = new KxUploadMaster(nullptr);
    // Entered before it starts, so stopUploadFile() can find it under the same number.
    uploads->insert(master, upload);
    connect(upload, &KxUploadMaster::sendUploadFileKey, this, tell);
    upload->upload(file);
}

void KxNewSlideWebGalleryView::stopUploadFile()
{
    if (m_presentation)
        KxUploadMasters::of(m_presentation)->stop(QString::number(m_lastMaster));
}

namespace {

/// In the menu of new slides.
class KxNewSlideWebGalleryCommand : public KxBeautifyCachedCommonCommand {
public:
    using KxBeautifyCachedCommonCommand::KxBeautifyCachedCommonCommand;
    // Without an address for the page the command disappears. If there is one but slides can't be
    // changed now, it stays visible and is greyed out.
    void update() override
    {
        setVisible(KxNewSlideWebGalleryView::isAvailable());
        setEnabled(showsSlides() && selection::mayChange());
    }

protected:
    // The command hands itself over as owner, since entranceScript() asks it for the button that
    // was used.
    KxBeautifyCommonWebWidget *createContentWidget() override { return new KxNewSlideWebGalleryView(this, nullptr); }
};
const KCommandRegistration<KxNewSlideWebGalleryCommand, KxMainWindow> registered(u"KxNewSlideWebGalleryCommand");

}
