#pragma once
// Tabs that are on the ribbon only while they are of use.
#include "core/app/command/tab_command.h"

/// Follows the kind of the active view.
class KxVynViewContext : public KxContextCategory {
public:
    bool isOrdinary() const override { return m_without; }
    bool isCoreVisible() override;

protected:
    /// hidden, or else shown, for the given kinds of views. without: the answer while there is no view.
    KxVynViewContext(QObject *host, QObject *parent, const QString &name, bool without, std::initializer_list<int> kinds);

private:
    bool m_without;
    QVector<int> m_kinds;
};

#define VIEW_CONTEXT(Class, Name, Without, ...)                                                                        \
    class Class : public KxVynViewContext {                                                                            \
    public:                                                                                                            \
        Class(QObject *host, QObject *parent)                                                                          \
            : KxVynViewContext(host, parent, QStringLiteral(Name), Without, { __VA_ARGS__ })                           \
        {                                                                                                              \
        }                                                                                                              \
    };
VIEW_CONTEXT(KxVynHandoutMasterContext, "HandoutMaster", false, 8)
VIEW_CONTEXT(KxVynNotesMasterContext, "NotesMaster", false, 9)
VIEW_CONTEXT(KxVynDesignContext, "Design", true, 5, 8, 9, 10)
VIEW_CONTEXT(KxVynAnimationContext, "Animation", true, 5, 8, 9, 10)
VIEW_CONTEXT(KxVynTransitionsContext, "Transition", true, 5, 8, 9, 10)
VIEW_CONTEXT(KxVynSlideShowContext, "SlideShow", true, 8, 9)
#undef VIEW_CONTEXT

/// A master or layout is shown.
class KxVynSlideMasterContext : public KxContextCategory {
public:
    KxVynSlideMasterContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

class KxVynTableToolContext : public KxContextCategory {
public:
    KxVynTableToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

class KxVynChartToolContext : public KxContextCategory {
public:
    KxVynChartToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

/// One diagram is selected, or shapes of one.
class KxVynDiagramToolContext : public KxContextCategory {
public:
    KxVynDiagramToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

/// Only videos and sounds are selected.
class KxVynMediaToolContext : public KxContextCategory {
public:
    KxVynMediaToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

/// Nothing but pictures is selected.
class KxVynPictureToolContext : public KxContextCategory {
public:
    KxVynPictureToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

/// The caret stands in an equation.
class KxVynEquationToolContext : public KxContextCategory {
public:
    KxVynEquationToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;
};

class KxVynTextToolContext : public KxTextToolContext {
public:
    using KxTextToolContext::KxTextToolContext;
    bool isCoreVisible() override;
};

/// Not for what has a tab of its own: pictures, sounds, films and charts.
class KxVynShapeToolContext : public KxShapeToolContext {
public:
    using KxShapeToolContext::KxShapeToolContext;
    bool isCoreVisible() override;
};

/// Shown as long as the user wants it; the property "needShow" counts before the setting.
class KxVynStudentToolContext : public KxContextCategory {
public:
    KxVynStudentToolContext(QObject *host, QObject *parent);
    bool isCoreVisible() override;

private:
    bool m_on;
};
