#include "vyn/shell/application/close_prompt.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/auto_save.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/shell/application/edit_locker.h"
#include "vyn/shell/application/qt_application.h"
#include "vyn/ui/views/notice_bar.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

static QString button(const char *text)
{
    return QCoreApplication::translate("ClosePrompt", text);
}

static const NamedText Changed { "Do you want to save the changes you made to %s?" };
static const NamedText ChangedButReadOnly { "\"%s\" is read-only.\n Do you want to save your changes to another file?" };

/// What is saved there later would have nowhere to go.
static bool mayLeaveObjects(KVPresentation *presentation)
{
    const QStringList open = OpenedObjects::get().stillOpen(presentation);
    const QString question = QCoreApplication::translate("ClosePrompt",
        "%1 of “%2” is still open in another program. What you save there later gets lost. Do you want to close the presentation anyway?")
                                 .arg(nameList(open), nameList({ QFileInfo(presentation->fullPath()).fileName() }));
    return open.isEmpty()
        || presentation->application()->showMessageBox(question, BoxYesNo | BoxWarning | BoxSecondDefault) == AnswerYes;
}

/// Another program works in it for its user, or a dialog does that still knows its objects.
static bool isInUse(IKDocument *document)
{
    KxVynApplication *shell = KxVynApplication::instance();
    if (!shell)
        return false;
    if (shell->editLocker().lockMode(document) == KxVynEditLocker::Unlocked)
        return shell->Get_ModalLevel() > 0;
    KEditLockEvent refusal(QStringLiteral("docQueryCloseNotify"));
    QCoreApplication::sendEvent(shell, &refusal);
    return true;
}

QString folderOfNamesake(KVPresentation *presentation)
{
    if (!presentation->hasFile())
        return {};
    const QFileInfo own(presentation->fullPath());
    KVPresentations *all = presentation->application()->presentations();
    QString folder;
    for (uint32_t i = 0; KVPresentation *other = all->presentationAt(i); ++i) {
        const QFileInfo file(other->fullPath());
        if (other == presentation || file.fileName() != own.fileName() || file.path() == own.path())
            continue;
        if (file.dir().dirName() == own.dir().dirName())
            return QStringLiteral(" (%1)").arg(own.path());
        folder = QStringLiteral(" (%1)").arg(own.dir().dirName());
    }
    return folder;
}

bool mayCloseDocument(IKDocument *document, const zavQueryCloseNotify &query)
{
    auto *presentation = dynamic_cast<KVPresentation *>(document);
    if (!presentation || !query.mayPrompt || !presentation->application()->showsAlerts())
        return true;
    // Programs close what they work in themselves, and ask nobody.
    if (query.save && isInUse(document))
        return false;
    if (query.save && !mayLeaveShow(presentation))
        return false;
    // A show would cover the questions, and what was drawn in it is a change, too. Elsewhere it goes on until they are answered.
    if (query.save && (presentation->isSaved() || !isShownElsewhere(presentation)))
        leaveShow(presentation);
    presentation->saving().wait();
    // Without `save`, everything was asked before, or isn't wanted.
    if (!query.save)
        return true;
    // What is saved there is a change here.
    if (!OpenedObjects::get().closeOwn(presentation) || !mayLeaveObjects(presentation))
        return false;
    if (!presentation->isSaved()) // linked files alone ask for nothing
        presentation->saving().takeExpected();
    // Servers may be silent, and were asked in the last seconds.
    const bool isForNewer = dynamic_cast<const NewerFileQuestion *>(&query);
    if (!isForNewer && (!isNetworkPath(presentation->fullPath()) || presentation->notices().all().count(KPresentationNotices::Outdated)))
        presentation->noticeLostFile();
    if (presentation->isSaved())
        return true;
    const QString name = QFileInfo(presentation->fullPath()).fileName() + folderOfNamesake(presentation);
    QString question = withNames((presentation->IsReadOnly() ? ChangedButReadOnly : Changed).text(), { name });
    if (!presentation->autoSave().hasMore())
        question += QStringLiteral("\n\n") + QCoreApplication::translate("ClosePrompt", "If you don't, a copy stays in File > Backups for a while.");
    const int answer = KxApplication::ExecMessageBox(
        question, {}, BoxYesNoCancel | BoxWarning, { button("&Save"), button("Do&n't Save"), button("Cancel") });
    if (answer != AnswerYes) {
        // Whoever misses work later finds what was chosen.
        KxLogger::writeInfo(QStringLiteral("KPresentationSave"),
            QStringLiteral("KxVynApplication::docQueryCloseNotify::MessageBox%1 FileName=%2").arg(QLatin1String(answer == AnswerNo ? "No" : "Cancel"), presentation->fullPath()));
        return answer == AnswerNo;
    }
    leaveShow(presentation);
    return saveByUser(presentation) == S_OK;
}
