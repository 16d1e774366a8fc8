#pragma once
// Ready-made slides: files that people keep in the folder "Slides" beside their templates, and those that a service offers.
#include "core/base/types.h"

#include <QObject>
#include <QPixmap>
#include <QSet>
#include <QUrl>
#include <QVector>

class KVPresentation;

struct SlideTemplate {
    QString name;
    QString file; ///< empty: it still lies with the service
    QUrl address {}, picture {};
    QByteArray md5 {};
    QString kind {}; ///< cover, catalog, body, transition or ending
    QString password {}; ///< some services lock their files
    QVector<QUrl> fonts {}; ///< that it needs
};

/// The service is the address "slides" of the settings, any web server with a file "slides.json" there: a list of
/// objects with name, file, picture, md5, kind, fonts (a list of files) and, for locked files, file_key.
class KTemplateStore : public QObject {
    Q_OBJECT
public:
    static KTemplateStore *instance();

    /// Reads the folders anew. What the service offers comes later, once somebody has opened the gallery.
    QVector<SlideTemplate> slides() const;
    /// design: by which the service knows the design that its slides shall match; empty: any.
    void askService(const QString &design = {});
    /// Sends the design of the shown slide, once people agreed, and asks for slides that match it.
    void askForMatches(KVPresentation *presentation);
    /// People agreed that its design may go to the service. asks: once, unless they did.
    bool mayBeSent(KVPresentation *presentation, bool asks);
    /// Null until it is there.
    QPixmap pictureOf(const SlideTemplate &slide);
    enum Design { DesignOfNeighbour, OwnDesign };
    /// Behind the selected slides, once it has arrived.
    void insert(const SlideTemplate &slide, Design design = DesignOfNeighbour);
    /// The service's first slide of this kind.
    void insertKind(const QString &kind);

Q_SIGNALS:
    void changed();

private:
    void readList(const QByteArray &json);

    void sendDesign(KVPresentation *presentation);

    bool m_hasAsked = false;
    QString m_wantedKind; ///< goes in as soon as the service's list has come
    QSet<QString> m_agreed; ///< presentations whose design may be sent, by their identity
    QVector<SlideTemplate> m_offered;
    QHash<QString, QPixmap> m_pictures; ///< by file and time, or by address
};

/// What the name of a file from elsewhere may be here; empty when it is no presentation.
QString localTemplateName(const QUrl &address);
