#include "vyn/io/import/whole_links.h"

#include "core/base/files.h"
#include "core/base/server_files.h"
#include "core/base/strings.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/picture_colors.h"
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

QString fileBeside(const QString &address, const QString &folder)
{
    const bool isRelative = QUrl(address).isRelative() && QDir::isRelativePath(address);
    return !address.isEmpty() && (isRelative || localFile(address, {}).isEmpty()) ? localFile(address, folder) : QString();
}

static std::vector<tv_stdptr<IKExObjAtom>> mediaOf(IPresentation *document)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return SUCCEEDED(document->getDrawingDataManager(data.put())) ? data->media() : std::vector<tv_stdptr<IKExObjAtom>>();
}

static void linkPictures(const drawing::AbstractShape *shape, const QString &folder)
{
    IKBlipAtom *picture = shape->isLinkedPicture() ? drawing::pictureOf(shape).blip().blipAtom() : nullptr;
    const QString file = picture ? fileBeside(picture->fileName(), folder) : QString();
    if (!file.isEmpty())
        picture->setFileName(file);
    const auto *group = dynamic_cast<const drawing::GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i)
        linkPictures(group->childAt(i), folder);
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
    for (const drawing::AbstractShape *shape : shapes)
        linkPictures(shape, folder);
    const auto media = mediaOf(m_document);
    for (size_t i = m_media; i < media.size(); ++i) {
        const QString file = media[i]->data() ? QString() : fileBeside(media[i]->text(MediaLink), folder);
        if (!file.isEmpty())
            media[i]->setText(MediaLink, file);
    }
    tv_stdptr<IKHyperlinkMgr> links;
    m_document->hyperlinkManager(links.put());
    for (int i = m_hyperlinks; links && i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        const QString file = fileBeside(toQString(link->GetAddress()), folder);
        if (!file.isEmpty())
            link->SetAddress(wstr(file));
    }
}
