/*
 * Fills a popup list with the kept sets of print settings and carries out what is chosen there.
 * The list is built anew whenever it is about to open; its entries lead to apply, keep or the
 * removal of a file. What apply took is kept in m_taken, and followPrinter, which runs with each
 * update, holds that set against a newly chosen printer. Both report what couldn't be taken
 * through tellFailures.
 */
#include "vyn/ui/dialogs/print/print_solutions_command.h"

#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/print_solutions.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/active_window.h"

#include <QFile>

static const KCommandRegistration<KxVynUserConfigCommand, KxMainWindow> s_command(u"KxVynUserConfigCommand");

KxVynUserConfigCommand::KxVynUserConfigCommand(QObject *host, QObject *parent)
    : KListCommand(host, parent)
{
}

void KxVynUserConfigCommand::update()
{
    setEnabled(KVApplication::getInstance()->activePresentation());
    followPrinter();
}

/// Who took a set and then another printer hears what that one can't do.
void KxVynUserConfigCommand::followPrinter()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    KVDocumentWindow *window = presentation ? getActiveDocumentWindow() : nullptr;
    KVPane *pane = window ? window->activePane() : nullptr;
    // Outside the print preview m_printer stays as it is, so a printer changed elsewhere is
    // noticed once the preview is active again.
    if (!pane || pane->GetKind() != PrintPreviewView)
        return;
    // The new name is stored before the tests below, so one change of printer is reported once.
    // From "A" to "B" the set is checked; the first time, before is empty and nothing is said.
    const QString now = KPrintHelper(presentation).GetActivePrinter(), before = std::exchange(m_printer, now);
    if (now == before || now.isEmpty() || before.isEmpty() || m_taken.isEmpty())
        return;
    const auto failed = KxPageSetupManager(presentation).checkPrinterSupport(m_taken, before);
    // The list is captured by value because it is read after this method has returned. With this
    // as context, the call is dropped if the command is destroyed first.
    QMetaObject::invokeMethod(this, [failed] { tellFailures(failed); }, Qt::QueuedConnection); // buttons are being updated
}

void KxVynUserConfigCommand::tellFailures(const QVector<KxUserConfigFailItem> &failed)
{
    QStringList lines;
    // One arg call with four texts fills all places in one pass, so a "%1" inside a value isn't
    // filled in again.
    for (const KxUserConfigFailItem &item : failed)
        lines += tr("%1: %2 (%3). Now: %4").arg(item.name, item.value, item.reason, item.instead);
    if (!lines.isEmpty())
        KVApplication::getInstance()->showMessageBox(tr("Not all settings could be taken:") + QLatin1String("\n\n") + lines.join(QLatin1Char('\n')), BoxInformation);
}

KCommand *KxVynUserConfigCommand::add(KAbstractListCommand *list, const QString &text, const std::function<void()> &run)
{
    auto *entry = new KTriggerCommand(host(), list);
    // A single & would mark a shortcut letter, so "R&D" is passed on as "R&&D" and shows as typed.
    entry->setText(QString(text).replace(QLatin1Char('&'), QLatin1String("&&")));
    connect(entry, &KCommand::triggered, this, run);
    list->addSubCommand(entry);
    return entry;
}

void KxVynUserConfigCommand::beforePopup()
{
    clearSubCommands(true);
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    const auto solutions = KxPageSetupManager::solutions();
    // The lambdas copy the solution, as the list they come from is gone when an entry is
    // triggered.
    for (const auto &solution : solutions)
        add(this, solution.name, [=] { apply(solution.path); })->setCheckedHint(presentation && KxPageSetupManager(presentation).matches(solution.path));
    if (!solutions.isEmpty())
        addSeparator();
    // An empty path is how apply knows that the defaults are wanted.
    add(this, tr("Standard Settings"), [this] { apply(QString()); });
    add(this, tr("Save Current Settings..."), [this] { keep(); });
    if (!solutions.isEmpty()) {
        auto *remove = new KListCommand(host(), this);
        remove->setText(tr("Delete"));
        for (const auto &solution : solutions)
            add(remove, solution.name, [=] { QFile::remove(solution.path); });
        addSubCommand(remove);
    }
    KListCommand::beforePopup();
}

void KxVynUserConfigCommand::apply(const QString &path)
{
    KVApplication *application = KVApplication::getInstance();
    KVPresentation *presentation = application->activePresentation();
    if (!presentation)
        return;
    KxPageSetupManager settings(presentation);
    QVector<KxUserConfigFailItem> failed;
    if (path.isEmpty())
        settings.resetToDefaults();
    else if (FAILED(settings.loadFromFile(path, &failed)))
        application->showMessageBox(tr("These settings can't be read."), BoxWarning);
    m_taken = path;
    // Listeners hear of the new options before a message about failures comes up.
    Q_EMIT applied();
    tellFailures(failed);
}

void KxVynUserConfigCommand::keep()
{
    KVApplication *application = KVApplication::getInstance();
    KVPresentation *presentation = application->activePresentation();
    QString name;
    // The tests run in this order: without a presentation nobody is asked for a name, and a name
    // of blanks counts as Cancel. "  Draft " is kept as "Draft".
    if (!presentation || !KxInputBoxDlg::getText(nullptr, tr("Print Solution"), tr("Name:"), &name) || name.trimmed().isEmpty())
        return;
    if (FAILED(KxPageSetupManager(presentation).save(name.trimmed())))
        application->showMessageBox(tr("The settings couldn't be saved."), BoxWarning);
}
