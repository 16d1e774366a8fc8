#include "vyn/io/import/whole_links.h"

#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/link_address.h"
#include "core/base/server_files.h"
#include "core/base/strings.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/hyperlinks.h"

#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include <functional>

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

static void linkPictures(const drawing::AbstractShape *shape, const std::function<QString(const QString &)> &moved)
{
    if (IKBlipAtom *picture = shape->isLinkedPicture() ? drawing::pictureOf(shape).blip().blipAtom() : nullptr)
        picture->setFileName(moved(picture->fileName()));
    const auto *group = dynamic_cast<const drawing::GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i)
        linkPictures(group->childAt(i), moved);
}

WholeLinks::WholeLinks(IPresentation *document)
    : m_document(document)
    , m_media(mediaOf(document).size())
{
    tv_stdptr<IKHyperlinkMgr> links;
    if (SUCCEEDED(document->hyperlinkManager(links.put())))
        m_hyperlinks = links->GetCount();
}

void WholeLinks::apply(const std::vector<drawing::AbstractShape *> &shapes, const QString &folder) const
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(m_document->getDrawingDataManager(data.put())))
        return;
    const auto moved = [&](const QString &address) { return movedLink(address, folder, {}, drawing::linkFolderOf(data->pictureStore())); };
    for (const drawing::AbstractShape *shape : shapes)
        linkPictures(shape, moved);
    const auto media = data->media();
    for (size_t i = m_media; i < media.size(); ++i) {
        const QString link = media[i]->data() ? QString() : media[i]->text(MediaLink), now = moved(link);
        if (now != link)
            media[i]->setText(MediaLink, now);
    }
    tv_stdptr<IKHyperlinkMgr> links;
    m_document->hyperlinkManager(links.put());
    for (int i = m_hyperlinks; links && i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        const QString address = toQString(link->GetAddress()), now = moved(address);
        if (now != address)
            link->SetAddress(wstr(now));
    }
}
