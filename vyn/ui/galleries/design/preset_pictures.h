#pragma once
// Ready-made slides as a presentation would show them: in the design that they take when they come in.
#include <QHash>
#include <QObject>
#include <QPixmap>

struct IMaster;

class PresetPictures : public QObject {
    Q_OBJECT
public:
    static PresetPictures *instance();

    /// Of the slide that a new one would follow in the active presentation; null without one.
    static IMaster *designOfNewSlides();
    /// Forgets pictures in another design. Asked whenever a gallery opens.
    void followDesign();
    /// The shipped picture, in the first design's colours, until its own is painted.
    QPixmap pictureOf(const QString &preset);

Q_SIGNALS:
    void painted();

private:
    void paintNext();

    QByteArray m_design; ///< what it looks like
    QHash<QString, QPixmap> m_pictures; ///< null: on its way
    QStringList m_wanted;
};
