#pragma once
// The look of the program: every colour, size hint and font comes from one theme file.
#include <QColor>
#include <QFont>
#include <QGradient>
#include <QHash>
#include <QObject>
#include <QPalette>
#include <QPointer>
#include <QVariant>

/// The colours that controls paint with; one record, so that painting looks nothing up.
struct KSkinColors {
    QColor window; ///< behind documents, title rows and status bar
    QColor surface; ///< ribbon page, panes, dialogs, menus
    QColor field; ///< inside of edits and lists
    QColor text, secondary, disabled;
    QColor line; ///< separators and frames
    QColor fieldBorder;
    QColor accent, accentText;
    QColor hover, pressed, checked, checkedHover; ///< translucent, painted over any background
    QColor shadow;
};

/// The current theme. One object for the whole program, usable from the first widget on.
class KAppSkin : public QObject {
    Q_OBJECT
public:
    enum class Mode { System, Light, Dark };

    static KAppSkin *instance();

    Mode mode() const { return m_mode; }
    /// Loads another theme file, clears the icon cache and tells every registered widget.
    void setMode(Mode mode);
    bool isDarkSkin() const { return m_dark; }

    /// Value of a class and key, else that of the class it inherits from, else of the class "common"; invalid when none.
    QVariant value(const QString &className, const QString &key) const;
    QColor color(const QString &className, const QString &key, const QColor &fallback = QColor()) const;
    const KSkinColors &colors() const { return m_colors; }
    QPalette palette() const;

Q_SIGNALS:
    void skinChanged();

private:
    KAppSkin();
    void load();
    /// Only the desktop's own colours.
    void raiseContrast();

    Mode m_mode = Mode::System;
    bool m_dark = false;
    QHash<QString, QVariantHash> m_classes;
    KSkinColors m_colors;
};
