#include "vyn/shell/startup/lost_work.h"

#include "core/app/dialog/message_box.h"
#include "core/base/files_beside.h"
#include "core/runtime/exit_operations.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/ui/dialogs/macros/macro_editor.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QLocale>
#include <QSet>
#include <QTimer>

#include <algorithm>

static QString tr(const char *text)
{
    return QCoreApplication::translate("vyn_vynuil", text);
}

/// Goes on with "The program ended unexpectedly"; empty when nobody knows.
static QString whatItDid(const CrashRecord &crash)
{
    enum Operation { Command = 4, Opening = 33, Saving = 34 };
    const auto isOpen = [&crash](int number) {
        return std::any_of(crash.open.begin(), crash.open.end(),
            [number](const CrashRecord::Operation &operation) { return operation.number == number; });
    };
    if (isOpen(Saving))
        return tr(" while it saved a presentation");
    if (isOpen(Opening))
        return tr(" while it opened a presentation");
    for (const CrashRecord::Operation &operation : crash.open) {
        if (operation.number == Command && !operation.sub.isEmpty())
            return tr(" during the command “%1”").arg(operation.sub);
    }
    return crash.beside.isEmpty() ? QString() : tr(" during “%1”").arg(crash.beside.first());
}

/// For whoever watches usage on this machine, who may be nobody.
static void report(const CrashRecord &crash)
{
    const auto post = [](const char *event, ZDcInfoC::Fields fields) {
        fields.insert(QStringLiteral("version"), ZDcInfoCDetail::getVersion());
        ZDcInfoC::instance()->postGeneralEvent(QLatin1String(event), fields);
    };
    const QString program = QStringLiteral("vyn");
    QStringList state;
    for (const CrashRecord::Operation &operation : crash.open) {
        state.append(operation.information);
        post("tob_public_monitor_crash",
            { { QStringLiteral("apptype"), program }, { QStringLiteral("oper"), QString::number(operation.number) },
                { QStringLiteral("suboper"), operation.sub }, { QStringLiteral("info"), operation.information },
                { QStringLiteral("count"), QStringLiteral("1") } });
    }
    const QDateTime crashed = QFileInfo(crash.path).lastModified();
    post("tob_public_monitor_exit",
        { { QStringLiteral("app_report"), program }, { QStringLiteral("app_crash"), program }, { QStringLiteral("crash_count"), QStringLiteral("1") },
            { QStringLiteral("crash_date"), crashed.toString(QStringLiteral("yyyyMMdd")) },
            { QStringLiteral("crash_info"), QStringLiteral("#%1|%2").arg(crashed.toSecsSinceEpoch()).arg(state.join(QLatin1Char(','))) },
            { QStringLiteral("abnormal"), QStringLiteral("0") } });
}

/// Of a document: the latest backup, older ones, and the file itself. Where files of others arrive, names come again, and an older one may
/// be of another sender's: people choose that themselves.
static QStringList waysBack(const QString &path)
{
    const QString document = backup::documentOf(path);
    QStringList ways { path };
    const bool isForOthers = isForArrivals(QFileInfo(document).path());
    for (const QString &folder : isForOthers ? QStringList() : backup::folders()) {
        for (const backup::Copy &copy : backup::findAll(folder)) {
            if (copy.document == document && copy.path != path)
                ways.append(copy.path);
        }
    }
    return QFileInfo::exists(document) ? ways << document : ways;
}

/// Until it has been seen for a while, or `work` ends.
static void markTried(const QString &path, const QObject *work)
{
    constexpr int Settled = 5000; ///< milliseconds
    backup::setTried(path, true);
    QTimer::singleShot(Settled, work, [path] { backup::setTried(path, false); });
}

