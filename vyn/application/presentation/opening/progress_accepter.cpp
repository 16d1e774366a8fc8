/*
 * Turns the state of the first running work into progress notices for the application and one main
 * window. Each change of the running works leads to update(), which drops reports that come too
 * quickly and passes the rest to ReportText(). The window is chosen at the first report and kept
 * until the empty text that ends the series.
 */
#include "vyn/application/presentation/opening/progress_accepter.h"

#include "core/base/notify_records.h"
#include "core/runtime/running_work.h"
#include "vyn/application/application.h"

#include <QFileInfo>

KVynIOProgressAccepter::KVynIOProgressAccepter(KVApplication *application)
    : m_application(application)
{
    connect(KRunningWorks::instance(), &KRunningWorks::changed, this, &KVynIOProgressAccepter::update);
}

QString KVynIOProgressAccepter::shortFileName(const QString &path)
{
    // "VeryLongName.pptx" has a stem of 12 characters, one too many, and becomes
    // "VeryLon...ame.pptx". A stem of 11 stays whole.
    constexpr int Longest = 11, Begin = 7, End = 3;
    const QString name = QFileInfo(path).fileName();
    const int point = name.lastIndexOf(QLatin1Char('.'));
    const int stem = point < 0 ? name.size() : point;
    return stem > Longest ? name.left(Begin) + QLatin1String("...") + name.mid(stem - End) : name;
}

void KVynIOProgressAccepter::update()
{
    constexpr int Pause = 800; ///< milliseconds between two reports of the same work
    const KRunningWork *work = KRunningWork::all().value(0);
    if (!work || work->isDone()) {
        if (m_hasText)
            ReportText({}, 0);
        return;
    }
    // Work with another title is reported at once, without the pause.
    if (m_hasText && m_title == work->title() && m_lastReport.elapsed() < Pause)
        return;
    m_title = work->title();
    const int percent = qMax(0, work->percent());
    ReportText(QStringLiteral("%1 %2%").arg(m_title).arg(percent, 2), percent);
}

void KVynIOProgressAccepter::ReportText(const QString &text, int percent)
{
    m_hasText = !text.isEmpty();
    m_lastReport.start();
    const auto tell = [&](IKCoreObject *listened) {
        zavNotfiyArg4<const WCHAR *, int, int, int> report(NotifyProgress, listened, wstr(text), m_hasText, percent, 0);
        listened->FireCoreNotify(&report);
    };
    tell(m_application);
    if (!m_target)
        m_target = m_application->activeMainWindow();
    if (m_target)
        tell(m_target.get());
    if (!m_hasText)
        m_target.reset();
}
