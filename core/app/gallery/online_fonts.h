#pragma once
// Fonts of a service, for people who gave its address.
#include <QMap>
#include <QObject>
#include <QUrl>

#include <functional>

/// Fetches a font when somebody chooses it. Texts can have it until the program ends; saving asks whether the file keeps it.
class KxOnlineFontController : public QObject {
    Q_OBJECT
public:
    static KxOnlineFontController *instance();
    /// None without a service. Asks for the list when nobody did yet; changed() tells that there is more.
    QStringList families();
    bool isOnlineFont(const QString &family) const { return m_offered.contains(family); }
    /// family: under which texts have it now; empty when it can't be had.
    void fetch(const QString &family, const std::function<void(const QString &family)> &done);

Q_SIGNALS:
    void changed();

private:
    struct Font {
        QUrl address;
        QByteArray md5;
    };
    void askService();
    QMap<QString, Font> m_offered;
    QString m_asked; ///< the address whose list is known or on its way
};

/// Applies such a font once it is here, unless people went on to something else meanwhile.
class KxOnlineFontResumeHelper : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    /// apply: with the name that texts get, empty when the font can't be had. Deletes this object afterwards.
    void start(const QString &family, const std::function<void(const QString &family)> &apply);

protected:
    /// Notes what the font is meant for.
    virtual bool prepareSaveStep() { return true; }
    /// False when that is no longer what people work on.
    virtual bool prepareResumeStep() { return true; }
};
