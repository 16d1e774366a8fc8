#include "vyn/io/import/whole_links.h"

#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/link_address.h"
#include "core/base/server_files.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/hyperlinks.h"

#include <QDir>
#include <QFileInfo>
#include <QUrl>

using zbase::tv_stdptr;

QString localFile(const QString &address, const QString &folder)
{
    for (const QString &name : spellingsOf(address)) {
        const QFileInfo file(QDir(folder), name);
        if (!name.isEmpty() && (!folder.isEmpty() || !QDir::isRelativePath(name)) && !wouldCallHost(file.filePath(), folder) && file.isFile())
            return file.absoluteFilePath();
    }
    return {};
}

QString movedLink(const QString &address, const QString &from, const QString &to, const drawing::LinkFolder &known)
{
    const bool isRelative = QUrl(address).isRelative() && QDir::isRelativePath(address);
    if (address.isEmpty() || (!isRelative && !localFile(address, {}).isEmpty())) // whole paths of files that are there mean the same everywhere
        return address;
    const QString file = localFile(address, from);
    if (!file.isEmpty() && (cameAlong(file, from) || known.allowed().contains(QFileInfo(file).canonicalFilePath())))
        return !to.isEmpty() && !localFile(address, to).isEmpty() ? address : file;
    // Whoever wrote it may have guessed what people have. So it changes in the same way whether that is there or not.
    if (!isRelative || address.startsWith(QLatin1Char('#')) || meansSite(address))
        return address;
    const QString whole = QDir::cleanPath(QDir(from).filePath(pathOfLink(address)));
    return to.isEmpty() ? whole : QDir(to).relativeFilePath(whole);
}

static std::vector<tv_stdptr<IKExObjAtom>> mediaOf(IPresentation *document)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return SUCCEEDED(document->getDrawingDataManager(data.put())) ? data->media() : std::vector<tv_stdptr<IKExObjAtom>>();
}

/// Null where links stay as they are.
static drawing::LinkFolder *placesIn(IPresentation *document, const WholeLinks::Source &source)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return source.isOther && SUCCEEDED(document->getDrawingDataManager(data.put())) ? &drawing::linkFolderOf(data->pictureStore()) : nullptr;
}

WholeLinks::WholeLinks(IPresentation *document, const Source &source)
    : m_document(document)
    , m_source(source)
    , m_media(mediaOf(document).size())
{
    tv_stdptr<IKHyperlinkMgr> links;
    if (SUCCEEDED(document->hyperlinkManager(links.put())))
        m_hyperlinks = links->GetCount();
    drawing::LinkFolder *places = placesIn(document, source);
    if (!places)
        return;
    for (const QString &file : source.known + places->allowed())
        m_known.allow(file);
    places->setIncoming([this](const QString &picture) { return moved(picture); });
}

WholeLinks::~WholeLinks()
{
    if (drawing::LinkFolder *places = placesIn(m_document, m_source))
        places->setIncoming({});
}

/// People get what they saw. Whatever else a stranger's slide names, it may have guessed. Beside their own presentation that would show without
/// a question, as even a whole path finds a file of its name there.
drawing::IncomingLink WholeLinks::moved(const QString &picture) const
{
    const QString file = localFile(picture, m_source.folder);
    if (!file.isEmpty() && !m_source.isOfStranger && (cameAlong(file, m_source.folder) || m_known.allowed().contains(QFileInfo(file).canonicalFilePath())))
        return { file, zbase::fileSource(file) };
    const QString scheme = QUrl(picture).scheme();
    const bool isFile = scheme.size() <= 1 || scheme == QLatin1String("file");
    return { isFile ? exactLink(QDir::cleanPath(QDir(m_source.folder).absoluteFilePath(pathOfLink(picture)))) : picture };
}

void WholeLinks::apply() const
{
    if (m_source.folder.isEmpty())
        return;
    const auto media = mediaOf(m_document);
    for (size_t i = m_media; i < media.size(); ++i) {
        const QString link = media[i]->data() ? QString() : media[i]->text(MediaLink), now = movedLink(link, m_source.folder, {}, m_known);
        if (now != link)
            media[i]->setText(MediaLink, now);
    }
    tv_stdptr<IKHyperlinkMgr> links;
    m_document->hyperlinkManager(links.put());
    for (int i = m_hyperlinks; links && i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        const QString address = toQString(link->GetAddress()), now = movedLink(address, m_source.folder, {}, m_known);
        if (now != address)
            link->SetAddress(wstr(now));
    }
}
