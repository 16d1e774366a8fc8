#pragma once
#include <QObject>
#include <QVariantHash>

struct IShellDialog;

/// The program's side of a dialog that the layer draws: reads and writes what the dialog shows.
class KDialogWrapperBase : public QObject {
    Q_OBJECT
public:
    virtual void initialize(IShellDialog *dialog) { m_dialog = dialog; }
    /// The dialog's parameters are new.
    virtual void paramChanged() { }

    /// Values that the dialog and its pages share. Pointers go in as quintptr.
    void setContext(const QString &name, const QVariant &value) { m_context.insert(name, value); }
    QVariant getContext(const QString &name) const { return m_context.value(name); }
    IShellDialog *dialog() const { return m_dialog; }

private:
    IShellDialog *m_dialog = nullptr;
    QVariantHash m_context;
};

struct KxDialogWrapperFactory {
    using Creator = KDialogWrapperBase *(*)();
    static void registerDialog(int id, Creator creator);
    /// Null when the dialog needs none.
    static KDialogWrapperBase *create(int id);
};
