#pragma once
// Shows a choice in the document while the pointer rests on it, and takes it back when it leaves.
#include "core/base/ptr.h"
#include "core/store/transaction.h"

#include <QObject>
#include <QPointer>
#include <QVariantList>
#include <QWidget>

class KTransPreview : public QObject {
    Q_OBJECT
public:
    explicit KTransPreview(QObject *command);
    ~KTransPreview() override;

    bool isInPreview() const { return m_tool.get(); }
    /// Takes back what is only tried: scripts, commands, undo and saving call it first, or their work would go along with
    /// it. Does nothing while the preview itself makes its change.
    static void endCurrent();
    /// True while a change is made that will be taken back: nobody asks questions or keeps pointers from there.
    static bool isApplying();
    /// Whether the user wants previews; the program sets who knows it.
    static bool isWanted() { return !s_isWanted || s_isWanted(); }
    static void setWanted(bool (*isWanted)()) { s_isWanted = isWanted; }
    /// Keeps the change as one undo step, or takes it back.
    virtual void endPreview(bool keep);

Q_SIGNALS:
    /// Make the change now; it lies in an open step.
    void doPreview(const QVariantList &arguments);

protected:
    bool begin(const QString &name, const QVariantList &arguments);

private:
    void repaint();

    static KTransPreview *s_current;
    static bool (*s_isWanted)();
    bool m_isApplying = false;
    zbase::tv_stdptr<IKTransactionTool> m_tool;
    QString m_name;
};

class KTransPreviewEx : public KTransPreview {
    Q_OBJECT
public:
    using KTransPreview::KTransPreview;
    /// Takes an earlier preview back first.
    void beginPreviewEx(const QString &name, const QVariantList &arguments);
};
