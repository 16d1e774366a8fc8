// The tab on which people mark up slides that somebody gave them. Whether it is open outlasts the program.
#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/application/application.h"
#include "core/app/command/tab_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/layer/share_info.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/io/filters/long_work.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPointer>

namespace {

class StudentCommand : public KTriggerCommand {
public:
    StudentCommand(KxMainWindow *window, QObject *parent)
        : KTriggerCommand(window, parent)
    {
        // Subclasses only supply run(), which is first called on a trigger, when the object is
        // fully built.
        connect(this, &KCommand::triggered, this, [this] { run(); });
    }

protected:
    virtual void run() = 0;
    static void post(const char *action)
    {
        ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("feature_scenario_task"),
            { { QStringLiteral("action"), QLatin1String(action) }, { QStringLiteral("category"), QStringLiteral("student_tools") },
                { QStringLiteral("from"), QStringLiteral("vyn") } });
    }
    void show(bool open, const char *action)
    {
        // Without the tab nothing happens at all: the setting is not written and no event is
        // posted.
        auto *tab = mainWindow() ? dynamic_cast<KxContextCategory *>(mainWindow()->commands()->findCommand(QStringLiteral("CT_StudentTools"))) : nullptr;
        if (!tab)
            return;
        // The raising is asked for before "needShow" makes the tab visible. Closing leaves it
        // alone.
        if (open)
            tab->setVisibleRaise(true);
        tab->setProperty("needShow", open);
        // The property works at once on the existing tab; the setting serves tabs that are made
        // later, as they read it in their constructor.
        KxSettings().setValue(QStringLiteral("Application Settings/StudentToolsOn"), open);
        post(action);
    }
};

class KxVynStudentToolCommand : public StudentCommand {
public:
    using StudentCommand::StudentCommand;

private:
    void run() override { show(true, "open"); }
};

class KxVynStudentToolCloseCommand : public StudentCommand {
public:
    using StudentCommand::StudentCommand;

private:
    void run() override
    {
        // Comes before the tab is closed and does not depend on the tab being found.
        KVApplication::getInstance()->getGlobalFilterMgr()->deActive(ShareDrawingTools); // the pen goes with its tools
        show(false, "remove");
    }
};

/// The pages as others read them, beside the presentation, in the program that shows such documents. An older copy with marks of its own stays.
class KxVynAnnoteAsPdfCommand : public StudentCommand {
public:
    using StudentCommand::StudentCommand;
    void update() override { setEnabled(KVApplication::getInstance()->activePresentation()); }

private:
    void run() override
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // Saving comes first, as the name of the PDF is taken from the file's path. If it does not
        // return S_OK, nothing is exported.
        if (!presentation || saveByUser(presentation) != S_OK)
            return;
        const QFileInfo file(presentation->fullPath());
        const QString name = file.path() + QLatin1Char('/') + file.completeBaseName();
        PdfRequest pages;
        pages.asSlides = true;
        pages.path = name + QLatin1String(".pdf");
        // Looks for the first free name: for "talk.pptx" it tries "talk.pdf", then "talk (2).pdf",
        // then "talk (3).pdf", so no existing file is chosen.
        for (int i = 2; QFileInfo::exists(pages.path); ++i)
            pages.path = QStringLiteral("%1 (%2).pdf").arg(name).arg(i);
        // Filled either by startPdf() or by the finished signal; empty means that no problem was
        // reported.
        QString problem;
        bool hasEnded = false;
        // The job can be deleted while waitFor() runs. The guarded pointer then turns null, which
        // is why it is tested again after the wait.
        const QPointer<CopyJob> job = startPdf(presentation, pages, &problem);
        if (job) {
            // The lambda writes to local variables by reference, so it must not be called after
            // run() has returned.
            QObject::connect(job, &CopyJob::finished, job, [&](const QString &why) { hasEnded = true, problem = why; });
            if (waitFor(QCoreApplication::translate("KxExportToPDFProgressDlg", "Export to PDF File"), [&] { return hasEnded; }) != S_OK && job) {
                // Disconnecting before cancelling keeps a late finished signal from reaching those
                // variables. This way out shows no message.
                job->disconnect();
                return job->cancel();
            }
        }
        if (!problem.isEmpty())
            KxApplication::messageBox(problem, BoxWarning);
        // Reached after a success, a failure or a job that never started. The event is posted only
        // if there was no problem and the document could be opened.
        if (!problem.isEmpty() || !Gate::openOwn(QUrl::fromLocalFile(pages.path)))
            return;
        post("exportpdf_annotate");
    }
};

const KCommandRegistration<KxVynStudentToolCommand, KxMainWindow> open(u"KxVynStudentToolCommand");
const KCommandRegistration<KxVynStudentToolCloseCommand, KxMainWindow> close(u"KxVynStudentToolCloseCommand");
const KCommandRegistration<KxVynAnnoteAsPdfCommand, KxMainWindow> annotate(u"KxVynAnnoteAsPdfCommand");

}