/// People go on where they were. A backup that can't be read gives way to the one before.
static void recover(KVApplication *application, const QString &path, bool inFront)
{
    const backup::Place place = backup::placeOf(path);
    zbase::tv_stdptr<KVPresentation> opened;
    const QObject opening;
    markTried(path, &opening);
    for (const QString &way : waysBack(path)) {
        VynOpenArgs args;
        args.activate = inFront;
        const HRESULT hr = application->presentations()->openFile(way, args, opened.put());
        if (opened || hr == IoStoppedByUser)
            break;
        if (way == path)
            backup::putAside(path);
    }
    backup::setTried(path, false); // else it would be left out, too, when the next one ends the program
    auto *window = opened ? dynamic_cast<KVDocumentWindow *>(opened->GetActiveDocumentWindow()) : nullptr;
    zbase::tv_stdptr<vynoldapi::View> view;
    if (window && place.view > 0)
        window->put_ViewType(place.view);
    if (window && place.slide > 0 && SUCCEEDED(window->get_View(view.put())))
        view->GotoSlide(place.slide);
}

/// What holds the program up whenever it is opened would keep people from all the others.
static void leaveOutTried(QStringList *lost)
{
    QStringList names;
    for (const QString &path : QStringList(*lost)) {
        if (!backup::isTried(path))
            continue;
        names.append(withFile(QStringLiteral("• %1"), backup::documentOf(path)));
        backup::putAside(path);
        lost->removeAll(path);
    }
    const QString text = tr("The program ended while it recovered this, so it doesn't open it by itself any more:\n\n%1\n\nThe copy stays among the backups.")
                             .arg(names.join(QLatin1Char('\n')));
    if (!names.isEmpty())
        zMessageBox(nullptr, text, {}, BoxInformation);
}

/// By this program, which may run on for long.
static QSet<QString> s_offered;

static QStringList findLost()
{
    QStringList lost;
    for (const QString &folder : backup::folders())
        lost += backup::findLost(folder);
    return lost;
}

static bool offer(KVApplication *application, const QVector<CrashRecord> &crashes)
{
    std::for_each(crashes.begin(), crashes.end(), report);
    const QString did = crashes.isEmpty() ? QString() : whatItDid(crashes.last());
    QStringList lost = findLost();
    leaveOutTried(&lost);
    s_offered += QSet<QString>(lost.begin(), lost.end());
    const bool wasStopped = !crashes.isEmpty() && crashes.last().isStopped;
    if (lost.isEmpty()) {
        if (!crashes.isEmpty() && !wasStopped && !KxMacroEditor::hasUnsaved()) // those open by themselves
            zrt::reportProblem(tr("The program ended unexpectedly the last time%1. There is no backup of unsaved changes.\n\n"
                                  "What it was doing stands in “%2”, which was sent to nobody.")
                                   .arg(did, crashes.last().path));
        return false;
    }
    QStringList names;
    for (const QString &path : lost) {
        const QString time = QLocale().toString(QFileInfo(path).lastModified(), QLocale::ShortFormat);
        names.append(withFile(QStringLiteral("• %1 (%2)"), backup::documentOf(path), { time }));
    }
    const QString question = tr(wasStopped ? "The program was stopped%1. These presentations have unsaved changes:\n\n%2\n\nRecover them?"
                                           : "The program ended unexpectedly%1. These presentations have unsaved changes:\n\n%2\n\nRecover them?")
                                 .arg(did, names.join(QLatin1Char('\n')));
    const int chosen = zMessageBox(nullptr, question, {}, BoxYesNoCancel | BoxQuestion | BoxUnexpected,
        { tr("Recover"), tr("Discard"), tr("Ask Later") });
    for (const QString &path : qAsConst(lost)) { // the latest first: it keeps its file and stands in front
        // Who closes the box, or isn't there to answer, is asked again next time.
        if (chosen == AnswerYes)
            recover(application, path, path == lost.first());
        else if (chosen == AnswerNo)
            backup::putAside(path);
    }
    if (chosen == AnswerYes)
        markTried(lost.first(), qApp); // now it is painted
    return chosen == AnswerYes;
}

void offerLostWork(KVApplication *application) { offer(application, takeCrashRecords()); }

bool offerWorkLostBeside(KVApplication *application)
{
    const QStringList lost = findLost();
    const auto isNew = [](const QString &path) { return !s_offered.contains(path); };
    return std::any_of(lost.begin(), lost.end(), isNew) && offer(application, takeCrashRecords());
}
