#include "vyn/ui/online/newslide/master_upload.h"

#include "core/base/com_object.h"
#include "core/base/stream.h"
#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/paint/variant_image.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layout.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDate>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>

using namespace drawing;
using zbase::tv_stdptr;

namespace beautify {

// ---- The copy

static QByteArray exported(IPresentation *presentation, const PageList &pages)
{
    tv_stdptr<IStream> stream;
    return SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && SUCCEEDED(exportPages(stream.get(), presentation, pages)) ? readWholeStream(stream.get())
                                                                                                                      : QByteArray();
}

namespace {

/// Makes pictures small. Those that several shapes show stay one.
class CompressOp {
public:
    explicit CompressOp(IKPictureStore *store)
        : m_store(store)
    {
    }
    void visit(const GroupShape *group)
    {
        for (int i = 0; i < group->childCount(); ++i) {
            AbstractShape *shape = group->childAt(i);
            if (const auto *inner = dynamic_cast<const GroupShape *>(shape)) {
                visit(inner);
                continue;
            }
            if (shape->hasMedia())
                shape->removeMedia();
            if (Fill picture = pictureOf(shape); compressBlip(&picture))
                setPictureOf(shape, picture);
            visitFill(shape);
        }
    }
    void visitFill(AbstractShape *shape)
    {
        if (Fill fill = shape->fill(); compressBlip(&fill))
            shape->setFill(fill);
    }

private:
    bool compressBlip(Fill *fill)
    {
        constexpr int Longest = 450, Dpi = 200, SmallEnough = 100 << 10;
        IKBlipAtom *old = fill->type() == FillPicture ? fill->blip().blipAtom() : nullptr;
        if (!old || !old->source())
            return false;
        const bool isVector = old->type() == BlipEmf || old->type() == BlipWmf;
        if (!isVector && old->source()->size() < SmallEnough)
            return false;
        tv_stdptr<IKBlipAtom> &small = m_done[old];
        if (!small) {
            const zpt::VariantImage whole = old->image();
            QImage image = whole.toImage(QSize(whole.orgWidth(), whole.orgHeight()).scaled(Longest, Longest, Qt::KeepAspectRatio));
            if (std::max(image.width(), image.height()) > Longest)
                image = image.scaled(Longest, Longest, Qt::KeepAspectRatio, Qt::SmoothTransformation);
            image.setDotsPerMeterX(qRound(Dpi / MetersPerInch));
            image.setDotsPerMeterY(qRound(Dpi / MetersPerInch));
            // Photos would grow tenfold as anything else.
            if (FAILED(m_store->createFromImage(old->type() == BlipJpeg ? BlipJpeg : BlipPng, image, small.put())))
                return false;
        }
        fill->setBlip(Blip(small.get()));
        return true;
    }

