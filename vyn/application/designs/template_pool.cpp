/*
 * Keeps one template object for each path and lists them for galleries, from the design folders
 * and from the recent files in the settings. Designs are read only when design() is first called,
 * by way of readDesigns and takeDesigns, and live in the document that the template holds until
 * release(). saveDesign writes a master through a scratch presentation and then releases the
 * template of that path, so that its next use reads the new file.
 */
#include "vyn/application/designs/template_pool.h"

#include "core/base/filter_medium.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_store.h"
#include "core/runtime/dirs.h"
#include "core/runtime/settings.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/filter_service.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"

#include <QCoreApplication>
#include <QDir>
#include <QSet>

using zbase::tv_stdptr;

static const QString kRecentKey = QStringLiteral("RecentTemplateList");

KVDesignTemplate::KVDesignTemplate(const QString &path)
    : m_path(path)
{
}

KVDesignTemplate::~KVDesignTemplate() = default;

QString KVDesignTemplate::name() const
{
    const QString file = QFileInfo(m_path).completeBaseName();
    // The file name itself is the text to translate, so a design without a translation shows its
    // file name.
    return QCoreApplication::translate("KxVynDesignCommand", file.toUtf8().constData());
}

IMaster *KVDesignTemplate::design()
{
    // A failure is remembered, so a broken file isn't read again at each call; release() allows
    // another try.
    if (!m_read && !m_isUnreadable) {
        auto read = std::make_unique<OpenFreePresentationFileHelper>();
        m_isUnreadable = FAILED(readDesigns(*read, nullptr, m_path, &m_design));
        tv_stdptr<IKDrawingDataMgr> data;
        if (!m_isUnreadable && SUCCEEDED(read->document()->getDrawingDataManager(data.put()))) // from there lead its links
            static_cast<drawing::PictureStore *>(data->pictureStore())->setFolder(QFileInfo(m_path).path());
        if (!m_isUnreadable)
            m_read = std::move(read);
    }
    // m_design points into the document of m_read and is handed out only while that is held.
    return m_read ? m_design : nullptr;
}

void KVDesignTemplate::release()
{
    // Masters got from design() must not be used after this.
    m_read.reset();
    m_isUnreadable = false;
}

KVDesignTemplatePool &KVDesignTemplatePool::instance()
{
    static KVDesignTemplatePool pool;
    return pool;
}

KVDesignTemplate *KVDesignTemplatePool::AddTemplate(const QString &path)
{
    // Paths are compared as written, so two spellings of one file make two templates. The pool
    // holds them by pointer, so those handed out stay valid when the list grows.
    for (const auto &known : m_known) {
        if (known->path() == path)
            return known.get();
    }
    m_known.push_back(std::make_unique<KVDesignTemplate>(path));
    return m_known.back().get();
}

std::vector<KVDesignTemplate *> KVDesignTemplatePool::available()
{
    QStringList folders = zrt::i18n::getFilePaths(QStringLiteral("templates/vyn/Designs"));
    folders.append(zrt::dirs::templates());
    std::vector<KVDesignTemplate *> found;
    QSet<QString> known; // the installation has its designs in several languages, that of the program first
    for (const QString &folder : folders) {
        const QStringList kinds { "*.potx", "*.potm", "*.thmx", "*.pot", "*.vyt" };
        for (const QFileInfo &file : QDir(folder).entryInfoList(kinds, QDir::Files | QDir::Readable, QDir::Name | QDir::IgnoreCase)) {
            // "~$name" only tells who works on a design.
            if (file.fileName().startsWith(QLatin1String("~$")))
                continue;
            // Installed designs are told apart by file name, those in the last folder, the user's,
            // by full path. Blue.potx in two language folders is listed once, from the first; one
            // in the user's folder is listed besides.
            const QString name = folder == folders.last() ? file.absoluteFilePath() : file.fileName();
            if (!known.contains(name))
                found.push_back(AddTemplate(file.absoluteFilePath()));
            known.insert(name);
        }
    }
    return found;
}

std::vector<KVDesignTemplate *> KVDesignTemplatePool::recent()
{
    std::vector<KVDesignTemplate *> found;
    for (const QString &path : KxSettings().value(kRecentKey).toStringList()) {
        // Files that are gone take up no place among the MostRecent, and their entries stay in the
        // settings.
        if (found.size() < size_t(MostRecent) && QFileInfo(path).isFile())
            found.push_back(AddTemplate(path));
    }
    return found;
}

