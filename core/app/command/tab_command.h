#pragma once
// Ribbon tabs; some appear only while they are of use.
#include "core/app/command/command.h"

struct IKShapeRange;
struct IKView;

class KRbTabCommand : public KListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KRbTabCommand(QObject *host, QObject *parent);
    /// One of those that are always there, or looks like them.
    virtual bool isOrdinary() const { return true; }
    /// False: the user took it off the ribbon.
    bool isWanted() const { return m_isWanted; }
    void setWanted(bool on) { m_isWanted = on; }

private:
    bool m_isWanted = true;
};

class KContextCategoryCommand : public KRbTabCommand {
    Q_OBJECT
public:
    KContextCategoryCommand(QObject *host, QObject *parent);
    void setContextName(const QString &name) { m_context = name; }

private:
    QString m_context;
};

class KxContextCategory : public KContextCategoryCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxContextCategory(QObject *host, QObject *parent);

    /// Names the colour of the tab in the theme class "KRbTabWidget"; empty for the common one.
    virtual QString getContextThemeTag() { return QString(); }
    bool isOrdinary() const override { return false; }
    /// Whether the tab belongs on the ribbon for what is selected now. Asked after each idle pass.
    virtual bool isCoreVisible() { return false; }
    /// The tab comes to the front: at once, or when it appears the next time.
    void setVisibleRaise(bool on);
    bool takeVisibleRaise() { return std::exchange(m_raise, false); }
    /// The same once for each object that it has tools for; only compared. Null: it has nothing to come for.
    void raiseFor(const void *object);

    static IKView *_getCoreView(QObject *host);
    /// The shapes selected in the active view; the caller releases them.
    static bool _getShapeRange(QObject *host, IKShapeRange **range);

private:
    bool m_raise = false;
    const void *m_raisedFor = nullptr;
};

class KxShapeToolContext : public KxContextCategory {
    Q_OBJECT
public:
    Q_INVOKABLE KxShapeToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

class KxTextToolContext : public KxShapeToolContext {
    Q_OBJECT
public:
    Q_INVOKABLE KxTextToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};