    IKPictureStore *const m_store;
    std::map<IKBlipAtom *, tv_stdptr<IKBlipAtom>> m_done;
};

}

QByteArray makeMasterCopy(ISlideBase *slide)
{
    ISlideBase *top = slide;
    while (top && top->getFollowedSlide())
        top = top->getFollowedSlide();
    auto *master = dynamic_cast<IMaster *>(top);
    if (!master)
        return {};
    static const NamedText usual[] = { "Title Only", "Blank",
        "Title and Content", "Content Only" };
    PageList pages;
    for (int i = 0; i < master->followLayoutCount(); ++i) {
        const WCHAR *name = nullptr;
        ISlideLayout *layout = master->followLayout(i);
        if (SUCCEEDED(layout->getName(&name))
            && std::any_of(std::begin(usual), std::end(usual), [&](const NamedText &each) { return each.text() == toQString(name); }))
            pages.push_back(layout);
    }
    if (pages.empty())
        pages.push_back(master);
    const UnpackedCopy copy(exported(master->getPresentation(), pages));
    tv_stdptr<IKDrawingDataMgr> data;
    IMaster *small = copy.get() ? copy.get()->designs()->masterItem(0) : nullptr;
    if (!small || FAILED(copy.get()->getDrawingDataManager(data.put())))
        return {};
    CompressOp compress(data->pictureStore());
    PageList left { small };
    for (int i = 0; i < small->followLayoutCount(); ++i)
        left.push_back(small->followLayout(i));
    for (ISlideBase *page : left) {
        compress.visit(page->getShapeTree());
        if (VynBackground *background = page->getBackground(0))
            compress.visitFill(background);
    }
    return exported(copy.get(), { small });
}

// ---- The way there

QString signVariant(const QVariant &value, const QString &key)
{
    QString all;
    switch (int(value.type())) {
    case QVariant::Map: {
        const QVariantMap map = value.toMap(); // in order
        for (auto entry = map.begin(); entry != map.end(); ++entry) {
            if (!entry->isNull())
                all += entry.key() + QLatin1Char('=') + signVariant(*entry, {});
        }
        break;
    }
    case QVariant::List: {
        const QVariantList list = value.toList();
        for (int i = 0; i < list.size(); ++i) {
            if (!list[i].isNull())
                all += QString::number(i) + QLatin1Char('=') + signVariant(list[i], {});
        }
        break;
    }
    case QVariant::Bool: all = value.toBool() ? QStringLiteral("1") : QString(); break;
    case QVariant::String:
    case QVariant::Int: all = value.toString(); break;
    }
    return key.isEmpty() ? all : QString::fromLatin1(QCryptographicHash::hash((all + key).toUtf8(), QCryptographicHash::Md5).toHex());
}

/// Shared with the service; never shown and never logged.
static QString sharedKey()
{
    zbase::tv_bstr key;
    _zav_RegQueryValue(RootVyn, u"Services", u"slidesKey", key.put());
    return key.toQString();
}

QString requestDigest(const QString &text)
{
    const auto hash = [](QByteArray data, int times) {
        while (times--)
            data = QCryptographicHash::hash(data, QCryptographicHash::Md5).toHex();
        return data;
    };
    if (text.isEmpty())
        return {};
    const QByteArray name = hash(text.toUtf8(), 2), key = hash(sharedKey().toUtf8(), 1);
    QByteArray mixed;
    for (int i = 0; i < name.size(); i += 4)
        mixed += name.mid(i, 4) + key.mid(key.size() - 4 - i, 4);
    return QString::fromLatin1(hash(mixed, 3));
}

static constexpr char kService[] = "slides", kBucket[] = "designs";

KxUploadMaster::KxUploadMaster(QObject *parent)
    : QObject(parent)
{
}

void KxUploadMaster::end(const QString &failure)
{
    if (failure.isEmpty())
        m_key = m_wantedKey;
    Q_EMIT sendUploadFileKey(m_key, failure);
}

void KxUploadMaster::upload(const QByteArray &file)
{
    const QString address = KDomainMgr::getInstance()->getDomainUrl(QLatin1String(kService));
    const QString name = QStringLiteral("/temp/%1/pptx/%2.pptx")
                             .arg(QDate::currentDate().toString(QStringLiteral("yyyyMMdd")),
                                 QString::fromLatin1(QCryptographicHash::hash(QUuid::createUuid().toString().toUtf8(), QCryptographicHash::Md5).toHex()));
    QVariantMap request { { QStringLiteral("bucket"), QLatin1String(kBucket) }, { QStringLiteral("method"), QStringLiteral("PUT") },
        { QStringLiteral("resource"), name }, { QStringLiteral("headers"), QStringLiteral("x-zss-acl:private\nx-zss-server-side-encryption:AES256") } };
    request.insert(QStringLiteral("sig"), signVariant(request, sharedKey()));
    ZDownloadParams params { NetworkPermit::forService(QLatin1String(kService)), QUrl(address + (address.endsWith(QLatin1Char('/')) ? "token" : "/token")) };
    params.verb = "POST";
    params.body = QJsonDocument::fromVariant(request).toJson(QJsonDocument::Compact);
    params.headers = { { "Content-Type", "application/json" } };
    auto *task = new ZDownloadTask(params, QCoreApplication::translate("vyn_vynuil", "Sending the design"), this);
    connect(task, &ZDownloadTask::onSuccess, this, [this, task, file](TASKID, const QString &, const QByteArray &answer) {
        task->deleteLater();
        const QJsonObject all = QJsonDocument::fromJson(answer).object();
        const QJsonObject token = all[QLatin1String("data")].toObject();
        if (all[QLatin1String("result")].toString() != QLatin1String("ok") || token[QLatin1String("authorization")].toString().isEmpty())
            return end(QCoreApplication::translate("vyn_vynuil", "The service takes no designs."));
        putFile(file, token);
    });
    connect(task, &ZDownloadTask::onError, this, [this, task](TASKID, const ZDownloadErrorInfo &error) {
        task->deleteLater();
        end(error.message);
    });
    task->run();
}

void KxUploadMaster::putFile(const QByteArray &file, const QJsonObject &token)
{
    const auto text = [&token](const char *name) { return token[QLatin1String(name)].toString(); };
    m_wantedKey = text("object_key");
    // Stores in the web have a host for each bucket; one without a scheme lies with the service and has a folder.
    const QString service = KDomainMgr::getInstance()->getDomainUrl(QLatin1String(kService)), domain = text("domain"), separator = QStringLiteral("://");
    const int host = domain.indexOf(separator) + separator.size();
    const QString root = domain.contains(separator) ? QString(domain).insert(host, QLatin1String(kBucket) + QLatin1Char('.'))
                                                    : QUrl(service).scheme() + separator + domain + QLatin1Char('/') + QLatin1String(kBucket);
    ZDownloadParams params { NetworkPermit::forService(QLatin1String(kService)), QUrl(root + QLatin1Char('/') + m_wantedKey) };
    params.verb = "PUT";
    params.body = file;
    // The design is for nobody but the service. What the request for the token named is signed with it.
    params.headers = { { "Authorization", text("authorization").toUtf8() }, { "Date", text("date").toUtf8() }, { "x-zss-acl", "private" },
        { "x-zss-server-side-encryption", "AES256" } };
    auto *task = new ZDownloadTask(params, QCoreApplication::translate("vyn_vynuil", "Sending the design"), this);
    connect(task, &ZDownloadTask::onSuccess, this, [this, task] {
        task->deleteLater();
        end({});
    });
    connect(task, &ZDownloadTask::onError, this, [this, task](TASKID, const ZDownloadErrorInfo &error) {
        task->deleteLater();
        end(error.message);
    });
    task->run();
}

KxUploadMasters *KxUploadMasters::of(KVPresentation *presentation)
{
    const QString name = QStringLiteral("KxUploadMasters");
    QObject *known = presentation->notices().findChild<QObject *>(name, Qt::FindDirectChildrenOnly);
    if (known)
        return static_cast<KxUploadMasters *>(known);
    auto *made = new KxUploadMasters;
    made->setObjectName(name);
    made->setParent(&presentation->notices());
    return made;
}

void KxUploadMasters::insert(const QString &master, KxUploadMaster *upload)
{
    upload->setParent(this);
    delete std::exchange(m_uploads[master], upload);
}

void KxUploadMasters::stop(const QString &master)
{
    const KxUploadMaster *upload = find(master);
    if (upload && upload->uploadKey().isEmpty())
        delete m_uploads.take(master);
}

void KxUploadMasters::clear()
{
    qDeleteAll(std::exchange(m_uploads, {}));
}

}
