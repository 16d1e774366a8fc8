#pragma once
// Sets of print settings that people keep under a name and take again for any presentation.
#include "vyn/application/presentation/output/print_helper.h"

#include <QJsonObject>
#include <QVector>

/// A setting that can't be taken as it was kept.
struct KxUserConfigFailItem {
    QString key, name, value, reason, instead;
};

/// The settings of one presentation and its printer, as a set has them. Each set is a file of its own.
class KxPageSetupManager {
public:
    explicit KxPageSetupManager(KVPresentation *presentation);

    struct Solution {
        QString path, name;
    };
    static QVector<Solution> solutions();

    /// With the words that people read, so that another program can tell what it doesn't know.
    QJsonObject toJson() const;
    /// Under this name. An older set of the same name goes.
    HRESULT save(const QString &name) const;
    /// Takes what can be taken; the rest is listed. E_FAIL when the file is none.
    HRESULT loadFromFile(const QString &path, QVector<KxUserConfigFailItem> *failed);
    void resetToDefaults();
    /// Whether the settings still are those of the file.
    bool matches(const QString &path) const;
    /// What of the file another printer can't do. Empty when the settings were others with the printer before.
    QVector<KxUserConfigFailItem> checkPrinterSupport(const QString &path, const QString &before) const;

private:
    bool matches(const QJsonObject &kept, const QString &printer) const;
    void apply(const QJsonObject &settings, QVector<KxUserConfigFailItem> *failed);

    KVPresentation *m_presentation;
    KPrintHelper m_helper;
};
