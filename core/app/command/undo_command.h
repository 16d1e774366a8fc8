#pragma once
#include "core/app/command/legacy_command.h"

class QKeyEvent;

/// The keys of the command, for windows that take keys for themselves.
bool isRedoKey(const QKeyEvent *event);

/// Takes back the last step, or several from a list. With `redo`, the other way.
class KxUndoListCommand : public KxMultiModeCommand {
    Q_OBJECT
    Q_PROPERTY(bool redo READ isRedo WRITE setRedo)
public:
    Q_INVOKABLE KxUndoListCommand(QObject *host, QObject *parent);
    bool isRedo() const { return m_redo; }
    void setRedo(bool redo) { m_redo = redo; }
    void copyProperties(KCommand *target) override;

    void update() override;
    void onTriggered() override { runSteps(1); }
    bool isTriggerable() const override { return true; }
    void beforePopup() override;

protected:
    /// How many steps the list shows.
    virtual int maximalSteps() const { return 20; }
    virtual void runSteps(int count);

private:
    QStringList steps(int limit) const;
    bool m_redo = false;
};