void KVDesignTemplatePool::AddRecent(const KVDesignTemplate *used)
{
    KxSettings settings;
    QStringList paths = settings.value(kRecentKey).toStringList();
    // Removing it first keeps the list free of duplicates: with A, B, C stored, using C gives C,
    // A, B.
    paths.removeAll(used->path());
    paths.prepend(used->path());
    settings.setValue(kRecentKey, QStringList(paths.mid(0, MostRecent)));
}

KVDesignTemplate *KVDesignTemplatePool::templateAt(int number)
{
    // The lower 16 bits hold the category, the rest the place in its list: 0x20000 plus the
    // category is the third entry. Negative numbers give a negative item and are refused.
    const int category = number & 0xFFFF, item = number >> 16;
    if (item < 0 || (category != Recent && category != Available))
        return nullptr;
    // Listed anew at each call, so a number is good only as long as the folders and the recent
    // list stay the same.
    const std::vector<KVDesignTemplate *> listed = category == Recent ? recent() : available();
    return size_t(item) < listed.size() ? listed[size_t(item)] : nullptr;
}

HRESULT readDesigns(OpenFreePresentationFileHelper &file, KVPresentation *receiver, const QString &path, IMaster **shown)
{
    const HRESULT hr = file.read(path, receiver);
    return FAILED(hr) ? hr : takeDesigns(file, shown);
}

HRESULT takeDesigns(OpenFreePresentationFileHelper &file, IMaster **shown)
{
    // A file without a design of its own is refused, although it could be read.
    if (!file.hasOwnDesign())
        return IoUnknownFormat;
    adoptDesigns(file.document(), isFromStrangers(file.document(), nullptr));
    *shown = masterOf(file.document()->slides()->item(0));
    if (!*shown)
        *shown = file.document()->designs()->masterItem(0);
    return *shown ? S_OK : E_FAIL;
}

HRESULT saveDesign(IMaster *design, const QString &path)
{
    OpenFreePresentationFileHelper scratch;
    HRESULT hr = scratch.makeBlank();
    if (FAILED(hr))
        return hr;
    KPresentation *document = scratch.document();
    IPageSetup *from = design->getPresentation()->pageSetup(), *to = document->pageSetup();
    int kind = 0;
    float width = 0, height = 0;
    document->beginUpdateScope();
    // The page size is set before the master is copied in. If one of the values can't be had, the
    // blank presentation keeps its size.
    if (SUCCEEDED(from->getSlideSizeKind(&kind)) && SUCCEEDED(from->getSlideWidth(&width)) && SUCCEEDED(from->getSlideHeight(&height))) {
        to->setSlideSizeKind(kind);
        to->setSlideWidth(width);
        to->setSlideHeight(height);
    }
    document->setHeaderFooterOnTitleSlide(design->getPresentation()->headerFooterOnTitleSlide());
    tv_stdptr<IKDrawingDataMgr> data;
    if (SUCCEEDED(design->getPresentation()->getDrawingDataManager(data.put()))) {
        const drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
        // Made before the copy and applied after it, with the folder that the design's linked
        // pictures start from.
        const WholeLinks links(document, { true, places.path(), places.known() });
        tv_stdptr<IMaster> copy;
        hr = copyMaster(design, document, 0, copy.put());
        links.apply();
        WholeLinks::dropGuests(document);
    }
    // The copy went in at 0, so the blank presentation's own masters follow it. Deleting at 1
    // until nothing is there leaves the copy alone; a failed deletion ends the loop and the
    // saving.
    while (SUCCEEDED(hr) && document->designs()->masterItem(1))
        hr = document->designs()->deleteDesign(document->designs()->masterItem(1)->design());
    // Reached after a failed copy as well, so that the scope is closed before the return.
    document->endUpdateScope();
    if (FAILED(hr))
        return hr;
    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(path);
    const KFilterMediumGuardian guardian(file);
    hr = KVynFilterService::save(&file, FormatPotx, nullptr, static_cast<IPresentation *>(document));
    // Without this, a template read earlier would go on showing the old design.
    if (SUCCEEDED(hr))
        KVDesignTemplatePool::instance().AddTemplate(path)->release();
    return hr;
}

IMaster *getOrLoadGalleryDesign(KPresentation *presentation, int number)
{
    // For this category the upper bits count the presentation's own masters, which the pool
    // doesn't know; templateAt would return null for it.
    if (presentation && number >= 0 && (number & 0xFFFF) == KVDesignTemplatePool::UsedHere)
        return presentation->designs()->masterItem(number >> 16);
    KVDesignTemplate *source = KVDesignTemplatePool::instance().templateAt(number);
    return source ? source->design() : nullptr;
}
