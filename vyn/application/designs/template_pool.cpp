#include "vyn/application/designs/template_pool.h"

#include "core/runtime/dirs.h"
#include "core/runtime/settings.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"

#include <QCoreApplication>
#include <QDir>

static const QString kRecentKey = QStringLiteral("RecentTemplateList");

KVDesignTemplate::KVDesignTemplate(const QString &path)
    : m_path(path)
{
}

KVDesignTemplate::~KVDesignTemplate() = default;

QString KVDesignTemplate::name() const
{
    const QString file = QFileInfo(m_path).completeBaseName();
    return QCoreApplication::translate("KxVynDesignCommand", file.toUtf8().constData());
}

KPresentation *KVDesignTemplate::document()
{
    if (!m_read && !m_isUnreadable) {
        auto read = std::make_unique<ScratchPresentation>();
        m_isUnreadable = FAILED(read->read(m_path, nullptr)) || !read->document()->designs()->masterItem(0);
        if (!m_isUnreadable) {
            ownDrawnShapes(read->document());
            m_read = std::move(read);
        }
    }
    return m_read ? m_read->document() : nullptr;
}

IMaster *KVDesignTemplate::design()
{
    KPresentation *read = document();
    IMaster *shown = read ? masterOf(read->slides()->item(0)) : nullptr;
    return shown || !read ? shown : read->designs()->masterItem(0);
}

void KVDesignTemplate::release()
{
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
    for (const QString &folder : folders) {
        const QStringList kinds { "*.potx", "*.potm", "*.thmx", "*.pot" };
        for (const QFileInfo &file : QDir(folder).entryInfoList(kinds, QDir::Files | QDir::Readable, QDir::Name | QDir::IgnoreCase))
            found.push_back(AddTemplate(file.absoluteFilePath()));
    }
    return found;
}

std::vector<KVDesignTemplate *> KVDesignTemplatePool::recent()
{
    std::vector<KVDesignTemplate *> found;
    for (const QString &path : KxSettings().value(kRecentKey).toStringList()) {
        if (found.size() < size_t(MostRecent) && QFileInfo(path).isFile())
            found.push_back(AddTemplate(path));
    }
    return found;
}

void KVDesignTemplatePool::AddRecent(const KVDesignTemplate *used)
{
    KxSettings settings;
    QStringList paths = settings.value(kRecentKey).toStringList();
    paths.removeAll(used->path());
    paths.prepend(used->path());
    settings.setValue(kRecentKey, QStringList(paths.mid(0, MostRecent)));
}

KVDesignTemplate *KVDesignTemplatePool::templateAt(int number)
{
    const int category = number & 0xFFFF, item = number >> 16;
    if (item < 0 || (category != Recent && category != Available))
        return nullptr;
    const std::vector<KVDesignTemplate *> listed = category == Recent ? recent() : available();
    return size_t(item) < listed.size() ? listed[size_t(item)] : nullptr;
}

IMaster *designAt(KPresentation *presentation, int number)
{
    if (presentation && number >= 0 && (number & 0xFFFF) == KVDesignTemplatePool::UsedHere)
        return presentation->designs()->masterItem(number >> 16);
    KVDesignTemplate *source = KVDesignTemplatePool::instance().templateAt(number);
    return source ? source->design() : nullptr;
}
