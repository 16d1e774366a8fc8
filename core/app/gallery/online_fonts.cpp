/*
 * Offers the fonts that a service lists and loads one of them when it is chosen. Asking for the
 * families starts the download of fonts.json, whose entries fill m_offered before changed() is
 * sent. fetch() looks a family up there, downloads its file with the checksum and gives the bytes
 * to the embedded fonts. The helper wraps fetch() for a command: it asks before the download and
 * again afterwards whether the font is still wanted, then deletes itself.
 */
#include "core/app/gallery/online_fonts.h"

#include "core/runtime/downloads.h"
#include "core/text/embedded_fonts.h"
#include "core/text/fonts.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPointer>

static constexpr char kService[] = "fonts";

KxOnlineFontController *KxOnlineFontController::instance()
{
    static KxOnlineFontController *const controller = [] {
        auto *made = new KxOnlineFontController;
        made->setParent(qApp);
        return made;
    }();
    return controller;
}

QStringList KxOnlineFontController::families()
{
    askService();
    return m_offered.keys();
}

void KxOnlineFontController::askService()
{
    const QString address = KDomainMgr::getInstance()->getDomainFolder(QLatin1String(kService));
    // An address that was asked already ends here, so families() may be called often. Without a
    // service the first call ends here, too, as m_asked starts empty.
    if (address == m_asked)
        return;
    m_asked = address;
    m_offered.clear();
    if (address.isEmpty())
        return;
    auto *task = new ZDownloadTask({ NetworkPermit::forService(QLatin1String(kService)), QUrl(address).resolved(QUrl(QStringLiteral("fonts.json"))) },
        tr("Looking for fonts"), this);
    connect(task, &ZDownloadTask::onSuccess, this, [this, task, address](TASKID, const QString &, const QByteArray &answer) {
        task->deleteLater();
        for (const QJsonValue &value : QJsonDocument::fromJson(answer).array()) {
            const QString name = value[QLatin1String("name")].toString(), file = value[QLatin1String("file")].toString();
            if (!name.isEmpty() && !file.isEmpty() && TxFonts::installedFamily(name).isEmpty())
                m_offered.insert(name, { QUrl(address).resolved(QUrl(file)), value[QLatin1String("md5")].toString().toLatin1() });
        }
        Q_EMIT changed();
    });
    // Whoever looks for a font finds those that are here.
    connect(task, &ZDownloadTask::onError, this, [this, task] {
        task->deleteLater();
        // Forgets the address, or the check at the top would keep the next families() from trying
        // again.
        m_asked.clear();
    });
    task->run();
}

void KxOnlineFontController::fetch(const QString &family, const std::function<void(const QString &)> &done)
{
    const auto font = m_offered.constFind(family);
    // Here done is called before fetch() returns; otherwise it comes later, from the task.
    if (font == m_offered.constEnd())
        return done({});
    ZDownloadParams params { NetworkPermit::forService(QLatin1String(kService)), font->address };
    params.md5 = font->md5;
    auto *task = new ZDownloadTask(params, family, this);
    connect(task, &ZDownloadTask::onSuccess, this, [=](TASKID, const QString &, const QByteArray &answer) {
        task->deleteLater();
        QString name = family;
        const TxEmbeddedFonts::Result result = TxEmbeddedFonts::load(answer, &name);
        const bool isHere = result == TxEmbeddedFonts::Loaded || result == TxEmbeddedFonts::Known;
        // A font that is here is no longer offered: isOnlineFont() is false for it from now on.
        if (isHere)
            m_offered.remove(family);
        done(isHere ? name : QString());
    });
    connect(task, &ZDownloadTask::onError, this, [=] {
        task->deleteLater();
        done({});
    });
    task->run();
}

void KxOnlineFontResumeHelper::start(const QString &family, const std::function<void(const QString &)> &apply)
{
    if (!prepareSaveStep())
        return deleteLater();
    // The task belongs to the controller and can outlast this helper, so the callback looks
    // whether it is still there.
    const QPointer<KxOnlineFontResumeHelper> self(this);
    KxOnlineFontController::instance()->fetch(family, [self, apply](const QString &found) {
        if (!self)
            return;
        if (self->prepareResumeStep())
            apply(found);
        self->deleteLater();
    });
}
