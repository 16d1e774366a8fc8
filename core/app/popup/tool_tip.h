#pragma once
#include <QHash>
#include <QRect>
#include <QString>
#include <QVariantMap>

class KCommand;
class QHelpEvent;
class QWidget;

/// A tool tip with title, text, link and picture, found by the key that a command names.
class KTip {
public:
    QString tipTitle() const { return m_title; }
    QString tipContent() const { return m_content; }
    QString tipLink() const { return m_link; }
    QString tipPicUrl() const { return m_picture; }
    QString tipPicPosition() const { return m_picturePosition; }
    QString tipLinkUrl() const { return m_linkUrl; }

private:
    friend class KTips;
    QString m_title, m_content, m_link, m_picture, m_picturePosition, m_linkUrl;
};

/// All rich tips, read from the resources when the first one is asked for.
class KTips {
public:
    /// Null when nobody wrote one.
    const KTip *getTip(const QString &key);

private:
    QHash<QString, KTip> m_tips;
    bool m_read = false;
};

class KToolTip {
public:
    /// The text as it stands. Names and hints from documents and files may look like markup, which would lead to any file.
    static void showPlainText(const QPoint &position, const QString &text, QWidget *anchor = nullptr, const QRect &area = QRect());
    /// For the tips that widgets and items of lists carry; false when nothing in them looks like markup.
    static bool showPlainTipOf(QWidget *widget, const QHelpEvent &event);
    static void showText(const QPoint &position, const QString &title, const QString &content, const QString &link = QString(),
        const QString &picture = QString(), const QString &picturePosition = QString(), const QString &linkUrl = QString(),
        QWidget *anchor = nullptr, const QRect &area = QRect(), const QString & = QString(), bool = false,
        const QVariantMap & = QVariantMap(), bool = false);
    /// The command's rich tip, else its name, keys and what it does; false when there is nothing to say.
    static bool showForCommand(KCommand *command, QWidget *anchor, const QPoint &position);
    /// Why its button is greyed; empty when nobody says.
    static QString reasonOff(KCommand *command);
};
