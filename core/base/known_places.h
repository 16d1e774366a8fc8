#pragma once
#include <QHash>
#include <QString>

/// While it lives, folders lie where they lay when this thread first asked: each look reads all those above them, and strangers' documents name thousands
/// of files.
class KnownPlaces {
public:
    KnownPlaces();
    ~KnownPlaces();
    KnownPlaces(const KnownPlaces &) = delete;

private:
    QHash<QString, QString> m_places, *const m_outer;
};
