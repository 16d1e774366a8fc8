#pragma once
#include "core/base/ptr.h"
#include "core/store/transaction.h"

#include <QString>

#include <functional>

class AbstractLayer;
struct IKApplication;

/// An undo step for a change of format, made only when it is started:
///     KFormatTransGuard guard(application, name, true);
///     if (KFormatStaticTransGuard::instance().isActive()) ...setDescript(name); else guard.start();
///     ...
///     guard.commit();
/// What is started and not committed is rolled back.
class KFormatTransGuard {
public:
    KFormatTransGuard(IKApplication *application, const QString &name, bool);
    ~KFormatTransGuard();
    KFormatTransGuard(const KFormatTransGuard &) = delete;
    KFormatTransGuard &operator=(const KFormatTransGuard &) = delete;

    void start();
    void commit();

private:
    IKApplication *m_application;
    QString m_name;
    zbase::tv_stdptr<IKTransactionTool> m_tool; ///< set while the step is open
};

/// The one step that spans several changes of format: a live preview, the turning of a spin box.
/// While it is active, single changes only give it their name.
class KFormatStaticTransGuard {
public:
    static KFormatStaticTransGuard &instance();

    bool isActive() const { return m_tool.get(); }
    void setDescript(const QString &name) { m_name = name; }
    /// Nests, as a slider in a dialog does: the outermost one makes the step.
    void begin(IKApplication *application);
    /// keep: commits under the last description, else rolls back.
    void end(bool keep);

private:
    KFormatStaticTransGuard() = default;
    QString m_name;
    zbase::tv_stdptr<IKTransactionTool> m_tool;
    int m_inner = 0;
};

/// Who may only read what is open in front changes none of it, by whatever button.
bool isActiveDocumentReadOnly(IKApplication *application);

/// Runs a change as one undo step. Inside the open one that spans several changes it only gives that its name.
void changeInStep(IKApplication *application, const QString &name, const std::function<void()> &change);

/// Nothing that happens in the layer and below it is recorded while the guard stands. On the document layer that
/// includes all atoms.
class TransactionLockGuard {
public:
    TransactionLockGuard(AbstractLayer *layer, bool lock);
    ~TransactionLockGuard();
    TransactionLockGuard(const TransactionLockGuard &) = delete;
    TransactionLockGuard &operator=(const TransactionLockGuard &) = delete;

private:
    AbstractLayer *m_layer;
};
