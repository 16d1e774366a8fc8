/*
 * Talks to another running process over a local socket, with one line of JSON for each request and
 * each answer. The constructor tries the sockets in turn until a process has the file open, and
 * keeps that process's number for it in m_presentation. pictureOf() and show() start from this
 * number and ask their way to the slide. One deadline, begun in the constructor, covers all of it,
 * so a new try needs a new instance.
 */
#include "vyn/application/presentation/serving/other_copy.h"

#include "core/base/files.h"
#include "core/base/real_path.h"
#include "core/base/strings.h"
#include "core/base/temporary_files.h"
#include "core/base/units.h"
#include "vyn/application/presentation/serving/linked_slide.h"

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStandardPaths>

#include <unistd.h>

/// What modules/vynapi/api_server.h tells of its sockets.
static QDir socketFolder() { return QDir(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/vyn")); }

// An answer of {"$object": 7} gives 7; an undefined one, or one that is no object, gives 0.
static int objectIn(const QJsonValue &value) { return value.toObject().value(QLatin1String("$object")).toInt(); }

OtherCopy::OtherCopy(const QString &path)
    : m_end(1000)
{
    if (_XFileCanLockForRW(wstr(path)))
        return;
    const QDir folder = socketFolder();
    // Sockets are listed under QDir::System; QDir::Files alone would leave them out.
    for (const QString &name : folder.entryList(QDir::System | QDir::Files)) {
        // The names are process ids. Others become 0 in toInt() and are passed over, as is this
        // process itself.
        if (name.toInt() > 0 && name.toInt() != ::getpid() && connectTo(folder.filePath(name), path))
            return;
    }
}

bool OtherCopy::connectTo(const QString &socket, const QString &path)
{
    // Drops the process tried before along with its unread answers, which would otherwise pass for
    // those of the next.
    m_socket.abort();
    m_socket.connectToServer(socket);
    if (!m_socket.waitForConnected(int(m_end.remainingTime())))
        return false;
    const int all = objectIn(read(0, "Presentations"));
    const int found = all ? objectIn(call(all, "Item", { path })) : 0;
    // It may be another file of that name.
    const QString open = found ? read(found, "FullName").toString() : QString();
    if (!open.isEmpty() && placeWithoutLinks(open) == placeWithoutLinks(path))
        m_presentation = found;
    return m_presentation;
}

QJsonValue OtherCopy::read(int object, const char *member)
{
    return ask({ { QStringLiteral("object"), object }, { QStringLiteral("member"), QLatin1String(member) } });
}

QJsonValue OtherCopy::call(int object, const char *member, const QJsonArray &arguments)
{
    return ask({ { QStringLiteral("object"), object }, { QStringLiteral("member"), QLatin1String(member) }, { QStringLiteral("arguments"), arguments } });
}

/// Undefined when it failed, or nobody answers.
QJsonValue OtherCopy::ask(const QJsonObject &request)
{
    if (m_end.hasExpired())
        return QJsonValue::Undefined;
    // The line break ends the request, so the JSON itself has to be compact, without any.
    m_socket.write(QJsonDocument(request).toJson(QJsonDocument::Compact) + '\n');
    while (!m_socket.canReadLine()) {
        // The remaining time is taken anew each round, so an answer that trickles in cannot
        // prolong the wait.
        if (m_end.hasExpired() || !m_socket.waitForReadyRead(int(m_end.remainingTime())))
            return QJsonValue::Undefined;
    }
    return QJsonDocument::fromJson(m_socket.readLine()).object().value(QLatin1String("result"));
}

int OtherCopy::slide(int number)
{
    const int slides = m_presentation ? objectIn(read(m_presentation, "Slides")) : 0;
    return slides ? objectIn(number ? call(slides, "FindBySlideID", { number }) : call(slides, "Item", { 1 })) : 0;
}

HRESULT OtherCopy::pictureOf(int number, QImage *picture)
{
    const int shown = slide(number);
    // A 0 may also mean that no answer came in time, so the slide is called missing only while
    // time is left.
    if (!shown)
        return m_presentation && number && !m_end.hasExpired() ? LinkedPartMissing : E_FAIL;
    const TemporaryFolder folder;
    const QString file = folder.filePath(QStringLiteral("slide.png"));
    if (call(shown, "Export", { file, QStringLiteral("png") }).isUndefined() || !picture->load(file))
        return E_FAIL;
    picture->setDotsPerMeterX(qRound(LinkedSlideDpi / MetersPerInch));
    picture->setDotsPerMeterY(qRound(LinkedSlideDpi / MetersPerInch));
    return S_OK;
}

bool OtherCopy::show(int number)
{
    const int windows = m_presentation ? objectIn(read(m_presentation, "Windows")) : 0;
    const int window = windows ? objectIn(call(windows, "Item", { 1 })) : 0;
    if (!window)
        return false;
    call(window, "Activate", {});
    // number is an id, but GotoSlide gets the slide's present index. If the slide is not found,
    // the window has still come to the front, and the result stays true.
    const int shown = number ? slide(number) : 0, view = shown ? objectIn(read(window, "View")) : 0;
    if (view)
        call(view, "GotoSlide", { read(shown, "SlideIndex").toInt() });
    return true;
}
