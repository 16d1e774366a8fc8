/*
 * Offers undo, or redo when m_redo is set, as a button with a list of recent steps. update() asks
 * the core's transaction tool for the next step to set the text and enabled state, beforePopup()
 * builds the list afresh, and both the button and the entries end in runSteps(). The tool is
 * looked up for each use and may be null when there is no application.
 */
#include "core/app/command/undo_command.h"

#include "core/app/application/application.h"
#include "core/base/memory.h"
#include "core/base/strings.h"
#include "core/layer/application.h"
#include "core/store/transaction.h"

#include <QKeyEvent>

namespace {

IKTextTransactionTool *tool()
{
    IKApplication *application = KxApplication::coreApplication();
    return application ? GetTransactionTool(application) : nullptr;
}

}

bool isRedoKey(const QKeyEvent *event)
{
    // Desktops know only one of them.
    const int keys = int(event->modifiers()) | event->key();
    // Compares the whole combination, so Ctrl+Y matches but Ctrl+Shift+Y doesn't.
    return keys == int(Qt::ControlModifier) + Qt::Key_Y || keys == int(Qt::ControlModifier | Qt::ShiftModifier) + Qt::Key_Z;
}

KxUndoListCommand::KxUndoListCommand(QObject *host, QObject *parent)
    : KxMultiModeCommand(host, parent)
{
}

void KxUndoListCommand::copyProperties(KCommand *target)
{
    KxMultiModeCommand::copyProperties(target);
    // Without it a copy would fall back to undo, the default of m_redo.
    target->setProperty("redo", m_redo);
}

QStringList KxUndoListCommand::steps(int limit) const
{
    QStringList names;
    BSTR *list = nullptr;
    int count = 0;
    IKTextTransactionTool *tool = ::tool();
    if (!tool || FAILED(m_redo ? tool->GetRedoList(&list, limit, &count) : tool->GetUndoList(&list, limit, &count)))
        return names;
    for (int i = 0; i < count; ++i) {
        names.append(toQString(list[i]));
        // The caller owns the strings as well as the array: each string is freed after copying,
        // the array after the loop.
        SysFreeString(list[i]);
    }
    CoTaskMemFree(list);
    return names;
}

void KxUndoListCommand::update()
{
    const IKTextTransactionTool *open = tool();
    const QStringList next = open ? steps(1) : QStringList();
    const KCommandChangedBlockHelpObject block(this);
    // Tests the list, not the name: a step without a name still enables the command, with plain
    // "Undo" or "Redo" as its text.
    setEnabled(!next.isEmpty());
    const QString name = next.value(0);
    setText(m_redo ? (name.isEmpty() ? tr("Redo") : tr("Redo %1").arg(name)) : name.isEmpty() ? tr("Undo") : tr("Undo %1").arg(name));
}

void KxUndoListCommand::beforePopup()
{
    clearSubCommands(true);
    int count = 0;
    for (const QString &name : steps(maximalSteps())) {
        auto *step = new KTriggerCommand(host(), this);
        // A single & would mark a shortcut letter in the menu, so "A & B" is passed as "A && B".
        step->setText(name.isEmpty() ? tr("Change") : QString(name).replace(QLatin1Char('&'), QLatin1String("&&")));
        step->setFlag(RunAtOnce);
        ++count;
        // Captures the count by value, so the third entry runs three steps.
        connect(step, &KCommand::triggered, this, [this, count] { runSteps(count); });
        addSubCommand(step);
    }
    KxMultiModeCommand::beforePopup();
}

void KxUndoListCommand::runSteps(int count)
{
    IKTextTransactionTool *tool = ::tool();
    if (!tool)
        return;
    // What is being typed is a step of its own.
    tool->EndCacheTrans();
    m_redo ? tool->Redo(0, count) : tool->Undo(0, count);
}
